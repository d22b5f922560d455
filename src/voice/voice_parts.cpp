#include "voice/voice_parts.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"

void VoiceParts::show_message(const UiText& text, int duration) const {
  QWidget* over = scene() ? scene()->first_canvas_view() : host.window();
  host.show_message(over, text, duration);
}
