#pragma once

#include <QTimer>

// Each blink of a text cursor wakes the processor. So the cursors of all text fields stop and stay
// visible when nobody has pressed a key or a button for a while.
class CursorRest : public QObject {
 public:
  explicit CursorRest(std::chrono::milliseconds patience = std::chrono::seconds(10));

 private:
  bool eventFilter(QObject* receiver, QEvent* event) override;

  QTimer pause_;
};
