#include "canvas/widgets/line_number_box.h"

#include <QKeyEvent>
#include <QMenu>

LineNumberBox::LineNumberBox(QMenu& menu) {
  menu.installEventFilter(this);
  constexpr int patience = 1500;
  lineno_input_jump_timer_.setSingleShot(true);
  lineno_input_jump_timer_.setInterval(patience);
  connect(&lineno_input_jump_timer_, &QTimer::timeout, this, &LineNumberBox::typing_paused);
  connect(&menu, &QMenu::aboutToHide, &lineno_input_jump_timer_, &QTimer::stop);
  connect(this, &QLineEdit::textChanged, this, [this](const QString& text) {
    if (text.size() > 2) lineno_input_jump_timer_.start();
  });
}

bool LineNumberBox::eventFilter(QObject*, QEvent* event) {
  if (event->type() != QEvent::KeyPress || hasFocus()) return false;
  const QString text = static_cast<QKeyEvent*>(event)->text();
  if (text.isEmpty() || !text[0].isDigit()) return false;
  setFocus();
  insert(text);
  return true;
}

void LineNumberBox::keyPressEvent(QKeyEvent* event) {
  const bool is_return = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  if (!is_return || text().isEmpty()) return QLineEdit::keyPressEvent(event);
  lineno_input_jump_timer_.stop();
  emit number_typed();  // the menu would also run the entry under the pointer
}
