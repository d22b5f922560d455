#pragma once

#include <QPushButton>

// A button beside a text that is edited.
inline QPushButton* make_bar_button(const QString& text) {
  auto* button = new QPushButton(text);
  button->setFocusPolicy(Qt::TabFocus);  // a click leaves the text cursor where it is
  button->setAutoDefault(true);          // Return presses it, too
  return button;
}
