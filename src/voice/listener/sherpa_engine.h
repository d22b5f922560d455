#pragma once

#include <cstdint>
#include <string>

#include "voice/listener/samples.h"

// Hears free text with the user's own sherpa-ncnn library and model, which are loaded at run time.
class SherpaEngine {
 public:
  // Absolute paths: a relative one could load code from the opened project. Throws
  // std::runtime_error that names what is missing.
  SherpaEngine(const std::string& library, const std::string& model_folder);

  std::string hear(const Samples& utterance);

 private:
  void* recognizer_ = nullptr;  // both live as long as the program
  void* stream_ = nullptr;
  void (*accept_sound_)(void* stream, float rate, const float* sound, int32_t count);
  int32_t (*is_ready_)(void* recognizer, void* stream);
  void (*decode_)(void* recognizer, void* stream);
  const char** (*get_result_)(void* recognizer, void* stream);
  void (*destroy_result_)(const char** result);
  void (*reset_)(void* recognizer, void* stream);
};
