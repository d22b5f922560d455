#pragma once

#include "video/speech_service.h"

// What is told of a run, one after the other, from any of its threads.
struct RenderProgress {
  std::function<void(const QString& text)> emit_text;
  std::function<void(int done, int count)> emit_scenes;
};

// Makes the film: speaks the dialogue, renders a file for each clause, joins them. Whatever
// happens, an earlier film stays until the new one is whole, and no other file is left.
// `is_stopped` gives the film up; the run sets it itself when something has gone wrong.
Result<> generate_dialogue_video(const RenderJobParams& params, const RenderProgress& progress,
                                 StopFlag& is_stopped, const SpeechService& speech = speak_locally);
