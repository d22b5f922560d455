#pragma once

#include <QDialog>
#include <QPushButton>

#include "test_registry.h"

// A dialog over a window, as a user has it before him.
struct DialogUser {
  explicit DialogUser(const std::function<QDialog*(QWidget* parent)>& open)
      : dialog(open(&window)) {
    if (!QTest::qWaitForWindowActive(dialog.data())) qFatal("no dialog");
  }

  void press(int key, Qt::KeyboardModifiers modifiers = {}) const {
    QTest::keyClick(QApplication::focusWidget(), Qt::Key(key), modifiers);
  }
  void type(const QString& text) const { QTest::keyClicks(QApplication::focusWidget(), text); }
  QPushButton* button(const QString& text) const {
    for (QPushButton* each : dialog->findChildren<QPushButton*>())
      if (each->text() == text) return each;
    return nullptr;
  }
  void click(const QString& text) const {
    if (!button(text)) qFatal("no such button");
    button(text)->click();
  }

  QWidget window;
  const QPointer<QDialog> dialog;
};
