#pragma once

#include <optional>
#include <string>
#include <vector>

#include "voice/listener/sherpa_engine.h"
#include "voice/listener/sphinx_engine.h"
#include "voice/listener/taught_words.h"
#include "voice/listener/voice_features.h"

// Turns utterances into the lines that the program reads, as the lines from the program say.
class Listener {
 public:
  struct Options {
    std::string samples_folder;  // of the taught words
    std::string sherpa_library;  // without it, pocketsphinx hears
    std::string sherpa_model;
  };
  // Throws std::runtime_error when the engine can't be used.
  explicit Listener(const Options& options);

  void obey(const std::string& line);
  std::vector<std::string> hear(const Samples& utterance, double spoken_seconds);

 private:
  std::vector<std::string> hear_known_words(const Cepstra& utterance, double spoken_seconds);
  std::vector<std::string> taught_words(const Cepstra& utterance, double spoken_seconds,
                                        const SphinxEngine::Heard& heard) const;
  std::vector<std::string> lines_of(const std::vector<std::string>& words) const;

  VoiceFeatures features_;
  TaughtWords taught_;
  std::optional<SphinxEngine> sphinx_;
  std::optional<SherpaEngine> sherpa_;
  WordKinds kinds_;
  std::string word_to_learn_;
};
