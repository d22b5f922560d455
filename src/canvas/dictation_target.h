#pragma once

#include <QPointer>

#include "canvas/items/voice_edit_target.h"

// Where spoken words are written. Typed keys go there, too, while it is the voice's own line.
class DictationTarget {
 public:
  enum Type { Voice, Code, Command };

  // The user works there now. `line` is a VoiceEditTarget, which can go at any time.
  void enter(QObject& line, Type type) {
    text_edit_2_ = &line;
    text_edit_2_type_ = type;
  }
  // The user works on code again. The line that he left stays the target until he enters one.
  void back_to_code() { text_edit_2_type_ = Code; }

  VoiceEditTarget* text_edit_2() const {
    return dynamic_cast<VoiceEditTarget*>(text_edit_2_.data());
  }
  // The same while words can go there, else none.
  VoiceEditTarget* for_words() const {
    VoiceEditTarget* target = text_edit_2();
    return target && target->takes_words() ? target : nullptr;
  }
  Type text_edit_2_type() const { return text_edit_2_type_; }

 private:
  QPointer<QObject> text_edit_2_;
  Type text_edit_2_type_ = Code;
};
