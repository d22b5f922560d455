#pragma once

#include <array>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "voice/listener/voice_features.h"

struct ps_decoder_s;

// The words that count now; see README.md for what each kind lets in.
enum class WordKind {
  Commands,
  Writing,
  English,
  Numbers,
  Digit,
  Words,
  Letters,
  Signs,
  Dialog,
  Text
};
using WordKinds = std::set<WordKind>;

// Hears the words of a small grammar with pocketsphinx and its model of American English.
class SphinxEngine {
 public:
  // Throws std::runtime_error without the model.
  SphinxEngine();
  ~SphinxEngine();

  void set_code_words(const std::vector<std::string>& words);
  void listen_for(const WordKinds& kinds);

  struct Heard {
    std::vector<std::string> words;         // nothing when it was no word of the grammar
    std::vector<std::string> alternatives;  // other code words that sound like a single one
  };
  Heard hear(const Cepstra& utterance, double spoken_seconds);

 private:
  void add_word(const std::string& word, const std::vector<std::string>& sounds);
  std::string sounds_in_dictionary(const std::string& word) const;
  bool sounds_like_code_word(const std::string& digit) const;
  void set_grammars();
  class Grammar;
  bool set_grammar(const std::string& name, const Grammar& grammar);
  struct Guess {
    std::vector<std::string> words;
    double fit = -1e9;        // to the sound, per 10 ms; more is better
    std::string last_sounds;  // phones of the last word
  };
  Guess decode(const char* grammar, Cepstra utterance);
  std::vector<std::string> other_code_words(const std::string& heard) const;
  Cepstra without_channel(Cepstra utterance);

  std::unique_ptr<ps_decoder_s, int (*)(ps_decoder_s*)> decoder_;
  std::vector<std::string> code_words_;
  WordKinds kinds_;
  bool has_words_ = false;  // what can be heard now
  bool has_phrases_ = false;
  bool has_pairs_ = false;
  std::map<std::string, int> sound_counts_;  // pronunciations added to the dictionary, by word
  std::array<double, 13> channel_sum_{};
  double channel_frames_ = 0;
};
