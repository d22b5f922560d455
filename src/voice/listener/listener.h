#pragma once

#include <optional>
#include <string>
#include <vector>

#include "voice/listener/sherpa_engine.h"
#include "voice/listener/sphinx_engine.h"
#include "voice/listener/taught_words.h"
#include "voice/listener/voice_features.h"

// Turns utterances into the lines that the program reads. README.md tells its language.
class Listener {
 public:
  struct Options {
    std::string samples_folder;  // of the taught words
    std::string sherpa_library;  // without it, pocketsphinx hears
    std::string sherpa_model;
  };
  // Throws std::runtime_error when the engine can't be used.
  explicit Listener(const Options& options);

  // Both give back the lines to print.
  std::vector<std::string> obey(const std::string& line);
  std::vector<std::string> hear(const Samples& utterance, double spoken_seconds);

 private:
  std::vector<std::string> taught_words(const Cepstra& utterance,
                                        const std::vector<std::string>& heard) const;
  bool counts_now(const std::string& taught_word) const;
  std::string sample_count(const std::string& word) const;
  std::vector<std::string> lines_of(const std::vector<std::string>& words) const;

  VoiceFeatures features_;
  TaughtWords taught_;
  std::optional<SphinxEngine> sphinx_;
  std::optional<SherpaEngine> sherpa_;
  WordKinds kinds_;
  std::vector<std::string> code_words_;
  std::string word_to_learn_;
};
