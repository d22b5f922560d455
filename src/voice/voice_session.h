#pragma once

#include "canvas/voice_input.h"
#include "voice/fields/letter_mode.h"
#include "voice/utterance_router.h"
#include "voice/voice_parts.h"
#include "voice/waiting_words.h"

// The voice input from when the recogniser is ready until it ends.
class VoiceSession : public QObject, public VoiceInput {
  Q_OBJECT
 public:
  VoiceSession(CanvasHost& host, VoiceWidgets& widgets, VoiceWindow& window);

  void take(const QString& heard);
  void end();

  bool vosk_ready() const override { return vosk_ready_; }
  bool edits_code() const override { return stages.voice_stage() != VoiceStage::Menu; }
  Numbered numbered() const override;
  void set_voice_choose_lines_list(const QList<LinePtr>& lines) override {
    voice_choose_lines_list_ = lines;
  }
  QList<LinePtr> voice_choose_lines_list() const override { return voice_choose_lines_list_; }
  void backto_daima() override;
  void chuli_bianji_command(bool clean) override;
  void keep_text(const QString& text, const FoundLine& header) override {
    commit.keep_text(text, header);
  }
  // Puts the text of the voice field back.
  void chuli_tihuan_command() { tell(commit.chuli_tihuan_command()); }
  LinePtr bianji_line() const override { return commit.bianji_line(); }

  // What the next utterance will be understood by.
  Hearing hearing() const;
  // Whether numbers choose several lines.
  bool in_duoxuan() const;
  // In the words of the user's language.
  const UiText& last_heard() const { return last_heard_; }

  LetterMode letter_mode;
  TextIntake intake;
  VoiceCommit commit;
  VoiceStages stages;

 signals:
  void ready_changed();  // it has begun or ended
  void heard_text();     // or something else

 private:
  void obey(const Utterance& utterance);
  void end_breath();
  void tell(const Result<>& done) const;

  const VoiceParts parts_;
  WaitingWords waiting_words_;
  bool vosk_ready_ = false;
  UiText last_heard_;
  QList<LinePtr> voice_choose_lines_list_;  // by label
};
