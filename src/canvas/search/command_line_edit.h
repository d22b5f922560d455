#pragma once

#include <QPointer>
#include <QTimer>

#include "canvas/search/dictation_line_edit.h"

class CanvasScene;

// One line for a text to search or to put in its place, typed or spoken. The keys A, F, K, P and U
// also give the four letters that follow theirs: the pointer, moved over the canvas while the key
// is held down, tells which. So these letters come when the key is let go.
class CommandLineEdit : public DictationLineEdit {
  Q_OBJECT
 public:
  explicit CommandLineEdit(CanvasScene& scene);

  void edit_by_voice(const std::function<void()>& edit) override;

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
  void hide_words();

  const QPointer<CanvasScene> scene_;
  QChar store_event_;  // the letter whose key is held, or null
  quint64 pressed_at_ = 0;
  QTimer pause_;  // until words are offered for what was typed last
};
