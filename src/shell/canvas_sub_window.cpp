#include "shell/canvas_sub_window.h"

#include <QCloseEvent>
#include <QMenu>
#include <QPainter>

#include "canvas/canvas_widget.h"

CanvasSubWindow::CanvasSubWindow(CanvasWidget* canvas) : canvas_widget_(canvas) {
#ifdef Q_OS_WIN
  setWindowFlags(Qt::FramelessWindowHint);
#endif
  setProperty("uuid", QUuid::createUuid());
  setAttribute(Qt::WA_DeleteOnClose, false);
  setWidget(canvas);
  canvas->sub_window = this;
  setWindowIcon(QIcon(":/icons/python-file.svg"));
  // Those of the toolkit are too dark to be seen.
  for (QAction* action : systemMenu()->actions()) action->setIconVisibleInMenu(false);
  hide();
}

void CanvasSubWindow::switch_maximize() { isMaximized() ? showNormal() : showMaximized(); }

void CanvasSubWindow::closeEvent(QCloseEvent* event) {
  if (canvas_widget_ && !canvas_widget_->close()) return event->ignore();  // it asks the user
  event->accept();
  if (CanvasWidget* canvas = canvas_widget_) {
    canvas_widget_.clear();
    emit closed(canvas);
  }
}

CanvasMdiArea::CanvasMdiArea(const QString& invitation, QWidget* parent)
    : QMdiArea(parent), invitation_(invitation) {
  setBackground(palette().alternateBase());
  setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
}

void CanvasMdiArea::add_canvas(CanvasSubWindow* sub_window) {
  addSubWindow(sub_window);
  const auto follow = [this](Qt::WindowStates old_state, Qt::WindowStates) {
    if (old_state & (Qt::WindowMaximized | Qt::WindowMinimized)) place_new_canvases();
  };
  // Queued, because the next canvas may be about to fill the area.
  connect(sub_window, &QMdiSubWindow::windowStateChanged, this, follow, Qt::QueuedConnection);
}

// The toolkit would lay them one over the other.
void CanvasMdiArea::place_new_canvases() {
  const QMdiSubWindow* active = activeSubWindow();
  if (!active || active->isMaximized()) return;
  bool has_new = false;
  for (QMdiSubWindow* each : subWindowList())
    if (auto* sub_window = qobject_cast<CanvasSubWindow*>(each);
        each->isVisible() && !each->isMinimized())
      has_new |= !std::exchange(sub_window->has_place, true);
  if (has_new) tileSubWindows();
}

void CanvasMdiArea::paintEvent(QPaintEvent* event) {
  QMdiArea::paintEvent(event);
  const QList<QMdiSubWindow*> windows = subWindowList();
  if (std::any_of(windows.begin(), windows.end(), [](auto* each) { return each->isVisible(); }))
    return;
  QPainter painter(viewport());
  constexpr int sign_size = 96;
  QRect sign(0, 0, sign_size, sign_size);
  sign.moveCenter(viewport()->rect().center() - QPoint(0, sign_size / 4));
  windowIcon().paint(&painter, sign);
  painter.setPen(palette().color(QPalette::PlaceholderText));
  painter.drawText(viewport()->rect().adjusted(0, sign.bottom() + 16, 0, 0),
                   Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap, invitation_);
}
