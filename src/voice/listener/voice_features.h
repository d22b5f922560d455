#pragma once

#include <array>
#include <memory>
#include <random>
#include <vector>

#include "voice/listener/samples.h"

struct cmd_ln_s;
struct fe_s;

// What the acoustic model hears every 10 ms: the shape of the spectrum as 13 cepstra.
using Cepstra = std::vector<std::array<float, 13>>;

// Turns sound into cepstra. It learns the noise of the room while it runs, and leaves out most of
// the silence: there should be one for the whole recording.
class VoiceFeatures {
 public:
  VoiceFeatures();
  ~VoiceFeatures();

  Cepstra cepstra(Samples audio);

 private:
  std::unique_ptr<cmd_ln_s, int (*)(cmd_ln_s*)> settings_;
  std::unique_ptr<fe_s, int (*)(fe_s*)> front_end_;
  std::minstd_rand random_;
};
