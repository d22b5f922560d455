#include "voice/listener/listener.h"

#include <algorithm>
#include <map>
#include <sstream>
#include <utility>

#include "voice/listener/command_words.h"
#include "voice/listener/endpointer.h"

namespace {

constexpr double kLongestCommand = 1.25;  // seconds; whole sentences take longer
// How far a taught word may be from its sample: alone, and when the grammar heard a Chinese word
// too or no code word could be meant.
constexpr float kNear = 11;
constexpr float kNearEnough = 14;
constexpr float kNearPair = 12.5;

const std::map<std::string, WordKind> kKindNames = {
    {"commands", WordKind::Commands}, {"english", WordKind::English},
    {"numbers", WordKind::Numbers},   {"words", WordKind::Words},
    {"digit", WordKind::Digit},       {"letters", WordKind::Letters},
    {"dialog", WordKind::Dialog}};

bool is_chinese(const std::string& word) { return !word.empty() && (word[0] & 0x80); }

}  // namespace

Listener::Listener(const Options& options) : taught_(options.samples_folder) {
  if (options.sherpa_library.empty())
    sphinx_.emplace();
  else
    sherpa_.emplace(options.sherpa_library, options.sherpa_model);
}

void Listener::obey(const std::string& line) {
  std::istringstream stream(line);
  std::string order;
  stream >> order;
  std::vector<std::string> words;
  for (std::string word; stream >> word;) words.push_back(word);

  if (order == "words" && sphinx_) sphinx_->set_code_words(words);
  if (order == "learn") word_to_learn_ = words.empty() ? "" : words[0];
  if (order == "forget" && !words.empty()) taught_.forget(words[0]);
  if (order == "listen") {
    kinds_.clear();
    for (const std::string& word : words)
      if (const auto kind = kKindNames.find(word); kind != kKindNames.end())
        kinds_.insert(kind->second);
    if (sphinx_) sphinx_->listen_for(kinds_);
  }
}

std::vector<std::string> Listener::hear(const Samples& utterance, double spoken_seconds) {
  if (kinds_.empty() || !has_voice(utterance)) return {};
  if (!sherpa_) return hear_known_words(features_.cepstra(utterance), spoken_seconds);
  const std::string text = sherpa_->hear(utterance);
  return text.empty() ? std::vector<std::string>() : std::vector{text};
}

std::vector<std::string> Listener::hear_known_words(const Cepstra& utterance,
                                                    double spoken_seconds) {
  const SphinxEngine::Heard heard = sphinx_->hear(utterance, spoken_seconds);
  const std::vector<std::string> taught = taught_words(utterance, spoken_seconds, heard);
  if (!word_to_learn_.empty()) taught_.learn(std::exchange(word_to_learn_, {}), utterance);
  if (!taught.empty()) return lines_of(taught);
  std::vector<std::string> lines = lines_of(heard.words);
  if (lines.size() == 1)
    for (const std::string& word : heard.alternatives) lines[0] += "\t" + word;
  return lines;
}

std::vector<std::string> Listener::taught_words(const Cepstra& utterance, double spoken_seconds,
                                                const SphinxEngine::Heard& heard) const {
  if (spoken_seconds > kLongestCommand) return {};
  const bool command_likely =
      !kinds_.contains(WordKind::Words) || (!heard.words.empty() && is_chinese(heard.words[0]));
  const TaughtWords::Match word = taught_.nearest_word(utterance);
  TaughtWords::Match pair;
  if (kinds_.contains(WordKind::Numbers)) pair = taught_.nearest_pair(utterance);
  if (pair.distance < std::min(word.distance, kNearPair)) return pair.words;
  return word.distance < (command_likely ? kNearEnough : kNear) ? word.words
                                                                : std::vector<std::string>();
}

std::vector<std::string> Listener::lines_of(const std::vector<std::string>& words) const {
  // "三八" is a number of two digits, also when it is said in English.
  const bool pair = words.size() == 2 && kinds_.contains(WordKind::Numbers) &&
                    number_of(words[1]) >= 0 && (number_of(words[0]) >= 0 || is_chinese(words[0]));
  std::vector<std::string> lines;
  for (const std::string& word : words) {
    const int number = number_of(word);
    const auto spelling = std::ranges::find(spelling_words(), word);
    if (pair)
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
  if (pair) lines.push_back("@*e*nd");
  return lines;
}
