#include "voice/listener/sphinx_engine.h"

#include <pocketsphinx.h>
#include <sphinxbase/fsg_model.h>

#include <algorithm>
#include <cstdlib>
#include <span>
#include <sstream>
#include <stdexcept>

#include "voice/listener/command_words.h"
#include "voice/listener/english_sounds.h"
#include "voice/listener/mandarin_sounds.h"

namespace {

constexpr double longest_word = 0.9;           // seconds; code words said in a row take longer
constexpr double longest_word_or_pair = 1.25;  // seconds
// Scores are per 10 ms. There are so many pairs of numbers that one of them fits nearly every
// command: so much better must a pair fit, and more when its rival comes from a long list.
constexpr double pair_handicap = 6;
constexpr double pair_handicap_among_words = 18;
// How much worse than any row of phones the words may fit. Speech that is no word of the grammar
// is mostly below it, one right word in fifty too. Among code words a single wrong one does less
// harm, for the right one may be offered beside it.
constexpr double worst_fit_of_commands = -33;
constexpr double worst_fit_among_words = -60;
constexpr double worst_fit_of_long_speech = -38;
// The search for phrases is narrower and misses their best fit.
constexpr double phrase_bonus = 5;
// Of the silence around a word, little gets here. More of it is speech that no word fits.
constexpr int most_silence = 25;  // frames
constexpr double ignored_speech = 60;
constexpr double silence_probability = 0.005;
constexpr double word_penalty = 0.65;
constexpr double phrase_penalty = 1e-4;
// The speaker and the microphone colour the sound. What earlier utterances tell of it weighs as
// much as this many frames of the present one, which alone would take its vowel for a colour.
constexpr double channel_weight = 300;
constexpr double channel_memory = 0.95;

const std::string model_folder = SPHINX_MODELS "/en-us/";

void append_texts(std::vector<std::string>& texts, std::span<const CommandWord> words) {
  for (const CommandWord& word : words) texts.push_back(word.text);
}

bool is_command(const std::string& word) { return word[0] & 0x80; }

std::vector<std::string> split(const char* text) {
  std::vector<std::string> words;
  std::istringstream stream(text ? text : "");
  for (std::string word; stream >> word;) {
    std::ranges::replace(word, '_', ' ');
    words.push_back(word);
  }
  return words;
}

cmd_ln_t* decoder_settings() {
  const std::string acoustics = model_folder + "en-us/";
  // With "-hmm", the settings beside the model would replace "-cmn none" by their own.
  return cmd_ln_init(nullptr, ps_args(), TRUE, "-mdef", (acoustics + "mdef").c_str(), "-mean",
                     (acoustics + "means").c_str(), "-var", (acoustics + "variances").c_str(),
                     "-tmat", (acoustics + "transition_matrices").c_str(), "-sendump",
                     (acoustics + "sendump").c_str(), "-fdict", (acoustics + "noisedict").c_str(),
                     "-dict", (model_folder + "cmudict-en-us.dict").c_str(), "-feat", "1s_c_d_dd",
                     "-svspec", "0-12/13-25/26-38", "-cmn", "none", "-topn", "8", "-beam", "1e-80",
                     "-wbeam", "1e-60", "-allphone_ci", "yes", "-logfn", "/dev/null", nullptr);
}

}  // namespace

// Words that lead from place to place. Of those that arrive at the same place at the same time,
// only the best goes on: single words have places of their own, for they shall all be known in the
// end.
class SphinxEngine::Grammar {
 public:
  static constexpr int start = 0, end = 1;

