#include "canvas/windows/canvas_window.h"

#include <QScreen>
#include <QShortcut>
#include <QStyle>

#include "canvas/canvas_widget.h"

CanvasWindow::CanvasWindow(CanvasWidget* canvas, QWidget* content)
    : QMainWindow(canvas, Qt::Dialog | Qt::WindowMaximizeButtonHint | Qt::WindowCloseButtonHint) {
  setCentralWidget(content);
  resize(430, 800);
  move(600, 0);
  new QShortcut(Qt::Key_Escape, this, [this] { close(); });
}

void CanvasWindow::setVisible(bool visible) {
  if (visible && !isVisible()) {
    // Nobody knows the size of the frame before the window is shown.
    const int frame = 2 * style()->pixelMetric(QStyle::PM_TitleBarHeight);
    const QRect room = parentWidget()->screen()->availableGeometry().adjusted(0, 0, -frame, -frame);
    resize(size().expandedTo(minimumSizeHint()).boundedTo(room.size()));
    move(std::clamp(x(), room.x(), room.right() + 1 - width()),
         std::clamp(y(), room.y(), room.bottom() + 1 - height()));
  }
  QMainWindow::setVisible(visible);
}
