#pragma once

#include <QPointer>
#include <QTimer>

#include "canvas/items/canvas_item.h"
#include "canvas/windows/canvas_window.h"

class CanvasScene;
class ZoomableCanvasView;

// Plays a function or class: shows its code enlarged, one piece after the other. The canvas stays
// as it is. The window closes when the block has left the canvas.
class HousePlaybackWidget : public CanvasWindow {
  Q_OBJECT
 public:
  HousePlaybackWidget(CanvasScene& scene, const HousePtr& house);

  void play_house();  // or goes on
  void stop_play_house();

 protected:
  void closeEvent(QCloseEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  void update_view();
  void changeto_next_line();
  void show_copy(const CanvasItem& item);
  void fit();

  const QPointer<CanvasScene> canvas_scene_;
  const HousePtr flow_house_;
  QGraphicsScene stage_;
  ZoomableCanvasView* const play_canvas_view_;
  QTimer timer_;
  bool play_flag_ = false;
  qsizetype play_line_ = 0;  // among those of the block
  qsizetype play_item_index_in_line_ = 0;
  CanvasItemPtr playing_item_now_;
  double fitting_scale_ = 1;
};
