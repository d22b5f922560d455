#pragma once

#include <QLineEdit>
#include <QPointer>

#include "canvas/items/voice_edit_target.h"

class CanvasScene;

// One line for a text to search or to put in its place, typed or spoken. The keys A, F, K, P and U
// also give the four letters that follow theirs: the pointer, moved over the canvas while the key
// is held down, tells which. So these letters come when the key is let go.
class CommandLineEdit : public QLineEdit, public VoiceEditTarget {
  Q_OBJECT
 public:
  explicit CommandLineEdit(CanvasScene& scene);

  void insertPlainText(const QString& text) { insert(text); }
  void insert_text(const QString& text) { insertPlainText(text); }
  void delete_cursor_left(int num = 1);
  bool deleteHighlighted();  // false when nothing is selected

  // The n-th place of a word is counted from the cursor; it may be a part of another word. The
  // cursor stays behind the same characters.
  void delete_nth_abs_before_cursor(int n, const QString& del_word);
  void instead_nth_abs_before_cursor(int n, const QString& del_word, const QString& instead_word);
  void insert_text_before_first_non_space_in_line(const QString& text_to_insert);

  QPoint get_cursor_position() const;  // on the screen
  std::pair<QString, int> get_line_text_and_cursor_pos() const override;
  void set_cursor_position(std::optional<int> position, bool end = false) override;
  void move_cursor_left() override { move_cursor_left(1); }
  void move_cursor_left(int n) { cursorBackward(false, n); }
  void move_cursor_right() override { move_cursor_right(1); }
  void move_cursor_right(int n) { cursorForward(false, n); }
  // Whoever has a popup open below the line passes on the releases of keys, too.
  void handle_key(QKeyEvent* event) override;

 signals:
  void history_wanted();  // the earlier searches, below the line

 protected:
  void mousePressEvent(QMouseEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void keyReleaseEvent(QKeyEvent* event) override;

 private:
  void replace(int start, int length, const QString& text);
  void type(int key, const QString& text);
  void write_waiting_letter(bool is_drawn = false);

  const QPointer<CanvasScene> scene_;
  QChar store_event_;  // the letter whose key is held, or null
  quint64 pressed_at_ = 0;
};
