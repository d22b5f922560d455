#include "voice/listener/taught_words.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <numbers>

#include "voice/listener/command_words.h"
#include "voice/listener/user_message.h"

namespace {

constexpr float never_near = 1e9;

constexpr float greatest_cepstrum = 1000;

// Each makes every comparison longer, and what is said to others while a word is asked for is no
// sample of it.
constexpr int most_samples = 5;

// Nothing when it is no file of ours, or not whole.
Cepstra read_cepstra(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  Cepstra cepstra;
  for (Cepstra::value_type frame; file.read(reinterpret_cast<char*>(frame.data()), sizeof frame);) {
    const bool plausible = frame[0] != 0 && std::ranges::all_of(frame, [](float value) {
                             return std::abs(value) < greatest_cepstrum;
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

// Dynamic time warping: the sounds are laid over each other, stretched where they need it. Gives up
// when the distance can only be greater than `limit`. `differences` has a column for each frame of
// the utterance.
float distance(const std::vector<float>& differences, int columns, float limit) {
  const int rows = columns ? int(differences.size()) / columns : 0;
  if (!rows || rows > 2.2 * columns || columns > 2.2 * rows) return never_near;
  std::vector<float> last(columns + 1, never_near), row;
  last[0] = 0;
  const int reach = int(0.35 * columns) + 3;
  for (int i = 1; i <= rows; ++i, last.swap(row)) {
    row.assign(columns + 1, never_near);
    const int centre = i * columns / rows;
    for (int j = std::max(1, centre - reach); j <= std::min(columns, centre + reach); ++j) {
      const float step = differences[(i - 1) * columns + j - 1];
      row[j] = std::min({last[j] + step, row[j - 1] + step, last[j - 1] + 2 * step});
    }
    if (*std::ranges::min_element(row) > limit * (rows + columns)) return never_near;
  }
  return last[columns] / (rows + columns);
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
  if (utterance.empty() || word.find('/') != std::string::npos ||
      sample_count(word) >= most_samples)
    return false;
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
    const float far = distance(differences(sample.sound, sound), sound.size(), nearest.distance);
    if (far < nearest.distance) nearest = {{sample.word}, far};
  }
  return nearest;
}

TaughtWords::Match TaughtWords::nearest_pair(const Cepstra& utterance) const {
  const Sound sound = sound_of(utterance);
  std::vector<std::pair<std::string, std::vector<float>>> parts;
  for (const Sample& sample : samples_)
    if (number_of(sample.word) >= 0 || is_opener(sample.word))
      parts.emplace_back(sample.word, differences(sample.sound, sound));
  Match nearest;
  for (const auto& [first, first_differences] : parts)
    for (const auto& [second, second_differences] : parts) {
      if (is_opener(second)) continue;
      std::vector<float> both = first_differences;
      both.insert(both.end(), second_differences.begin(), second_differences.end());
      const float far = distance(both, sound.size(), nearest.distance);
      if (far < nearest.distance) nearest = {{first, second}, far};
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

std::vector<float> TaughtWords::differences(const Sound& sample, const Sound& utterance) {
  std::vector<float> differences;
  differences.reserve(sample.size() * utterance.size());
  for (const auto& frame : sample)
    for (const auto& other : utterance) {
      float square = 0;
      for (size_t i = 0; i < frame.size(); ++i)
        square += (frame[i] - other[i]) * (frame[i] - other[i]);
      differences.push_back(std::sqrt(square));
    }
  return differences;
}
