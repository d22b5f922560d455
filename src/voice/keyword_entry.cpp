#include "voice/keyword_entry.h"

#include "canvas/items/voice_edit_target.h"

void jieshou_text_from_button_press(VoiceEditTarget& target, const QString& text) {
  target.edit_by_voice([&] { target.insertPlainText(text); });
}
