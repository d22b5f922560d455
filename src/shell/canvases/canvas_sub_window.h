#pragma once

#include <QMdiArea>
#include <QMdiSubWindow>
#include <QPointer>
#include <QUuid>

#include "canvas/canvas_widget.h"

// The frame of a canvas among the others. Hidden until somebody wants to see the canvas.
class CanvasSubWindow : public QMdiSubWindow {
  Q_OBJECT
 public:
  explicit CanvasSubWindow(CanvasWidget* canvas);

  // None once it is closed.
  CanvasWidget* canvas_widget() const { return canvas_widget_; }
  // The data of its tab is the same.
  QUuid uuid() const { return property("uuid").toUuid(); }

 signals:
  void closed();

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  QPointer<CanvasWidget> canvas_widget_;
};

// Where the canvases lie, one over the other or side by side. Tells what to do while it is empty.
class CanvasMdiArea : public QMdiArea {
  Q_OBJECT
 public:
  CanvasMdiArea(const QString& invitation, QWidget* parent = nullptr);

  void add_canvas(CanvasSubWindow* sub_window);
  // When one has gone, those side by side share its room.
  void fill_gap();

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  void fill_like_others(QMdiSubWindow* activated);
  bool is_filled() const;  // by one canvas
  void lay_side_by_side();

  const QString invitation_;
  QList<QPointer<QMdiSubWindow>> side_by_side_;  // that have their places
  bool is_laying_ = false;
};
