#include "voice/listener/sherpa_engine.h"

#include <dlfcn.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>

namespace {

// The library's plain structure of settings, in its order.
struct Settings {
  float sample_rate = kSampleRate;
  int32_t feature_count = 80;
  const char* model_files[7] = {};
  int32_t use_gpu = 0;
  int32_t thread_count = 4;
  const char* decoding_method = "greedy_search";
  int32_t active_paths = 4;
  int32_t finds_endpoints = 0;  // our endpointer cuts
  float endpoint_rules[3] = {};
  char later_versions[256] = {};  // they read further fields; zero stands for "off"
};

constexpr const char* kModelFiles[7] = {"encoder_jit_trace-pnnx.ncnn.param",
                                        "encoder_jit_trace-pnnx.ncnn.bin",
                                        "decoder_jit_trace-pnnx.ncnn.param",
                                        "decoder_jit_trace-pnnx.ncnn.bin",
                                        "joiner_jit_trace-pnnx.ncnn.param",
                                        "joiner_jit_trace-pnnx.ncnn.bin",
                                        "tokens.txt"};

void* open_library(const std::string& path) {
  if (!path.starts_with('/')) throw std::runtime_error(path + " is no absolute path");
  return dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
}

}  // namespace

SherpaEngine::SherpaEngine(const std::string& library, const std::string& model_folder)
    : library_(open_library(library), dlclose) {
  if (!library_) throw std::runtime_error(dlerror());
  Settings settings;
  std::string paths[7];
  for (int i = 0; i < 7; ++i) {
    paths[i] = model_folder + "/" + kModelFiles[i];
    // The library itself would crash.
    if (!std::filesystem::exists(paths[i])) throw std::runtime_error("no file " + paths[i]);
    settings.model_files[i] = paths[i].c_str();
  }
  recognizer_ = call<void*>("CreateRecognizer", static_cast<const void*>(&settings));
  if (!recognizer_) throw std::runtime_error("unusable model in " + model_folder);
  stream_ = call<void*>("CreateStream", recognizer_);
}

std::string SherpaEngine::hear(const Samples& utterance) {
  std::vector<float> sound(utterance.size() + kSampleRate / 2);  // the last word needs silence
  std::ranges::transform(utterance, sound.begin(), [](int16_t sample) { return sample / 32768.f; });
  call<void>("AcceptWaveform", stream_, float(kSampleRate), static_cast<const float*>(sound.data()),
             int32_t(sound.size()));
  while (call<int32_t>("IsReady", recognizer_, stream_)) call<void>("Decode", recognizer_, stream_);
  // The first field of the result is its text.
  const char** const result = call<const char**>("GetResult", recognizer_, stream_);
  const std::string text = result && *result ? *result : "";
  if (result) call<void>("DestroyResult", result);
  call<void>("Reset", recognizer_, stream_);
  return text;
}

template <typename Result, typename... Arguments>
Result SherpaEngine::call(const char* function, Arguments... arguments) const {
  const auto address = reinterpret_cast<Result (*)(Arguments...)>(dlsym(library_.get(), function));
  if (!address) throw std::runtime_error(std::string("no ") + function + " in the library");
  return address(arguments...);
}
