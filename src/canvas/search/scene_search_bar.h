#pragma once

#include <QLabel>
#include <QStringListModel>

#include "base/result.h"
#include "canvas/editing/line_cursor.h"
#include "canvas/search/difference_steps.h"
#include "canvas/search/scene_search.h"

class CanvasScene;
class CanvasWidget;
class CommandLineEdit;

// The bar above a canvas in which its text is searched and replaced.
class SceneSearchBar : public QWidget {
  Q_OBJECT
 public:
  explicit SceneSearchBar(CanvasWidget& canvas);

  // Opens the bar, with marked text as the query. An open one closes, unless other text is marked.
  void open_singal_scene_text_search(bool no_close = false);
  // Never closes it, and searches the word.
  void open_singal_scene_text_search_no_ctrl(const QString& search_word = {});
  // Shows how the file differs from a text. Then the bar steps through the differences and counts
  // them, until it is closed. Text can be searched meanwhile, but not replaced.
  void open_comparison(const QString& text);
  DifferenceSteps& differences() { return differences_; }
  void hide_search_line();
  // The same when the bar itself was asked: spoken text goes to the code again.
  void hide_search_line_when_key();
  // Words go into the other one of the two lines now. False while the bar is hidden.
  bool switch_input_widget();

  // Counts and marks what is found. The same text again leads to the next place.
  void scene_on_return_pressed();
  void go_to_previous_item();
  void go_to_next_item();
  // The current match, once it is in sight; without one the last.
  void replace_searched_text();
  // Only this one minds the letter case.
  void replace_all_searched_text();
  // The text has changed: an open bar marks and counts anew.
  void follow_edit();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  using Match = SceneSearch::Match;
  struct Place {
    int line_number = 0;
    int index = 0;
  };

  void make_row();
  void make_history();
  void show_history_list();

  void follow_comparison();
  void close_after_comparison();
  void go_to_difference(int direction);
  void leave_differences();

  void search(const QString& query);
  bool search_typed_text();
  Place current_place() const;
  void search_again(const Place& place);

  void begin_step();
  void go_to_next_match();
  void show_match(int index);
  QRectF place_of(const Match& match) const;
  // True when it was there already.
  bool bring_into_sight(const Match& match);

  std::optional<Match> match_to_replace() const;
  void replace(const Match& match, const QString& text);

  void show_count();
  QString search_hint() const;
  QString in_language(const QString& english, const QString& chinese) const;
  void tell(const UiText& text);
  void give_back_focus();

  CanvasWidget& canvas_;
  CanvasScene& scene_;
  SceneSearch& search_;
  DifferenceSteps differences_;
  CommandLineEdit* const canvas_scene_search_line_;
  CommandLineEdit* const canvas_scene_replace_line_;
  QLabel* const results_label_;
  QList<QWidget*> replacing_widgets_;

  QString search_query_;
  QStringList history_items_;         // the oldest first
  QStringListModel completer_model_;  // those that the list shows

  std::optional<LineCursor> cursor_before_;  // where the user was when the bar opened
  bool restart_from_first_ = false;          // a step past the last match leads to the first
  bool just_enter_in_edit_ = false;          // the next step goes on where the user is
  bool shows_current_next_ = false;          // the current match was not in sight yet
  bool counts_differences_ = false;          // not what was found
  bool closes_with_comparison_ = false;      // for which alone it is open
  bool has_replaced_ = false;                // after which the keys for undo mean the canvas
};
