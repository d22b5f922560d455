// Stands in for the user's sherpa-ncnn library. Whatever it hears, it answers the text that its
// model's file of tokens holds.
#include <cstdint>
#include <fstream>
#include <sstream>
#include <string>

namespace {

struct Settings {
  float sample_rate;
  int32_t feature_count;
  const char* model_files[7];
};

struct Recognizer {
  std::string text;
  int heard = 0;
};

}  // namespace

extern "C" {

void* CreateRecognizer(const Settings* settings) {
  std::ostringstream text;
  text << std::ifstream(settings->model_files[6]).rdbuf();
  static Recognizer recognizer;
  return &(recognizer = {text.str()});
}

void* CreateStream(Recognizer* recognizer) { return recognizer; }

void AcceptWaveform(Recognizer* stream, float rate, const float* sound, int32_t count) {
  for (int32_t i = 0; i < count; ++i)
    if (sound[i] > 0.1f && sound[i] < 1 && rate == 16000) stream->heard = 3;
}

int32_t IsReady(Recognizer*, Recognizer* stream) { return stream->heard > 1; }

void Decode(Recognizer*, Recognizer* stream) { --stream->heard; }

const char** GetResult(Recognizer* recognizer, Recognizer* stream) {
  return new const char* {stream->heard ? recognizer->text.c_str() : ""};
}

void DestroyResult(const char** result) { delete result; }

void Reset(Recognizer*, Recognizer* stream) { stream->heard = 0; }
}
