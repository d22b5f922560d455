#pragma once

#include <QObject>
#include <functional>
#include <memory>

#include "analysis/find_definition.h"

class CanvasScene;

// Ways from one place of the code to another, also into other files.
class SceneNavigation {
 public:
  explicit SceneNavigation(CanvasScene& scene) : scene_(scene) {}

  // Goes to where the name at the text cursor is defined or, without a line in edit, that at the
  // cursor of the voice.
  void search_item_line_items_has_define();
  // The same for a name that was found earlier.
  void get_and_show_define_position(const SoughtName& sought);

 private:
  using Search = std::function<DefinitionResult()>;
  void find(const QString& name, const Search& search);
  void show(const QString& name, const DefinitionPlace& place);
  void go_to(int line_number, const QString& name);
  void tell_nothing_found();

  CanvasScene& scene_;
  std::unique_ptr<QObject> search_;  // that is under way; a new one ends it
};
