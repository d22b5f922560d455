#pragma once

#include <QLineEdit>

// Hides what is typed while it is a password. One that was not sent is gone afterwards.
inline void hide_password(QLineEdit& line, bool is_password) {
  // Unlike after clear(), Ctrl+Z does not bring it back.
  if (!is_password && line.echoMode() == QLineEdit::Password) line.setText({});
  line.setEchoMode(is_password ? QLineEdit::Password : QLineEdit::Normal);
}
