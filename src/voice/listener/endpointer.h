#pragma once

#include "voice/listener/samples.h"

// Cuts the stream of the microphone into utterances: what is spoken between two short silences.
class Endpointer {
 public:
  // Takes the next 10 ms; true when they end an utterance, which take() then hands out.
  bool accept(const int16_t* frame);
  // For the end of the recording: true when somebody was still talking.
  bool talking() const { return talking_; }
  // How long was spoken, without the silence before and after.
  double spoken_seconds() const { return (spoken_frames_ - quiet_run_) / 100.0; }
  Samples take();

 private:
  Samples audio_;
  double noise_level_ = 100;
  int frames_ = 0;
  int loud_run_ = 0;
  int quiet_run_ = 0;
  int spoken_frames_ = 0;
  bool talking_ = false;
};

// Whether there is a voice in it. Breaths and clicks have no pitch.
bool has_voice(const Samples& audio);
