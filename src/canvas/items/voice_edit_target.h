#pragma once

#include <QString>
#include <optional>
#include <utility>

class QKeyEvent;

// What spoken edits work on: a line of code or an input for spoken text.
class VoiceEditTarget {
 public:
  virtual ~VoiceEditTarget() = default;

  // Without a position, to the end when `end` is true.
  virtual void set_cursor_position(std::optional<int> position, bool end = false) = 0;
  virtual void move_cursor_left() = 0;
  virtual void move_cursor_right() = 0;
  // The text and the place of the cursor in it.
  virtual std::pair<QString, int> get_line_text_and_cursor_pos() const = 0;
  // A key that was typed elsewhere.
  virtual void handle_key(QKeyEvent* event) = 0;
};
