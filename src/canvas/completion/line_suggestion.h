#pragma once

#include <QString>
#include <QTimer>

#include "canvas/document/canvas_boxes.h"

class CanvasCodeLineItem;
class CanvasScene;
class QKeyEvent;

// What the completion agent would write at the text cursor: the canvas shows it, but the file does
// not have it. Who types its first letters keeps the rest. It is gone when the text cursor or the
// line is any other than what it was made for.
class LineSuggestion {
 public:
  explicit LineSuggestion(CanvasScene& scene);

  // Asks the agent what could follow the text cursor of this item.
  void send_message_to_super_from_item(CanvasCodeLineItem& item);
  // The same for the line in edit, when typing pauses. For whenever text comes or goes there.
  void ask_soon();
  // The answer to the last question, as far as it has come. It takes the place of offered words,
  // and shows also when the mouse has hidden the last one.
  void show_completion_of_supermaven(const QString& answer);

  // What stands behind the text cursor, in one line or several.
  const QString& super_completion() const { return super_completion_; }
  // It is drawn, and the keys that take it or drop it do so.
  bool is_shown() const { return show_supermaven_ && !super_completion_.isEmpty(); }
  void hide();
  void clear_super_completion();
  // After each key press, edit and move of the text cursor. True when there is something else to
  // show now.
  bool follow_cursor();
  // The canvas gets another text.
  void forget_lines() { drop(); }

  // Each is one undo step, after which the agent is asked again.
  void insert_first_line_completion();
  void insert_all_lines_completion();
  // True for those keys, which nobody else shall see then.
  bool key(QKeyEvent* event);

 private:
  // For which the agent was asked.
  struct Place {
    std::weak_ptr<CodeLine> line;
    QString white_space;  // in front of the text, as soon as there is any
    QString before;
    QString behind;
  };
  std::optional<Place> place_of(const CanvasCodeLineItem& item) const;
  std::optional<QString> typed_text() const;
  void drop();
  void insert(QString text);

  CanvasScene& scene_;
  QTimer pause_;
  std::optional<Place> place_;  // none when the user has left it
  QString typed_;               // there since
  QString answer_;
  QString super_completion_;  // what is left of it
  bool show_supermaven_ = true;
};
