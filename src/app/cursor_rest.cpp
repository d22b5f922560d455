#include "app/cursor_rest.h"

#include <QGuiApplication>
#include <QStyleHints>

CursorRest::CursorRest(std::chrono::milliseconds patience) {
  pause_.setSingleShot(true);
  pause_.setInterval(patience);
  pause_.callOnTimeout([] { QGuiApplication::styleHints()->setCursorFlashTime(0); });
  pause_.start();
  qGuiApp->installEventFilter(this);
}

bool CursorRest::eventFilter(QObject*, QEvent* event) {
  switch (event->type()) {
    case QEvent::KeyPress:
    case QEvent::InputMethod:
    case QEvent::MouseButtonPress:
    case QEvent::FocusIn:
      if (!pause_.isActive())
        QGuiApplication::styleHints()->setCursorFlashTime(-1);  // the desktop's
      pause_.start();
      return false;
    default:
      return false;
  }
}
