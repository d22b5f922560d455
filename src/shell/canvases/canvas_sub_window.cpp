#include "shell/canvases/canvas_sub_window.h"

#include <QCloseEvent>
#include <QMenu>
#include <QPainter>
#include <QScopedValueRollback>

CanvasSubWindow::CanvasSubWindow(CanvasWidget* canvas) : canvas_widget_(canvas) {
#ifdef Q_OS_WIN
  setWindowFlags(Qt::FramelessWindowHint);
#endif
  setProperty("uuid", QUuid::createUuid());
  setAttribute(Qt::WA_DeleteOnClose, false);
  setFocusPolicy(Qt::ClickFocus);  // Tab would lead no further
  setWidget(canvas);
  canvas->sub_window = this;
  setWindowIcon(QIcon(":/icons/python-file.svg"));
  // Those of the toolkit are too dark to be seen.
  for (QAction* action : systemMenu()->actions()) action->setIconVisibleInMenu(false);
  hide();
}

void CanvasSubWindow::closeEvent(QCloseEvent* event) {
  if (!canvas_widget_) return event->accept();
  event->setAccepted(canvas_widget_->close());  // it asks the user
  if (!event->isAccepted()) return;
  canvas_widget_.clear();
  emit closed();
}

CanvasMdiArea::CanvasMdiArea(const QString& invitation, QWidget* parent)
    : QMdiArea(parent), invitation_(invitation) {
  setBackground(palette().alternateBase());
  setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  setOption(DontMaximizeSubWindowOnActivation);  // it would resize two canvases at each switch
  connect(this, &QMdiArea::subWindowActivated, this, &CanvasMdiArea::fill_like_others);
}

void CanvasMdiArea::add_canvas(CanvasSubWindow* sub_window) {
  addSubWindow(sub_window);
  connect(sub_window, &QMdiSubWindow::windowStateChanged, this,
          [=, this](Qt::WindowStates old_state, Qt::WindowStates new_state) {
            const Qt::WindowStates ended = old_state & ~new_state;
            if (!(ended & (Qt::WindowMaximized | Qt::WindowMinimized)) || is_laying_) return;
            lay_side_by_side();
            if (!sub_window->isMinimized()) setActiveSubWindow(sub_window);
          });
}

// All canvases fill the area, or none does.
void CanvasMdiArea::fill_like_others(QMdiSubWindow* activated) {
  if (is_laying_ || !activated || activated->isHidden() || activated->isMaximized() ||
      activated->isMinimized())
    return;
  if (is_filled()) activated->showMaximized();
}

bool CanvasMdiArea::is_filled() const {
  return std::ranges::any_of(subWindowList(), [](const QMdiSubWindow* each) {
    return each->isVisible() && each->isMaximized();
  });
}

void CanvasMdiArea::fill_gap() {
  if (!is_filled()) lay_side_by_side();
}

// The same canvases go back to the places that they had; others share the area anew.
void CanvasMdiArea::lay_side_by_side() {
  const QScopedValueRollback laying(is_laying_, true);  // each that changes gets activated
  QList<QPointer<QMdiSubWindow>> windows;
  for (QMdiSubWindow* each : subWindowList()) {
    if (!each->isVisible() || each->isMinimized()) continue;
    if (each->isMaximized()) each->showNormal();
    windows += each;
  }
  if (std::exchange(side_by_side_, windows) != windows) tileSubWindows();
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