  Grammar(const SphinxEngine& engine, int places, size_t single_words = 0)
      : model_(fsg_model_init(nullptr, ps_get_logmath(engine.decoder_.get()), 1,
                              places + single_words),
               fsg_model_free),
        next_place_(places) {
    model_->start_state = start;
    model_->final_state = end;
    for (int place = 0; place < places; ++place)
      fsg_model_add_silence(model_.get(), "<sil>", place, silence_probability);
  }
  void add(int from, int to, const std::vector<std::string>& words) {
    for (const std::string& word : words)
      fsg_model_trans_add(model_.get(), from, to, 0,
                          fsg_model_word_add(model_.get(), word.c_str()));
  }
  void add_single_words(const std::vector<std::string>& words) {
    for (const std::string& word : words) {
      add(start, next_place_, {word});
      add_end(next_place_++);
    }
  }
  void add_end(int place) { fsg_model_null_trans_add(model_.get(), place, end, 0); }
  fsg_model_t* model() const { return model_.get(); }

 private:
  std::unique_ptr<fsg_model_t, int (*)(fsg_model_t*)> model_;
  int next_place_;
};

SphinxEngine::SphinxEngine() : decoder_(nullptr, ps_free) {
  cmd_ln_t* settings = decoder_settings();
  if (settings) decoder_.reset(ps_init(settings));
  cmd_ln_free_r(settings);
  if (!decoder_) throw std::runtime_error(model_folder);
  ps_set_allphone_file(decoder_.get(), "phones", nullptr);
  for (const auto& words : {command_words(), writing_words(), dialog_words(), sign_words(),
                            number_words(), number_openers()})
    for (const CommandWord& word : words)
      if (!sound_counts_.contains(word.text)) add_word(word.text, mandarin_sounds(word.pinyin));
  // Capitals are the names of letters: "a" is also a word.
  for (char letter = 'a'; letter <= 'z'; ++letter)
    add_word(std::string(1, letter - 'a' + 'A'), {letter_sounds(letter)});
  add_word("xray", {"EH K S R EY"});
  add_word("zoom_in", {"Z UW M IH N"});

  std::vector<std::string> numbers, openers;
  append_texts(numbers, number_words());
  append_texts(openers, number_openers());
  const std::vector<std::string> digits(english_digits().begin(), english_digits().end());
  Grammar pairs(*this, 4);
  pairs.add(Grammar::start, 2, numbers);
  pairs.add(Grammar::start, 2, openers);
  pairs.add(2, Grammar::end, numbers);
  pairs.add(Grammar::start, 3, digits);
  pairs.add(3, Grammar::end, digits);
  set_grammar("pair", pairs);
}

SphinxEngine::~SphinxEngine() = default;

void SphinxEngine::add_word(const std::string& word, const std::vector<std::string>& sounds) {
  const bool in_dictionary = !sounds_in_dictionary(word).empty();
  int& count = sound_counts_[word];
  for (const std::string& sound : sounds) {
    // The dictionary has up to five pronunciations of its own.
    const std::string name =
        !in_dictionary && count == 0 ? word : word + "(" + std::to_string(count + 10) + ")";
    if (ps_add_word(decoder_.get(), name.c_str(), sound.c_str(), FALSE) >= 0) ++count;
  }
}

std::string SphinxEngine::sounds_in_dictionary(const std::string& word) const {
  char* const sounds = ps_lookup_word(decoder_.get(), word.c_str());
  const std::string copy = sounds ? sounds : "";
  std::free(sounds);
  return copy;
}

void SphinxEngine::set_code_words(const std::vector<std::string>& words) {
  std::vector<std::string> new_words;
  code_words_.clear();
  for (const std::string& word : words) {
    // Other characters could change the grammar.
    if (!std::ranges::all_of(word, [](char c) { return c >= 'a' && c <= 'z'; })) continue;
    code_words_.push_back(word);
    if (!sound_counts_.contains(word)) new_words.push_back(word);
  }
  const auto look_up = [this](const std::string& word) { return sounds_in_dictionary(word); };
  for (const auto& [word, sounds] : english_sounds(new_words, look_up)) add_word(word, sounds);
  // One word without a pronunciation, and the whole grammar would be refused.
  std::erase_if(code_words_,
                [this](const std::string& word) { return sounds_in_dictionary(word).empty(); });
  set_grammars();
}

