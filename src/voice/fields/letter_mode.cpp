#include "voice/fields/letter_mode.h"

#include <QCoreApplication>
#include <QKeyEvent>

void LetterMode::begin() {
  change_letter_allowed(true);
  qApp->installEventFilter(this);
}

void LetterMode::end() {
  qApp->removeEventFilter(this);
  is_held_ = false;
  change_letter_allowed(true);
}

void LetterMode::change_letter_allowed(bool pressed) {
  if (letter_mode_on_ != pressed) return;
  letter_mode_on_ = !pressed;
  emit changed();
}

// Each event comes once for every widget that is asked.
bool LetterMode::eventFilter(QObject* watched, QEvent* event) {
  switch (event->type()) {
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
      break;
    case QEvent::WindowDeactivate:  // somebody else may see the release
      take_back();
      [[fallthrough]];
    default:
      return QObject::eventFilter(watched, event);
  }
  const auto* key = static_cast<QKeyEvent*>(event);
  if (key->key() != Qt::Key_Alt) {
    if (event->type() != QEvent::KeyRelease) take_back();
    return false;
  }
  if (!key->isAutoRepeat()) event->type() == QEvent::KeyRelease ? release() : press();
  return event->type() == QEvent::ShortcutOverride;  // or the menu bar would take the keyboard
}

void LetterMode::press() {
  if (std::exchange(is_held_, true)) return;
  mode_before_ = letter_mode_on_;
  change_letter_allowed(true);
}

void LetterMode::release() {
  if (std::exchange(is_held_, false)) change_letter_allowed(false);
}

void LetterMode::take_back() {
  if (std::exchange(is_held_, false)) change_letter_allowed(!mode_before_);
}
