#include "voice/voice_stages.h"

void VoiceStages::change_voice_stage_and_label_show(VoiceStage stage) {
  if (stage == voice_stage_ && !hint_) return;
  voice_stage_ = stage;
  hint_.reset();
  emit changed();
}

void VoiceStages::huabu_tishi(const UiText& text) {
  hint_ = text;
  emit changed();
}
