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

  bool has_place = false;  // among the others, for when none fills the whole area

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

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  void fill_like_others(QMdiSubWindow* activated);
  void lay_side_by_side();

  const QString invitation_;
};
