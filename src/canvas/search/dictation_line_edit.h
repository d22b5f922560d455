#pragma once

#include <QLineEdit>

#include "canvas/items/voice_edit_target.h"

// A line of text that takes spoken words.
class DictationLineEdit : public QLineEdit, public VoiceEditTarget {
  Q_OBJECT
 public:
  bool takes_words() const override { return isVisible(); }
  void edit_by_voice(const std::function<void()>& edit) override;
  void insertPlainText(const QString& text) override { insert(text); }
  void delete_cursor_left(int num = 1) override;
  void replace_characters(int start, int length, const QString& text) override;

  QRect cursor_rect_on_screen() const override;
  QWidget* shown_in() const override { return window(); }
  std::pair<QString, int> get_line_text_and_cursor_pos() const override;
  void set_cursor_position(std::optional<int> position, bool end = false) override;
  void move_cursor_left() override { move_cursor_left(1); }
  void move_cursor_left(int n) { cursorBackward(false, n); }
  void move_cursor_right() override { move_cursor_right(1); }
  void move_cursor_right(int n) { cursorForward(false, n); }
  // Whoever has a popup open below the line passes on the releases of keys, too.
  void handle_key(QKeyEvent* event) override;

 private:
  void end_step();
};
