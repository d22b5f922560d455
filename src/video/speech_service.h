#pragma once

#include <chrono>
#include <functional>

#include "base/result.h"
#include "base/stop_flag.h"
#include "video/render_job.h"

// Speaks a text into a file of the kind that its name tells, in stereo with 44100 Hz.
using SpeechService =
    std::function<Result<>(const QString& text, const QString& voice, const QString& output_path,
                           const StopFlag& is_stopped)>;

// With the voices of this machine; nothing is sent anywhere. Each part of the text is spoken in its
// own language, whatever the voice: the user may mix them.
Result<> speak_locally(const QString& text, const QString& voice, const QString& output_path,
                       const StopFlag& is_stopped);
// The program that speak_locally() needs.
QString local_speech_program();

// Tries again when it fails, after a while.
Result<> synthesize_speech(const SpeechService& service, const DialogueEntry& entry,
                           const QString& voice, const QString& output_path,
                           const StopFlag& is_stopped,
                           std::chrono::milliseconds wait = std::chrono::seconds(1));

// In seconds; a guess from the length of the text when the file doesn't tell.
double spoken_duration(const QString& audio_path, const QString& text, const StopFlag& is_stopped);
