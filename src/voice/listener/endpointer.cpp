#include "voice/listener/endpointer.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace {

constexpr double louder_than_noise = 9;  // decibel
constexpr double faintest_voice = 28;    // decibel; below it, even silence has louder moments
constexpr int loud_frames_to_start = 4;  // key clicks are shorter
constexpr int quiet_frames_to_end = 25;
constexpr size_t lead_samples =
    30 * frame_samples;  // a soft first consonant comes before the start
constexpr size_t longest_utterance = 10 * sample_rate;

double decibel(const int16_t* frame) {
  const double mean = std::accumulate(frame, frame + frame_samples, 0.0) / frame_samples;
  double variance = 1;  // never the logarithm of zero
  for (int i = 0; i < frame_samples; ++i)
    variance += (frame[i] - mean) * (frame[i] - mean) / frame_samples;
  return 10 * std::log10(variance);
}

// Whether 25 ms repeat themselves 70 to 400 times a second.
bool repeats_itself(const int16_t* sound) {
  constexpr int length = sample_rate / 40;
  for (int lag = sample_rate / 400; lag <= sample_rate / 70; ++lag) {
    double product = 0, power = 1, shifted_power = 1;
    for (int i = 0; i < length; ++i) {
      product += double(sound[i]) * sound[i + lag];
      power += double(sound[i]) * sound[i];
      shifted_power += double(sound[i + lag]) * sound[i + lag];
    }
    if (product > 0.65 * std::sqrt(power * shifted_power)) return true;
  }
  return false;
}

}  // namespace

bool Endpointer::accept(const int16_t* frame) {
  const double level = decibel(frame);
  if (frames_ < 10) noise_level_ = std::min(noise_level_, level), ++frames_;
  // Quickly down, slowly up, hardly at all during speech.
  noise_level_ += (level < noise_level_ ? 0.2 : talking_ ? 0.0005 : 0.01) * (level - noise_level_);
  const bool loud = level > std::max(noise_level_ + louder_than_noise, faintest_voice);
  audio_.insert(audio_.end(), frame, frame + frame_samples);
  loud_run_ = loud ? loud_run_ + 1 : 0;
  quiet_run_ = loud ? 0 : quiet_run_ + 1;

  if (talking_) {
    ++spoken_frames_;
    return quiet_run_ >= quiet_frames_to_end || audio_.size() > longest_utterance;
  }
  talking_ = loud_run_ >= loud_frames_to_start;
  spoken_frames_ = loud_run_;
  if (!talking_ && audio_.size() > lead_samples)
    audio_.erase(audio_.begin(), audio_.end() - lead_samples);
  return false;
}

Samples Endpointer::take() {
  talking_ = false;
  loud_run_ = 0;
  return std::exchange(audio_, {});
}

bool has_voice(const Samples& audio) {
  constexpr int needed = 3;                                      // the shortest words have no more
  constexpr size_t reach = sample_rate / 40 + sample_rate / 70;  // what repeats_itself() reads
  int voiced = 0;
  for (size_t start = 0; start + reach < audio.size() && voiced < needed; start += frame_samples)
    voiced += repeats_itself(&audio[start]);
  return voiced >= needed;
}
