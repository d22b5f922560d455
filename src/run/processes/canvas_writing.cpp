#include "run/processes/canvas_writing.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_saving.h"

CanvasWriting::CanvasWriting(CanvasHost& host) : host_(host), patience_(FileWriter::patience) {
  for (const CanvasWidget* canvas : host.canvas_widgets())
    canvas->canvas_scene()->saving().save_unwritten();
}

bool CanvasWriting::is_over() const {
  const auto is_writing = [](const CanvasWidget* canvas) {
    return canvas->canvas_scene()->saving().is_writing();
  };
  return std::ranges::none_of(host_.canvas_widgets(), is_writing) || patience_.hasExpired();
}
