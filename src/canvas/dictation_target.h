#pragma once

#include "canvas/items/voice_edit_target.h"

// Where spoken words are written. Typed keys go there, too, while it is the voice's own line.
class DictationTarget {
 public:
  enum Type { Voice, Code, Command, Text };

  void enter(VoiceEditTarget& target, Type type) {
    text_edit_2_ = &target;
    text_edit_2_type_ = type;
  }
  // The user works on code again. The line that he left stays the target until he enters one.
  void back_to_code() { text_edit_2_type_ = Code; }

  VoiceEditTarget* text_edit_2() const { return text_edit_2_; }
  // The same while words can go there, else none.
  VoiceEditTarget* for_words() const {
    VoiceEditTarget* target = text_edit_2();
    return target && target->takes_words() ? target : nullptr;
  }
  Type text_edit_2_type() const { return text_edit_2_type_; }

 private:
  VoiceEditTargetPointer text_edit_2_;
  Type text_edit_2_type_ = Code;
};
