#include "voice/voice_parts.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"

void VoiceParts::show_message(const UiText& text, int duration) const {
  QWidget* over = scene() ? scene()->canvas_widget() : host.window();
  host.show_message(over, text, duration);
}
