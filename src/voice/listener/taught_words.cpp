#include "voice/listener/taught_words.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <numbers>

#include "voice/listener/command_words.h"
#include "voice/listener/user_message.h"

namespace {

constexpr float kNeverNear = 1e9;

constexpr float kGreatestCepstrum = 1000;

// Nothing when it is no file of ours, or not whole.
Cepstra read_cepstra(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  Cepstra cepstra;
  for (Cepstra::value_type frame; file.read(reinterpret_cast<char*>(frame.data()), sizeof frame);) {
    const bool plausible = frame[0] != 0 && std::ranges::all_of(frame, [](float value) {
                             return std::abs(value) < kGreatestCepstrum;
                           });
    if (!plausible) return {};
    cepstra.push_back(frame);
  }
  return file.gcount() == 0 ? cepstra : Cepstra();
}

bool write_cepstra(const std::filesystem::path& path, const Cepstra& cepstra) {
  std::ofstream file(path, std::ios::binary);
  for (const auto& frame : cepstra)
    file.write(reinterpret_cast<const char*>(frame.data()), sizeof frame);
  file.close();
  return bool(file);
}

bool is_opener(const std::string& word) {
  return std::ranges::any_of(number_openers(),
                             [&](const CommandWord& opener) { return word == opener.text; });
}

}  // namespace

TaughtWords::TaughtWords(std::filesystem::path folder) : folder_(std::move(folder)) {
  std::error_code none;
  for (const auto& entry : std::filesystem::directory_iterator(folder_, none)) {
    if (!entry.is_regular_file(none)) continue;
    const Cepstra cepstra = read_cepstra(entry.path());
    if (!cepstra.empty())
      samples_.push_back({entry.path().stem(), entry.path(), sound_of(cepstra)});
  }
  std::ranges::sort(samples_, {}, &Sample::file);
}

bool TaughtWords::learn(const std::string& word, const Cepstra& utterance) {
  if (utterance.empty() || word.find('/') != std::string::npos) return false;
  std::filesystem::path path;
  if (!folder_.empty()) {
    std::error_code none;
    std::filesystem::create_directories(folder_, none);
    int number = 100;  // three digits, so that the names sort in the order of their making
    do path = folder_ / (word + "." + std::to_string(number++));
    while (std::filesystem::exists(path, none));
    if (!write_cepstra(path, utterance)) {
      std::filesystem::remove(path, none);
      tell("The sound of a word could not be saved in " + folder_.string() + ".",
           "无法将单词的读音保存到 " + folder_.string() + "。");
      return false;
    }
  }
  samples_.push_back({word, path, sound_of(utterance)});
  return true;
}

void TaughtWords::forget(const std::string& word) {
  const auto last = std::find_if(samples_.rbegin(), samples_.rend(),
                                 [&](const Sample& sample) { return sample.word == word; });
  if (last == samples_.rend()) return;
  std::error_code none;
  std::filesystem::remove(last->file, none);
  samples_.erase(std::next(last).base());
}

int TaughtWords::sample_count(const std::string& word) const {
  return int(std::ranges::count(samples_, word, &Sample::word));
}

TaughtWords::Match TaughtWords::nearest_word(
    const Cepstra& utterance, const std::function<bool(const std::string& word)>& counts) const {
  const Sound sound = sound_of(utterance);
  Match nearest;
  for (const Sample& sample : samples_) {
    if (!counts(sample.word)) continue;
    if (const float far = distance(sample.sound, sound, nearest.distance); far < nearest.distance)
      nearest = {{sample.word}, far};
  }
  return nearest;
}

TaughtWords::Match TaughtWords::nearest_pair(const Cepstra& utterance) const {
  const Sound sound = sound_of(utterance);
  Match nearest;
  for (const Sample& first : samples_) {
    if (number_of(first.word) < 0 && !is_opener(first.word)) continue;
    for (const Sample& second : samples_) {
      if (number_of(second.word) < 0) continue;
      Sound both = first.sound;
      both.insert(both.end(), second.sound.begin(), second.sound.end());
      if (const float far = distance(both, sound, nearest.distance); far < nearest.distance)
        nearest = {{first.word, second.word}, far};
    }
  }
  return nearest;
}

// The cepstra without the speaker's and the microphone's colour, and how they change.
TaughtWords::Sound TaughtWords::sound_of(const Cepstra& cepstra) {
  std::array<float, 13> mean{};
  for (const auto& frame : cepstra)
    for (int i = 0; i < 13; ++i) mean[i] += frame[i] / cepstra.size();
  Sound sound(cepstra.size());
  for (size_t t = 0; t < cepstra.size(); ++t)
    for (int i = 0; i < 13; ++i) {
      // Takes back the weights that the acoustic model wants; loudness counts little.
      const float weight = i == 0 ? 0.3 : 1 / (1 + 11 * std::sin(i * std::numbers::pi / 22));
      sound[t][i] = weight * (cepstra[t][i] - mean[i]);
    }
  const int last = int(sound.size()) - 1;
  for (int t = 0; t <= last; ++t)
    for (int i = 0; i < 13; ++i)
      sound[t][13 + i] = 2 * (sound[std::min(last, t + 2)][i] - sound[std::max(0, t - 2)][i]);
  return sound;
}

// Dynamic time warping: the sounds are laid over each other, stretched where they need it. Gives up
// when the distance can only be greater than `limit`.
float TaughtWords::distance(const Sound& sample, const Sound& utterance, float limit) {
  const int rows = sample.size(), columns = utterance.size();
  if (!rows || !columns || rows > 2.2 * columns || columns > 2.2 * rows) return kNeverNear;
  std::vector<float> last(columns + 1, kNeverNear), row;
  last[0] = 0;
  for (int i = 1; i <= rows; ++i, last.swap(row)) {
    row.assign(columns + 1, kNeverNear);
    for (int j = 1; j <= columns; ++j) {
      if (std::abs(i * columns / rows - j) > 0.35 * columns + 3) continue;
      float square = 0;
      for (int k = 0; k < 26; ++k) {
        const float difference = sample[i - 1][k] - utterance[j - 1][k];
        square += difference * difference;
      }
      const float step = std::sqrt(square);
      row[j] = std::min({last[j] + step, row[j - 1] + step, last[j - 1] + 2 * step});
    }
    if (*std::ranges::min_element(row) > limit * (rows + columns)) return kNeverNear;
  }
  return last[columns] / (rows + columns);
}
