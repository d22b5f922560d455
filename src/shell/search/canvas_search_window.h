#pragma once

#include <QStringListModel>
#include <QTimer>
#include <QWidget>

#include "base/ui_text.h"
#include "canvas/search/dictation_line_edit.h"

class QLabel;
class QPushButton;
class SearchCanvasView;
class SearchResultList;
class WordListsPanel;

// The window in which many canvases are searched at once. Below the lines found it shows the place
// of one of them or, for the next search, the words that a canvas holds. The desktop keeps it in
// front of the main window, and takes it along when that is minimized.
class CanvasSearchWindow : public QWidget {
  Q_OBJECT
 public:
  CanvasSearchWindow(QWidget& main_window, Language language);

  DictationLineEdit* const search_line;
  QLabel* const result_count;
  QPushButton* const word_lists_button;
  QLabel* const note;  // about the rows, hidden while there is none
  SearchResultList* const result_list_widget;
  SearchCanvasView* const search_canvas_view;
  WordListsPanel* const word_lists;

  // "Use": brings the window up, ready for the next search.
  void shiyong();

 signals:
  void search_wanted();

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void hideEvent(QHideEvent* event) override;

 private:
  void make_search_line(Language language);
  void set_layout(QPushButton* search_button);
  void onTextChanged(const QString& text);
  void on_return_pressed();
  void go_into_results();
  void add_to_history(const QString& text);
  void handle_item_clicked(const QString& word);

  QTimer search_line_timer_;
  bool is_new_text_ = false;          // not searched yet
  QStringListModel completer_model_;  // earlier searches, the newest last
};
