#pragma once

#include <memory>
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
  template <typename Result, typename... Arguments>
  Result call(const char* function, Arguments... arguments) const;

  std::unique_ptr<void, int (*)(void*)> library_;
  void* recognizer_ = nullptr;  // both live as long as the program
  void* stream_ = nullptr;
};
