#include "voice/listener/listener.h"

#include <algorithm>
#include <map>
#include <sstream>

#include "voice/listener/command_words.h"
#include "voice/listener/endpointer.h"

namespace {

constexpr double longest_command = 1.25;  // seconds; whole sentences take longer
// How far a taught word may be from its sample: alone, and when the grammar heard a Chinese word
// too or no code word could be meant.
constexpr float near = 11;
constexpr float near_enough = 14;
constexpr float near_pair = 12.5;

const std::map<std::string, WordKind> kind_names = {
    {"commands", WordKind::Commands}, {"writing", WordKind::Writing},
    {"english", WordKind::English},   {"numbers", WordKind::Numbers},
    {"digit", WordKind::Digit},       {"words", WordKind::Words},
    {"letters", WordKind::Letters},   {"signs", WordKind::Signs},
    {"dialog", WordKind::Dialog},     {"text", WordKind::Text}};

bool is_chinese(const std::string& word) { return !word.empty() && (word[0] & 0x80); }

bool is_among(std::span<const CommandWord> words, const std::string& text) {
  return std::ranges::count(words, text, &CommandWord::text) > 0;
}

// "三八" and "第三"; also "three eight".
bool is_number_in_one_breath(const std::vector<std::string>& words) {
  return words.size() > 1 && (number_of(words[0]) >= 0 || is_among(number_openers(), words[0])) &&
         std::all_of(words.begin() + 1, words.end(),
                     [](const std::string& word) { return number_of(word) >= 0; });
}

// "DELETE三八" as "delete", "三", "八".
std::vector<std::string> words_in(const std::string& text) {
  constexpr size_t sign_size = 3;  // of a Chinese sign, in UTF-8
  std::vector<std::string> words;
  char last = ' ';
  for (const char c : text) {
    if (c != ' ') {
      if (last == ' ' || is_chinese({last}) != is_chinese({c})) words.emplace_back();
      words.back() += c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
    }
    last = c;
  }
  std::vector<std::string> result;
  for (const std::string& word : words) {
    std::vector<std::string> signs;
    for (size_t i = 0; i < word.size(); i += sign_size) signs.push_back(word.substr(i, sign_size));
    if (is_number_in_one_breath(signs))
      result.insert(result.end(), signs.begin(), signs.end());
    else
      result.push_back(word);
  }
  return result;
}

}  // namespace

Listener::Listener(const Options& options) : taught_(options.samples_folder) {
  if (options.sherpa_library.empty())
    sphinx_.emplace();
  else
    sherpa_.emplace(options.sherpa_library, options.sherpa_model);
}

std::vector<std::string> Listener::obey(const std::string& line) {
  std::istringstream stream(line);
  std::string order;
  stream >> order;
  std::vector<std::string> words;
  for (std::string word; stream >> word;) words.push_back(word);

  if (order == "words") {
    code_words_ = words;
    if (sphinx_) sphinx_->set_code_words(words);
  }
  if (order == "listen") {
    kinds_.clear();
    for (const std::string& word : words)
      if (const auto kind = kind_names.find(word); kind != kind_names.end())
        kinds_.insert(kind->second);
    if (sphinx_) sphinx_->listen_for(kinds_);
  }
  const std::string word = words.empty() ? "" : words[0];
  if (order == "learn") word_to_learn_ = word;
  if (order == "forget") taught_.forget(word);
  const bool answers = (order == "learn" || order == "forget") && !word.empty();
  return answers ? std::vector{sample_count(word)} : std::vector<std::string>();
}

std::vector<std::string> Listener::hear(const Samples& utterance, double spoken_seconds) {
  if (kinds_.empty() || !has_voice(utterance)) return {};
  const Cepstra cepstra = features_.cepstra(utterance);
  const std::string text = sherpa_ ? sherpa_->hear(utterance) : "";
  const SphinxEngine::Heard heard =
      sherpa_ ? SphinxEngine::Heard{words_in(text), {}} : sphinx_->hear(cepstra, spoken_seconds);
  std::vector<std::string> lines = lines_of(heard.words);
  if (lines.size() == 1)
    for (const std::string& word : heard.alternatives) lines[0] += "\t" + word;
  if (sherpa_ && kinds_.contains(WordKind::Text) && !lines.empty()) lines = {text};

  if (spoken_seconds <= longest_command) {
    const std::vector<std::string> taught = taught_words(cepstra, heard.words);
    if (!taught.empty()) lines = lines_of(taught);
    if (!word_to_learn_.empty() && taught_.learn(word_to_learn_, cepstra)) {
      if (lines.empty()) lines = {word_to_learn_};
      lines.insert(lines.begin(), sample_count(word_to_learn_));
    }
  } else if (!word_to_learn_.empty()) {
    lines.clear();
  }
  return lines.empty() ? std::vector<std::string>{"@*unclear"} : lines;
}

std::vector<std::string> Listener::taught_words(const Cepstra& utterance,
                                                const std::vector<std::string>& heard) const {
  const bool command_likely =
      !kinds_.contains(WordKind::Text) &&
      (!kinds_.contains(WordKind::Words) || (!heard.empty() && is_chinese(heard[0])));
  const TaughtWords::Match word =
      taught_.nearest_word(utterance, [this](const std::string& each) { return counts_now(each); });
  TaughtWords::Match pair;
  if (kinds_.contains(WordKind::Numbers)) pair = taught_.nearest_pair(utterance);
  if (pair.distance < std::min(word.distance, near_pair)) return pair.words;
  return word.distance < (command_likely ? near_enough : near) ? word.words
                                                               : std::vector<std::string>();
}

bool Listener::counts_now(const std::string& word) const {
  return (kinds_.contains(WordKind::Commands) && is_among(command_words(), word)) ||
         (kinds_.contains(WordKind::Writing) && is_among(writing_words(), word)) ||
         (kinds_.contains(WordKind::Dialog) && is_among(dialog_words(), word)) ||
         (kinds_.contains(WordKind::Digit) && number_of(word) >= 0) ||
         (kinds_.contains(WordKind::Words) && std::ranges::count(code_words_, word) > 0);
}

std::string Listener::sample_count(const std::string& word) const {
  return "@*taught " + word + " " + std::to_string(taught_.sample_count(word));
}

std::vector<std::string> Listener::lines_of(const std::vector<std::string>& words) const {
  const bool is_number = kinds_.contains(WordKind::Numbers) && is_number_in_one_breath(words);
  std::vector<std::string> lines;
  for (const std::string& word : words) {
    const int number = number_of(word);
    const auto spelling = std::ranges::find(spelling_words(), word);
    if (is_number)
      lines.push_back(number < 0 ? word : number_words()[number].text);
    else if (number >= 0)
      lines.push_back(std::to_string(number));
    else if (word.size() == 1 && word[0] >= 'A' && word[0] <= 'Z')
      lines.emplace_back(1, word[0] - 'A' + 'a');
    else if (kinds_.contains(WordKind::Letters) && spelling != spelling_words().end())
      lines.emplace_back(1, 'a' + (spelling - spelling_words().begin()));
    else
      lines.push_back(word);
  }
  if (is_number) lines.push_back("@*e*nd");
  return lines;
}