// "four" would take half of the places of "for".
bool SphinxEngine::sounds_like_code_word(const std::string& digit) const {
  return kinds_.contains(WordKind::Words) &&
         std::ranges::any_of(code_words_, [&](const std::string& word) {
           return sounds_in_dictionary(word) == sounds_in_dictionary(digit);
         });
}

void SphinxEngine::listen_for(const WordKinds& kinds) {
  kinds_ = kinds;
  set_grammars();
}

void SphinxEngine::set_grammars() {
  std::vector<std::string> singles, code_words;
  if (kinds_.contains(WordKind::Commands)) append_texts(singles, command_words());
  if (kinds_.contains(WordKind::Writing)) append_texts(singles, writing_words());
  if (kinds_.contains(WordKind::English))
    for (std::string command : english_commands()) {
      std::ranges::replace(command, ' ', '_');  // "zoom in" is one word here
      singles.push_back(command);
    }
  if (kinds_.contains(WordKind::Dialog)) append_texts(singles, dialog_words());
  if (kinds_.contains(WordKind::Signs)) append_texts(singles, sign_words());
  if (kinds_.contains(WordKind::Digit)) append_texts(singles, number_words());
  if (kinds_.contains(WordKind::Letters)) {
    for (char letter = 'A'; letter <= 'Z'; ++letter) singles.emplace_back(1, letter);
    singles.insert(singles.end(), spelling_words().begin(), spelling_words().end());
  }
  if (kinds_.contains(WordKind::Words)) code_words = code_words_;
  if (kinds_.contains(WordKind::Words) || kinds_.contains(WordKind::Digit))
    for (const char* digit : english_digits())
      if (!sounds_like_code_word(digit)) code_words.push_back(digit);

  singles.insert(singles.end(), code_words.begin(), code_words.end());
  Grammar word(*this, 2, singles.size());
  word.add_single_words(singles);
  has_words_ = !singles.empty() && set_grammar("word", word);

  Grammar phrase(*this, 4);
  phrase.add(Grammar::start, 2, code_words);
  phrase.add(2, 3, code_words);
  phrase.add(3, 3, code_words);
  phrase.add_end(3);
  has_phrases_ = !code_words.empty() && set_grammar("phrase", phrase);
  has_pairs_ = kinds_.contains(WordKind::Numbers);
}

bool SphinxEngine::set_grammar(const std::string& name, const Grammar& grammar) {
  // These are read when a grammar is set. Wide beams are worth 2 words in 100, but take seconds in
  // the loop of a phrase.
  cmd_ln_t* const settings = ps_get_config(decoder_.get());
  const bool single = name != "phrase";
  cmd_ln_set_float_r(settings, "-wip", single ? word_penalty : phrase_penalty);
  cmd_ln_set_float_r(settings, "-beam", single ? 1e-80 : 1e-48);
  cmd_ln_set_float_r(settings, "-pbeam", single ? 1e-80 : 1e-48);
  cmd_ln_set_float_r(settings, "-wbeam", single ? 1e-60 : 7e-29);
  return ps_set_fsg(decoder_.get(), name.c_str(), grammar.model()) == 0;
}

Cepstra SphinxEngine::without_channel(Cepstra utterance) {
  std::array<double, 13> sum{};
  for (const auto& frame : utterance)
    for (size_t i = 0; i < frame.size(); ++i) sum[i] += frame[i];
  const double weight = channel_frames_ > 0 ? channel_weight : 0;
  for (size_t i = 0; i < sum.size(); ++i) {
    const double earlier = weight > 0 ? channel_sum_[i] / channel_frames_ : 0;
    const double mean = (sum[i] + weight * earlier) / (utterance.size() + weight);
    for (auto& frame : utterance) frame[i] -= mean;
    channel_sum_[i] = channel_memory * channel_sum_[i] + sum[i];
  }
  channel_frames_ = channel_memory * channel_frames_ + utterance.size();
  return utterance;
}

