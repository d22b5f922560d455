#pragma once

#include <chrono>
#include <functional>

#include "base/result.h"
#include "video/render_job.h"

// Speaks a text into an MP3 file.
using SpeechService =
    std::function<Result<>(const QString& text, const QString& voice, const QString& output_path,
                           const StopFlag& is_stopped)>;

// With the voices of this machine; nothing is sent anywhere.
Result<> speak_locally(const QString& text, const QString& voice, const QString& output_path,
                       const StopFlag& is_stopped);
// The program that speaks_locally() needs.
QString local_speech_program();

// Tries again when it fails, after a while.
Result<> synthesize_speech(const SpeechService& service, const DialogueEntry& entry,
                           const QString& voice, const QString& output_path,
                           const StopFlag& is_stopped,
                           std::chrono::milliseconds wait = std::chrono::seconds(1));
// How long it takes; an estimate where that can't be measured.
double spoken_duration(const QString& audio_path, const QString& text, const StopFlag& is_stopped);
