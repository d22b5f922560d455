#include "video/speech_service.h"

Result<> speak_locally(const QString&, const QString&, const QString&, const StopFlag&) {
  return {};
}
QString local_speech_program() { return "espeak-ng"; }
Result<> synthesize_speech(const SpeechService&, const DialogueEntry&, const QString&,
                           const QString&, const StopFlag&, std::chrono::milliseconds) {
  return {};
}
double spoken_duration(const QString&, const QString&, const StopFlag&) { return 1; }
