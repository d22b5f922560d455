#pragma once

#include <QGraphicsView>
#include <QMouseEvent>
#include <QtTest>

// QTest moves no pointer with a button held.
inline void move_pointer(QGraphicsView& view, const QPointF& place, Qt::MouseButtons held = {},
                         Qt::KeyboardModifiers keys = {}) {
  QMouseEvent event(QEvent::MouseMove, place, view.viewport()->mapToGlobal(place), {}, held, keys);
  QCoreApplication::sendEvent(view.viewport(), &event);
}

inline void drag(QGraphicsView& view, const QPoint& from, const QPoint& to,
                 Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {}) {
  QTest::mousePress(view.viewport(), button, keys, from);
  for (const QPoint& place : {(from + to) / 2, to}) move_pointer(view, place, button, keys);
  QTest::mouseRelease(view.viewport(), button, keys, to);
}
