#pragma once

#include <QString>

// What an utterance is for. The only place that decides it.
struct Utterance {
  enum Kind {
    Nothing,
    Text,    // words for where the user works
    Letters  // of a word that is spelled
  };
  Kind kind = Nothing;
  QString text = {};

  bool operator==(const Utterance&) const = default;
};

constexpr char recogniser_is_ready[] = "ready@@**";

Utterance understand(const QString& heard, bool letter_mode_on);
