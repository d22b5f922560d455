#pragma once

#include <QMouseEvent>
#include <QTextBrowser>

// Leaves the mouse to the widget around it.
class ConsoleTextBrowser : public QTextBrowser {
 protected:
  void mousePressEvent(QMouseEvent* event) override { event->ignore(); }
  void mouseMoveEvent(QMouseEvent* event) override { event->ignore(); }
  void mouseReleaseEvent(QMouseEvent* event) override { event->ignore(); }
};

// Goes to its end when a link is clicked by a call.
class LinkTextBrowser : public QTextBrowser {
 public:
  void anchorClicked(const QUrl& link) {
    emit QTextBrowser::anchorClicked(link);
    moveCursor(QTextCursor::End);
  }
};
