#pragma once

#include "canvas/voice_input.h"
#include "voice/letter_mode.h"
#include "voice/text_intake.h"
#include "voice/voice_commit.h"
#include "voice/voice_stages.h"

class VoiceWindow;

// The voice input from when the recogniser is ready until it ends.
class VoiceSession : public QObject, public VoiceInput {
  Q_OBJECT
 public:
  VoiceSession(CanvasHost& host, VoiceWidgets& widgets, VoiceWindow& window);

  void take(const QString& heard);
  void end();

  bool vosk_ready() const override { return vosk_ready_; }
  Numbered numbered() const override;
  void set_voice_choose_lines_list(const QList<LinePtr>& lines) override {
    voice_choose_lines_list_ = lines;
  }
  QList<LinePtr> voice_choose_lines_list() const override { return voice_choose_lines_list_; }

  const QString& last_heard() const { return last_jieshou_text_; }

  LetterMode letter_mode;
  TextIntake intake;
  VoiceCommit commit;
  VoiceStages stages;

 signals:
  void ready_changed();  // it has begun or ended
  void heard_text();     // or letters

 private:
  bool vosk_ready_ = false;
  QString last_jieshou_text_;
  QList<LinePtr> voice_choose_lines_list_;  // by label
};
