#pragma once

#include <QWidget>

#include "base/ui_text.h"

class QLineEdit;
class QListWidget;
struct SceneNames;

// The names in a file and the parts of its functions' names, a list for each kind. One box filters
// them all.
class WordListsPanel : public QWidget {
  Q_OBJECT
 public:
  explicit WordListsPanel(Language language);

  void show_names(const SceneNames& names);

 signals:
  void word_picked(const QString& word);

 private:
  QLineEdit* const shared_search_box_;
  QList<QListWidget*> list_widgets_;
};
