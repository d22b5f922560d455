#include "voice/voice_parts.h"

#include <QApplication>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"

CanvasScene* VoiceParts::text_scene() const {
  const auto* view = qobject_cast<CanvasView*>(QApplication::focusWidget());
  CanvasScene* focused = view ? view->canvas_scene() : nullptr;
  return focused && focused->kind() == CanvasKind::AiArea ? focused : scene();
}

SceneSearchBar* VoiceParts::search_bar() const {
  CanvasWidget* canvas = scene() ? scene()->canvas_widget() : nullptr;
  return canvas && canvas->is_searched() ? &canvas->search_bar() : nullptr;
}

void VoiceParts::show_message(const UiText& text, int duration) const {
  QWidget* over = scene() ? scene()->first_canvas_view() : host.window();
  host.show_message(over, text, duration);
}
