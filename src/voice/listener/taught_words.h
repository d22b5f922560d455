#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "voice/listener/voice_features.h"

// Words that the user has read aloud, in any language. An utterance is compared with their sound.
class TaughtWords {
 public:
  // Samples are kept in `folder`, one file each. Without a folder they are forgotten at the end.
  explicit TaughtWords(std::filesystem::path folder);

  // False when it can't be a sample, or there are enough.
  bool learn(const std::string& word, const Cepstra& utterance);
  // Takes the last sample of the word back.
  void forget(const std::string& word);
  int sample_count(const std::string& word) const;

  struct Match {
    std::vector<std::string> words;
    float distance = 1e9;
  };
  Match nearest_word(const Cepstra& utterance,
                     const std::function<bool(const std::string& word)>& counts) const;
  // Two numbers said in one breath; they are taught one by one.
  Match nearest_pair(const Cepstra& utterance) const;

 private:
  using Sound = std::vector<std::array<float, 26>>;
  struct Sample {
    std::string word;
    std::filesystem::path file;
    Sound sound;
  };
  static Sound sound_of(const Cepstra& cepstra);
  // How far each frame of the sample is from each frame of the utterance.
  static std::vector<float> differences(const Sound& sample, const Sound& utterance);

  std::filesystem::path folder_;
  std::vector<Sample> samples_;
};
