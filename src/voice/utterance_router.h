#pragma once

#include <QString>

#include "voice/voice_stages.h"

// What an utterance is for. The only place that decides it.
struct Utterance {
  enum Kind {
    Nothing,
    Marker,    // what recognisers tell about their own work
    Text,      // words for where the user works
    Sign,      // the same, by its name
    Letters,   // of a word that is spelled
    Name,      // of a file, for the dialog that asks for it
    Command,   // `text` is the command word
    Number,    // a digit that chooses something
    WordPart,  // of a number or a name; waits for the others that are said in the same breath
    EndOfBreath,
    Reading,    // aloud, so that the recogniser learns its sound
    Correction  // the last `number` letters were none
  };
  Kind kind = Nothing;
  QString text = {};
  int number = 0;

  bool operator==(const Utterance&) const = default;
};

// What the same word can mean different things by.
struct Hearing {
  VoiceStage stage = VoiceStage::Code;
  bool letter_mode_on = false;
  bool line_takes_words = true;
  bool menu_open = false;
  bool is_context_menu = false;  // whose entries have two digits
  bool asks = false;             // a dialog waits for an answer
  bool asks_name = false;
  QString word_parts = {};  // that wait

  // A menu or a dialog lies over everything, and numbers and words are for it.
  bool is_covered() const { return menu_open || asks; }
  // Whether a single digit chooses something. Where text is written it is text.
  bool digit_chooses() const;
};

constexpr char recogniser_is_ready[] = "ready@@**";
constexpr char unclear_speech[] = "@*unclear";  // somebody spoke, but no word that counts now

Utterance understand(const QString& heard, const Hearing& now);

// What the listener is to hear now: the fewer kinds of words, the fewer are mistaken for others.
QString kinds_to_hear(const Hearing& now);