SphinxEngine::Guess SphinxEngine::decode(const char* grammar, Cepstra utterance) {
  std::vector<mfcc_t*> frames;
  for (auto& frame : utterance) frames.push_back(frame.data());
  ps_set_search(decoder_.get(), grammar);
  ps_start_utt(decoder_.get());
  ps_process_cep(decoder_.get(), frames.data(), frames.size(), FALSE, TRUE);
  ps_end_utt(decoder_.get());
  int32 score = 0;
  const char* const text = ps_get_hyp(decoder_.get(), &score);
  if (!text) return {};
  std::string said;
  int silent_frames = 0;
  for (ps_seg_t* part = ps_seg_iter(decoder_.get()); part; part = ps_seg_next(part)) {
    int begin = 0, end = 0;
    ps_seg_frames(part, &begin, &end);
    const std::string word = ps_seg_word(part);
    if (word == "<sil>")
      silent_frames += end - begin + 1;
    else if (word != "(NULL)")
      said = word;  // with the number of its pronunciation, as in "len(10)"
  }
  const double ignored = std::max(0, silent_frames - most_silence);
  return {split(text), (score - ignored_speech * ignored) / utterance.size(),
          sounds_in_dictionary(said)};
}

// Not by their rank: the scores of this list leave out how badly the rest of the sound fits.
std::vector<std::string> SphinxEngine::other_code_words(const std::string& heard) const {
  constexpr size_t most = 5;       // as many as the program shows
  constexpr int most_tries = 300;  // most differ only in where the word begins
  std::vector<std::string> others;
  ps_nbest_t* next = ps_nbest(decoder_.get());
  for (int tries = 0; next && tries < most_tries && others.size() < most; ++tries) {
    const char* const text = ps_nbest_hyp(next, nullptr);
    const std::string word = text ? text : "";
    if (word != heard && std::ranges::count(code_words_, word) > 0 &&
        std::ranges::count(others, word) == 0)
      others.push_back(word);
    next = ps_nbest_next(next);
  }
  if (next) ps_nbest_free(next);
  return others;
}

SphinxEngine::Heard SphinxEngine::hear(const Cepstra& utterance, double spoken_seconds) {
  if (utterance.empty() || (!has_phrases_ && spoken_seconds > longest_word_or_pair)) return {};
  const Cepstra clean = without_channel(utterance);
  const Guess phones = decode("phones", clean);
  if (phones.words.empty()) return {};

  Guess best;
  std::vector<std::string> alternatives;
  if (has_words_) {
    best = decode("word", clean);
    if (has_phrases_ && !best.words.empty() && !is_command(best.words[0])) {
      // "length" may be meant for "len", but not when the file has both.
      const auto same = std::ranges::find(code_words_, best.last_sounds, [this](const auto& word) {
        return sounds_in_dictionary(word);
      });
      if (same != code_words_.end()) best.words[0] = *same;
      alternatives = other_code_words(best.words[0]);
    }
  }
  const auto compare = [&](const char* grammar, double handicap) {
    Guess guess = decode(grammar, clean);
    guess.fit -= handicap;
    if (guess.fit <= best.fit) return false;
    best = guess;
    alternatives.clear();
    return true;
  };
  const bool is_long = spoken_seconds > longest_word;
  bool is_pair = has_pairs_ && spoken_seconds <= longest_word_or_pair &&
                 compare("pair", has_phrases_ ? pair_handicap_among_words : pair_handicap);
  if (has_phrases_ && is_long && compare("phrase", -phrase_bonus)) is_pair = false;
  const double worst_fit = !has_phrases_         ? worst_fit_of_commands
                           : is_long && !is_pair ? worst_fit_of_long_speech
                                                 : worst_fit_among_words;
  if (best.fit < phones.fit + worst_fit) return {};
  return {best.words, alternatives};
}
