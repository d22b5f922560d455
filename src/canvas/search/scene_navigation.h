#pragma once

#include <QObject>
#include <functional>
#include <memory>

#include "analysis/definitions/find_definition.h"
#include "canvas/editing/line_cursor.h"
#include "canvas/found_line.h"

class CanvasScene;

// Ways from one place of the code to another, also into other files.
class SceneNavigation {
 public:
  explicit SceneNavigation(CanvasScene& scene) : scene_(scene) {}

  LinePtr matched_item_need_show;  // found; it is marked until the next press

  // Shows a line of the file and marks it. False when the file has no such line.
  bool jump_to_pylineno(int number);
  // The same for dialogs, which keep the keyboard. Gives the number, or 0 when there is no such
  // line.
  int jump_to_lineno_from_outside(int number) { return jump_to_pylineno(number) ? number : 0; }
  void jump_to_line(const LinePtr& line);
  // The user can also type on there, at a name or at the beginning.
  bool go_to(int line_number, const QString& name = {});

  // Goes to where the name at the text cursor is defined or, without a line in edit, that at the
  // cursor of the voice.
  void search_item_line_items_has_define();
  void show_definition_at(const LineCursor& cursor);
  // The same for a name that was found earlier.
  void get_and_show_define_position(const SoughtName& sought);
  // Lists the lines of all open files that use the function or class under the last press.
  void show_users_of_pos_func();

  void add_line_to_past_line_list(const LinePtr& line);
  // A step through the lines that were edited or jumped to: back, or forth with a direction
  // below 1. False at the end.
  bool jump_to_past_edit_line(int direction = 1);
  // The first step back leads there.
  void set_jump_from(const FoundLine& place) { jump_from_ = place; }

 private:
  using Search = std::function<DefinitionResult()>;
  void find(const QString& name, const LinePtr& asked_in, const Search& search);
  void show(const QString& name, const DefinitionPlace& place);
  void tell_nothing_found();
  bool go_back_to_start();

  CanvasScene& scene_;
  std::unique_ptr<QObject> search_;        // that is under way; a new one ends it
  FoundLine jump_from_;                    // where the user was before he came to this canvas
  int steps_back_ = 0;                     // from the newest line in the history
  bool jumped_to_past_edit_line_ = false;  // nothing is added to it
};
