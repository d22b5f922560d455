#pragma once

#include <QObject>
#include <optional>

#include "base/ui_text.h"

// What the next spoken number or word is for.
enum class VoiceStage {
  Code,         // lines, places in them, and text
  Menu,         // menus, tabs, files
  Run,          // what the run buttons do
  Paste,        // a line to paste at
  PastePlace,   // above or below it
  Chinese,      // everything is text
  Punctuation,  // signs of a numbered list
  Keywords,     // the same for Python's words
  DeleteLeft,   // how many characters go
  DeleteRight,
  Forward,  // how far the text cursor moves; to the beginning of the text
  Backward,
  Up,
  Down,
  Training  // only its sound counts
};

// In which stage the voice input is. Whatever depends on that follows the signal.
class VoiceStages : public QObject {
  Q_OBJECT
 public:
  VoiceStage voice_stage() const { return voice_stage_; }
  void change_voice_stage_and_label_show(VoiceStage stage);
  // "daima" is code.
  void backto_daima() { change_voice_stage_and_label_show(VoiceStage::Code); }

  // Tells what can be said now ("tishi" is a hint). It holds for the next utterance.
  void huabu_tishi(const UiText& text);
  void forget_hint() { hint_.reset(); }
  const std::optional<UiText>& hint() const { return hint_; }

 signals:
  void changed();

 private:
  VoiceStage voice_stage_ = VoiceStage::Code;
  std::optional<UiText> hint_;
};
