#include "voice/voice_session.h"

#include <QApplication>

#include "voice/utterance_router.h"

VoiceSession::VoiceSession(CanvasHost& host, VoiceWidgets& widgets, VoiceWindow& window)
    : intake(host, widgets), commit(host, window) {
  connect(&letter_mode, &LetterMode::changed, this, [this] { intake.forget_letters(); });
}

void VoiceSession::take(const QString& heard) {
  if (!vosk_ready_) {
    if (heard != recogniser_is_ready) return;
    vosk_ready_ = true;
    letter_mode.begin();
    return emit ready_changed();
  }
  // What is said to another program, or while a menu is open, is no text for us.
  const bool is_in_front = QApplication::applicationState() == Qt::ApplicationActive;
  if (!is_in_front || QApplication::activePopupWidget()) return;
  const auto [kind, text] = understand(heard, letter_mode.letter_mode_on());
  if (kind == Utterance::Nothing) return;
  last_jieshou_text_ = text;
  kind == Utterance::Letters ? intake.insert_letters(text) : intake.insert_text_edit_2(text);
  emit heard_text();
}

void VoiceSession::end() {
  if (!std::exchange(vosk_ready_, false)) return;
  last_jieshou_text_.clear();
  letter_mode.end();
  emit ready_changed();
}

VoiceInput::Numbered VoiceSession::numbered() const {
  return vosk_ready_ ? Numbered::LinesAndPlaces : Numbered::Nothing;
}
