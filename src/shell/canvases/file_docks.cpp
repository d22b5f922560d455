#include "shell/canvases/file_docks.h"

#include <QMainWindow>
#include <QMenuBar>
#include <QMouseEvent>

FileDockHandle::FileDockHandle(const QString& name) {
  setAccessibleName(name);
  setFixedWidth(1);
}

void FileDockHandle::enterEvent(QEnterEvent*) {
  if (window()->isMaximized()) emit touched();
}

void FileDockHandle::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) emit touched();
}

AutoHideFileDock::AutoHideFileDock(QMainWindow& main_window, const QWidget& mdi_area,
                                   bool always_show)
    : QDockWidget(&main_window),
      main_window_(main_window),
      mdi_area_(mdi_area),
      always_show_(always_show) {
  setObjectName("FileDockWidget");
  setWindowTitle("Dromble");
  if (!always_show) {
    setFloating(true);
    setStyleSheet("QDockWidget {border: 1px solid red;}");
  }
  positionDockWidgetBelowMenuBar();
  hide_timer_.setSingleShot(true);
  hide_timer_.setInterval(300);
  connect(&hide_timer_, &QTimer::timeout, this, &QWidget::hide);
}

void AutoHideFileDock::positionDockWidgetBelowMenuBar(bool moves) {
  if (always_show_) return;
  if (moves) move(main_window_.mapToGlobal(QPoint(0, main_window_.menuBar()->height())));
  resize(width(), mdi_area_.height() - 20);
}

void AutoHideFileDock::toggleAutoHide() {
  autoHideEnabled_ = !autoHideEnabled_;
  emit autoHideStatusToggled(autoHideEnabled_);
}

void AutoHideFileDock::setVisible(bool visible) {
  QDockWidget::setVisible(visible);
  hide_timer_.stop();
}

void AutoHideFileDock::enterEvent(QEnterEvent*) {
  if (main_window_.isMaximized()) hide_timer_.stop();
}

void AutoHideFileDock::leaveEvent(QEvent*) {
  if (!always_show_ && autoHideEnabled_) hide_timer_.start();
}

void huifu_color_for_dock_widget(QWidget& dock_widget) {
  QPalette colors = dock_widget.palette();
  colors.setColor(QPalette::Window, QColor("#3d3f41"));
  dock_widget.setPalette(colors);
}
