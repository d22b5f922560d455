#pragma once

#include <QString>
#include <QTimer>

#include "canvas/document/canvas_boxes.h"

class CanvasCodeLineItem;
class CanvasScene;

// What the completion agent would write at the text cursor: the canvas shows it, but the file does
// not have it. Who types its first letters keeps the rest. It is gone when the text cursor or the
// line is any other than what it was made for.
class LineSuggestion {
 public:
  explicit LineSuggestion(CanvasScene& scene) : scene_(scene) {}

  // Asks the agent what could follow the text cursor of this item.
  void send_message_to_super_from_item(CanvasCodeLineItem& item);
  // The answer to the last question, as far as it has come. It takes the place of offered words, and
  // shows also when the mouse has hidden the last one.
  void show_completion_of_supermaven(const QString& answer);

  // What stands behind the text cursor, in one line or several.
  const QString& super_completion() const { return super_completion_; }
  // It is drawn, and the keys that take it or drop it do so.
  bool is_shown() const { return show_supermaven_ && !super_completion_.isEmpty(); }
  void hide();
  void clear_super_completion();
  // After each key press, edit and move of the text cursor.
  void follow_cursor();
  // The canvas gets another text.
  void forget_lines();

  // Each is one undo step, after which the agent is asked again.
  void insert_first_line_completion();
  void insert_all_lines_completion();

 private:
  CanvasScene& scene_;
  QString super_completion_;
  bool show_supermaven_ = true;
};
