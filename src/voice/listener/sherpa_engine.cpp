#include "voice/listener/sherpa_engine.h"

#include <dlfcn.h>
#include <unistd.h>

#include <algorithm>
#include <stdexcept>
#include <type_traits>

namespace {

// The library's plain structure of settings, in its order.
struct Settings {
  float rate = sample_rate;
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

constexpr const char* file_names[7] = {"encoder_jit_trace-pnnx.ncnn.param",
                                       "encoder_jit_trace-pnnx.ncnn.bin",
                                       "decoder_jit_trace-pnnx.ncnn.param",
                                       "decoder_jit_trace-pnnx.ncnn.bin",
                                       "joiner_jit_trace-pnnx.ncnn.param",
                                       "joiner_jit_trace-pnnx.ncnn.bin",
                                       "tokens.txt"};

}  // namespace

SherpaEngine::SherpaEngine(const std::string& library, const std::string& model_folder) {
  // It is never closed: its threads may still run when the program ends.
  void* const code =
      library.starts_with('/') ? dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL) : nullptr;
  if (!code) throw std::runtime_error(library);
  const auto find = [&](auto*& function, const char* name) {
    function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(code, name));
    if (!function) throw std::runtime_error(library + ": " + name);
  };
  void* (*create_recognizer)(const Settings* settings);
  void* (*create_stream)(void* recognizer);
  find(create_recognizer, "CreateRecognizer");
  find(create_stream, "CreateStream");
  find(accept_sound_, "AcceptWaveform");
  find(is_ready_, "IsReady");
  find(decode_, "Decode");
  find(get_result_, "GetResult");
  find(destroy_result_, "DestroyResult");
  find(reset_, "Reset");

  Settings settings;
  std::string paths[7];
  for (int i = 0; i < 7; ++i) {
    paths[i] = model_folder + "/" + file_names[i];
    // The library itself would crash.
    if (access(paths[i].c_str(), R_OK) != 0) throw std::runtime_error(paths[i]);
    settings.model_files[i] = paths[i].c_str();
  }
  recognizer_ = create_recognizer(&settings);
  if (!recognizer_) throw std::runtime_error(model_folder);
  stream_ = create_stream(recognizer_);
}

std::string SherpaEngine::hear(const Samples& utterance) {
  std::vector<float> sound(utterance.size() + sample_rate / 2);  // the last word needs silence
  std::ranges::transform(utterance, sound.begin(), [](int16_t sample) { return sample / 32768.f; });
  accept_sound_(stream_, sample_rate, sound.data(), int32_t(sound.size()));
  while (is_ready_(recognizer_, stream_)) decode_(recognizer_, stream_);
  const char** const result = get_result_(recognizer_, stream_);
  const std::string text = result && *result ? *result : "";  // its first field
  if (result) destroy_result_(result);
  reset_(recognizer_, stream_);
  return text;
}
