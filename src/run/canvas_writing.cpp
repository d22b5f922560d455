#include "run/canvas_writing.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_saving.h"

CanvasWriting::CanvasWriting(CanvasHost& host) : host_(host), patience_(FileWriter::patience) {
  for (const CanvasWidget* canvas : host.canvas_widgets())
    canvas->canvas_scene()->saving().save_unwritten();
}

bool CanvasWriting::is_over() const {
  return host_.state.waif_for_save_done <= 0 || patience_.hasExpired();
}
