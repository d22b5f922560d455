#pragma once

#include <QHash>
#include <QMap>
#include <QStringList>
#include <QTimer>

#include "canvas/document/canvas_boxes.h"

class CanvasDocument;
class CanvasScene;

// The names in the file, those that are used most first.
struct SceneNames {
  QStringList outside_word_list;  // imported
  QStringList class_word_list;
  QStringList attr_word_list;  // that stand after a full stop
  QStringList def_word_list;
  QStringList var_word_list;

  // Parts of the functions' names
  QStringList dongci_word_list;   // verbs: the first ones
  QStringList mingci_word_list;   // nouns: the others
  QStringList connect_word_list;  // "and", "of" and the like

  QMap<QString, int> complete_counter_zuheci;  // how often each name is used
};

// What the names in a file tell: words to offer, and how much its functions are used.
class SceneWords : public SceneNames {
 public:
  explicit SceneWords(CanvasScene& scene);

  QHash<QString, int> project_words_counter;  // how often each word stands in the file

  // Sorts the names by their kinds, in the background. Does nothing when the text is still the
  // same. From then on the names follow the edits.
  void collect_classfied_words_of_onefile_to_complete();
  void text_has_changed();
  // The names of a line that somebody has worked on are offered at once.
  void collect_names(const CodeLine& line);
  // What only the line in edit had, until somebody typed something else there.
  QStringList replaced_names() const;
  // Those that begin with `typed`, the most used first; behind them those in other capitals. Takes
  // a small part of a millisecond, however many names there are.
  QStringList names_to_complete(const QString& typed, int at_most = 10) const;
  // How much a function or class is used, for whoever points at its name. Nothing for other lines.
  QString uses_of(const CodeLine& line) const;

 private:
  void take(const SceneNames& names);

  CanvasScene& scene_;
  QString text_;  // looked at last
  QTimer pause_;  // in the edits
  bool is_collecting_ = false;
};

// The lines that use a function or class of this name in any way, and how many they are.
QList<LinePtr> lines_that_use(const CanvasDocument& document, const QString& name);
int calculate_users_num_of_func(const CanvasDocument& document, const QString& name);
