#pragma once

#include <QLineEdit>
#include <QPointer>
#include <QTimer>

#include "canvas/items/voice_edit_target.h"

class CanvasScene;

// One line for a text to search or to put in its place, typed or spoken. The keys A, F, K, P and U
// also give the four letters that follow theirs: the pointer, moved over the canvas while the key
// is held down, tells which. So these letters come when the key is let go.
class CommandLineEdit : public QLineEdit, public VoiceEditTarget {
  Q_OBJECT
 public:
  explicit CommandLineEdit(CanvasScene& scene);

  bool takes_words() const override { return isVisible(); }
  void edit_by_voice(const std::function<void()>& edit) override;
  void insertPlainText(const QString& text) override { insert(text); }
  void insert_text(const QString& text) { insertPlainText(text); }
  void delete_cursor_left(int num = 1) override;
  bool deleteHighlighted();  // false when nothing is selected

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

 signals:
  void history_wanted();  // the earlier searches, below the line

 protected:
  void mousePressEvent(QMouseEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void keyReleaseEvent(QKeyEvent* event) override;

 private:
  void go_back_or_forth(QKeyEvent* event);
  void type(int key, const QString& text);
  void write_waiting_letter(bool is_drawn = false);
  void end_step();
  void hide_words();

  const QPointer<CanvasScene> scene_;
  QChar store_event_;  // the letter whose key is held, or null
  quint64 pressed_at_ = 0;
  QTimer pause_;  // until words are offered for what was typed last
};
