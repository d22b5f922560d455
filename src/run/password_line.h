#pragma once

#include <QLayout>
#include <QLineEdit>
#include <QPushButton>

// What the docks for the user's programs have in common.

inline void add_button(QLayout& layout, QPushButton* button, const QString& text) {
  button->setText(text);
  button->setFocusPolicy(Qt::TabFocus);  // a click leaves the text cursor where it is
  button->setAutoDefault(true);          // Return presses it, too
  layout.addWidget(button);
}

// Hides what is typed while it is a password. One that was not sent is gone afterwards.
inline void hide_password(QLineEdit& line, bool is_password) {
  // Unlike after clear(), Ctrl+Z does not bring it back.
  if (!is_password && line.echoMode() == QLineEdit::Password) line.setText({});
  line.setEchoMode(is_password ? QLineEdit::Password : QLineEdit::Normal);
}
