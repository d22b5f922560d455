#pragma once

#include <QPointer>
#include <functional>
#include <set>

#include "canvas/editing/cursor_moves.h"
#include "canvas/editing/line_breaks.h"

class CanvasCodeLineItem;
class CanvasItem;
class CanvasScene;
class QEvent;
class QKeyEvent;

// Where the user types: which line is in edit, and what keys do beyond it.
class EditState {
 public:
  using Cursor = LineCursor;

  explicit EditState(CanvasScene& scene) : scene_(scene) {}

  QPointer<CanvasCodeLineItem> activeTextItem;     // has the keyboard focus
  QPointer<CanvasCodeLineItem> in_edit_text_item;  // takes what is typed
  LinePtr last_edit_line;
  LinePtr posline_store;  // the current line before the focus went
  // Views other than `canvas_view` hold their position while a line takes the focus.
  bool stop_scrollContentsBy = false;
  std::optional<Cursor> now_cursor_info;  // moved by voice
  std::optional<Cursor> fix_cursor_info;
  bool show_guding_line = false;  // the fixed cursor is drawn

  // The text cursor in the whole line that is in edit; none while no line takes typing.
  std::optional<Cursor> text_cursor() const;
  // The same, or the place to which it returns with the keyboard.
  std::optional<Cursor> cursor_to_keep() const;
  // Ends the edit of the present line and begins that of another, with the cursor at this index of
  // its text; -1 is the end. Brings the place into sight. A line that is gone is not entered.
  void enter(const Cursor& place);
  // The same for a line that was just made: its blanks wait for text, and go with who leaves its
  // function.
  void enter_new_line(const Cursor& place);
  // The same, where some text has gone: the column counts from the beginning of the whole line.
  // Blanks that stood behind the text are not its indentation before the line is left.
  void enter_column(const LinePtr& line, int column);
  // Brings the text cursor into sight; there must be one.
  void show_text_cursor();
  // Ends the edit, maybe since that of the `next` line begins. Harmless when no line is in edit.
  // Afterwards houses may have opened or closed.
  void leave(const LinePtr& next = nullptr);
  // The name line of a house may have gone from under the text cursor, and with it what would be
  // typed. The header is left.
  void stay_at(const Cursor& place);
  // The line in edit has gone while another window has the keyboard; then this place is next.
  void return_to(const Cursor& place) {
    leave();
    place_to_return_ = place;
  }

  // The canvas gets another text.
  void forget_lines();

  // From the items.
  void focus_in_text_item(CanvasCodeLineItem& item);
  void lose_focus(CanvasCodeLineItem& item);
  void begin(CanvasCodeLineItem& item);
  void text_typed(CanvasCodeLineItem& item);
  // Of the line in edit. A step of its own between what was typed before and what is typed next.
  void edit_by_voice(const std::function<void()>& edit);
  // At its text cursor.
  void split_line(const CanvasCodeLineItem& item) { change_border(item, &LineBreaks::split); }
  void remove_left_of(const CanvasCodeLineItem& item) {
    change_border(item, &LineBreaks::remove_left_of);
  }
  void lead_out(int key) { moves_.lead_out(key); }
  void focus_out_text_item(CanvasCodeLineItem* item);

  // From the scene. `toolkit` hands the key to the item with the focus.
  void keyPressEvent(QKeyEvent* event, const std::function<void()>& toolkit);
  // True when nobody else shall see the event.
  bool event(QEvent* event);

  // The cursor that the voice moves.
  void set_now_cursor_info(CanvasItem* item, int index);
  std::optional<Cursor> get_cursor_info_of_moving(int n) const;
  void make_sure_posline();
  void out_guding();

  // What no Python source can have and came in since the line was recorded goes, outside of strings
  // and comments. White space becomes blanks; the rest becomes "?", and the user is told.
  void sanitize_text();

  bool is_empty_area() const;  // for questions to an AI

 private:
  using LineBreak = Cursor (LineBreaks::*)(const Cursor& place);

  Cursor leave_from(const CanvasCodeLineItem& item);
  void change_border(const CanvasCodeLineItem& item, LineBreak change);
  void take_back_line(const LinePtr& line);
  void end_composing();
  void leave_function(const LinePtr& next);
  bool is_command(QKeyEvent* event);
  bool is_menu_command(QKeyEvent* event);
  bool removes_text(const QKeyEvent& event) const;

  CanvasScene& scene_;
  LineBreaks breaks_{scene_};
  CursorMoves moves_{scene_};
  bool has_typed_ = false;       // since the line was entered
  bool changes_border_ = false;  // by which the canvas is laid out anyway
  std::weak_ptr<CodeLine> filled_placeholder_;
  std::weak_ptr<CodeLine> new_line_;  // in edit since Enter or the like has made it
  // All that were made so, with blanks that are nobody's text.
  std::set<std::weak_ptr<CodeLine>, std::owner_less<>> indented_lines_;
  std::weak_ptr<House> function_;          // in which the text cursor was last
  std::optional<Cursor> place_to_return_;  // when the line went because the focus did
};
