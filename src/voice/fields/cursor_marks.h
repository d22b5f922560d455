#pragma once

#include <QLabel>

#include "canvas/items/voice_edit_target.h"

class CanvasHost;

// The last two places that the user has marked in the line that takes his words, and what he does
// with the text between them. A click marks the place of the text cursor.
class CursorMarks : public QLabel {
  Q_OBJECT
 public:
  explicit CursorMarks(CanvasHost& host);

  // After the text or the line may have changed.
  void update_cursor_position_label();
  void store_cursor_position();
  void clear_cursor_stored();
  void copy_input_selected_words();
  bool delete_text_between_positions();  // false when there is none

 protected:
  void mousePressEvent(QMouseEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;

 private:
  VoiceEditTarget* follow_text();
  std::pair<int, int> marked_range() const;
  void show_marks();

  CanvasHost& host_;
  std::optional<int> input_cursor_1_;  // the older one
  std::optional<int> input_cursor_2_;
  VoiceEditTargetPointer text_edit_;  // in which they are
  QString text_;                      // its text when they were looked at last
};
