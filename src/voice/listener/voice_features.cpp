#include "voice/listener/voice_features.h"

#include <pocketsphinx.h>
#include <sphinxbase/fe.h>

#include <algorithm>

namespace {

// Recorders with a noise gate deliver perfect silence, also within words. The model has never heard
// any, and errs up to twice as often. So it gets the hum of a quiet room.
constexpr int loudest_hum = 12;

}  // namespace

VoiceFeatures::VoiceFeatures()
    // As the model was trained, but with less silence around a word.
    : settings_(cmd_ln_init(nullptr, ps_args(), TRUE, "-lowerf", "130", "-upperf", "6800", "-nfilt",
                            "25", "-transform", "dct", "-lifter", "22", "-vad_prespeech", "10",
                            "-vad_postspeech", "10", "-logfn", "/dev/null", nullptr),
                cmd_ln_free_r),
      front_end_(fe_init_auto_r(settings_.get()), fe_free) {
  cepstra(Samples(sample_rate));  // the first word would be taken for the noise of the room
}

VoiceFeatures::~VoiceFeatures() = default;

Cepstra VoiceFeatures::cepstra(Samples audio) {
  std::uniform_int_distribution<int> hum(-loudest_hum, loudest_hum);
  for (int16_t& sample : audio) sample = std::clamp(sample + hum(random_), -32768, 32767);
  mfcc_t** frames = nullptr;
  int32 frame_count = 0;
  fe_start_utt(front_end_.get());
  fe_process_utt(front_end_.get(), audio.data(), audio.size(), &frames, &frame_count);
  Cepstra cepstra(frame_count);
  for (int i = 0; i < frame_count; ++i) std::copy_n(frames[i], 13, cepstra[i].begin());
  if (frames) fe_free_2d(frames);

  mfcc_t rest[13];  // half a frame at the end, silence
  int32 rest_count = 0;
  fe_end_utt(front_end_.get(), rest, &rest_count);
  return cepstra;
}
