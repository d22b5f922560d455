#pragma once

#include <QDockWidget>
#include <QTimer>

class QMainWindow;

// A strip one pixel wide at the edge of the window, which the pointer finds blindly while the
// window fills the screen.
class FileDockHandle : public QWidget {
  Q_OBJECT
 public:
  explicit FileDockHandle(const QString& name);

 signals:
  // Pressed or, in a maximised window, hovered.
  void touched();

 protected:
  void enterEvent(QEnterEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
};

// A dock that floats below the menu bar and goes soon after the pointer has left it.
class AutoHideFileDock : public QDockWidget {
  Q_OBJECT
 public:
  // With `always_show` it is a dock like any other.
  AutoHideFileDock(QMainWindow& main_window, const QWidget& mdi_area, bool always_show);

  // As high as the canvases. Without `moves` it stays where the user has put it.
  void positionDockWidgetBelowMenuBar(bool moves = true);

  bool autoHideEnabled() const { return autoHideEnabled_; }
  void toggleAutoHide();

  void setVisible(bool visible) override;

 signals:
  void autoHideStatusToggled(bool enabled);

 protected:
  void enterEvent(QEnterEvent* event) override;
  void leaveEvent(QEvent* event) override;

 private:
  QMainWindow& main_window_;
  const QWidget& mdi_area_;
  const bool always_show_;
  bool autoHideEnabled_ = true;
  QTimer hide_timer_;
};

// "huifu" is to restore.
void huifu_color_for_dock_widget(QWidget& dock_widget);
