#include "voice/voice_session.h"

#include <QApplication>
#include <QMenu>

#include "canvas/canvas_scene.h"
#include "canvas/editing/line_selection.h"
#include "voice/fields/keyword_entry.h"
#include "voice/number_commands.h"
#include "voice/voice_widgets.h"
#include "voice/word_commands.h"
#include "voice/words/spoken_numbers.h"

VoiceSession::VoiceSession(CanvasHost& host, VoiceWidgets& widgets, VoiceWindow& window)
    : intake(host, widgets), commit(host, window), parts_{host,   widgets, window,
                                                          intake, commit,  stages} {
  connect(&letter_mode, &LetterMode::changed, this, [this] { intake.forget_letters(); });
  connect(&waiting_words_, &WaitingWords::breath_ended, this, &VoiceSession::end_breath);
}

void VoiceSession::take(const QString& heard) {
  if (!vosk_ready_) {
    if (heard != recogniser_is_ready) return;
    vosk_ready_ = true;
    stages.backto_daima();
    letter_mode.begin();
    return emit ready_changed();
  }
  // What is said to another program is nothing for us.
  if (QApplication::applicationState() != Qt::ApplicationActive) return;
  if (heard == unclear_speech) {
    last_heard_ = ui_text("nothing clear", "没听清");
    return emit heard_text();
  }
  Utterance utterance = understand(heard, hearing());
  if (utterance.kind == Utterance::Marker) return;
  if (utterance.kind == Utterance::Sign) {
    waiting_words_.clear_waiting_words();
  } else if (utterance.kind != Utterance::WordPart && !waiting_words_.words().isEmpty()) {
    end_breath();  // "24, delete" means line 24
    utterance = understand(heard, hearing());
  }
  if (utterance.kind == Utterance::EndOfBreath) return;
  last_heard_ = is_command_word(utterance.text) ? command_name(utterance.text)
                                                : ui_text(utterance.text, utterance.text);
  if (utterance.kind == Utterance::WordPart) {
    waiting_words_.add_in_waiting_words(utterance.text);
  } else {
    stages.forget_hint();
    obey(utterance);
  }
  emit heard_text();
}

Hearing VoiceSession::hearing() const {
  return {.stage = stages.voice_stage(),
          .letter_mode_on = letter_mode.letter_mode_on(),
          .line_takes_words = intake.text_edit_2() != nullptr,
          .menu_open = qobject_cast<QMenu*>(QApplication::activePopupWidget()) != nullptr,
          .is_context_menu = parts_.host.context_menu.is_open(),
          .asks = parts_.window.asks(),
          .asks_name = parts_.window.asks_name(),
          .word_parts = waiting_words_.words().join(QString())};
}

void VoiceSession::obey(const Utterance& utterance) {
  constexpr Utterance::Kind texts[] = {Utterance::Text, Utterance::Sign, Utterance::Letters};
  const bool is_text = std::ranges::count(texts, utterance.kind) > 0;
  if (is_text && stages.voice_stage() != VoiceStage::Chinese) stages.backto_daima();
  switch (utterance.kind) {
    case Utterance::Text:
      return intake.insert_text_edit_2(utterance.text);
    case Utterance::Sign:
      intake.insert_text_edit_2(utterance.text);
      if (VoiceEditTarget* target = intake.text_edit_2())
        target->edit_by_voice([&] { go_into_gap(*target, utterance.text); });
      return;
    case Utterance::Letters:
      return intake.insert_letters(utterance.text);
    case Utterance::Correction:
      return intake.take_back_letters(utterance.number);
    case Utterance::Name:
      return parts_.window.take_name(utterance.text);
    case Utterance::Number:
      return jiexi_shuzi_command(parts_, utterance.number);
    case Utterance::Command:
      return jiexi_duli_commands(parts_, utterance.text);
    case Utterance::Nothing:
      if (is_command_word(utterance.text)) parts_.show_message(has_no_effect(last_heard_));
      return;
    default:
      return;
  }
}

void VoiceSession::end_breath() {
  const QStringList words = waiting_words_.words();
  waiting_words_.clear_waiting_words();
  const SpokenNumber said = read_spoken_number(words, hearing().digit_chooses());
  const bool is_number = said.kind == SpokenNumber::Number;
  const QString heard = is_number ? QString::number(said.number) : words.join(QString());
  last_heard_ = {heard, heard};
  stages.forget_hint();
  bool has_effect = true;
  switch (said.kind) {
    case SpokenNumber::Number:
      jiexi_shuzi_command(parts_, said.number);
      break;
    case SpokenNumber::First:
      has_effect = jiexi_setter_commands(parts_, said.number);
      break;
    case SpokenNumber::Pick:
      has_effect = chuli_shiqu_command(parts_, said.number);
      break;
    case SpokenNumber::Nothing:
      has_effect = std::ranges::all_of(words, is_number_word);
      if (!has_effect) break;
      parts_.show_message(ui_text("“%1” is no number. A number has two digits, such as 零五 for 5.",
                                  "“%1”不是编号。编号要说两位数字，例如用“零五”表示 5。")
                              .arg(heard));
  }
  if (!has_effect) parts_.show_message(has_no_effect(last_heard_));
  emit heard_text();
}

VoiceInput::Numbered VoiceSession::numbered() const {
  if (!vosk_ready_ || hearing().is_covered()) return Numbered::Nothing;
  switch (stages.voice_stage()) {
    case VoiceStage::Code:
      return in_duoxuan() ? Numbered::Lines : Numbered::LinesAndPlaces;
    case VoiceStage::Paste:
      return Numbered::Lines;
    case VoiceStage::Menu:
      return Numbered::Folders;
    default:
      return Numbered::Nothing;
  }
}

bool VoiceSession::in_duoxuan() const {
  return parts_.scene() && parts_.scene()->selection().in_duoxuan;
}

// Who reads words aloud must not change the code by that, wherever he has clicked.
void VoiceSession::backto_daima() {
  if (stages.voice_stage() != VoiceStage::Training) stages.backto_daima();
}

void VoiceSession::chuli_bianji_command(bool clean) { tell(commit.chuli_bianji_command(clean)); }

void VoiceSession::tell(const Result<>& done) const {
  if (!done) parts_.show_message(done.error(), 5000);
}

void VoiceSession::end() {
  if (!std::exchange(vosk_ready_, false)) return;
  last_heard_ = {};
  waiting_words_.clear_waiting_words();
  stages.backto_daima();
  letter_mode.end();
  emit ready_changed();
}
