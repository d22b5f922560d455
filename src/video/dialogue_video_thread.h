#pragma once

#include <QThread>

#include "base/result.h"
#include "video/speech_service.h"

// What is told of a run, in its order, from whichever of its threads.
struct RenderProgress {
  std::function<void(const QString& text)> emit_text;
  std::function<void(int done, int count)> emit_scenes;
};

// Makes the film: speaks the dialogue, renders a file for each clause, joins them. Whatever
// happens, an earlier film stays until the new one is whole, and no other file is left.
Result<> generate_dialogue_video(const RenderJobParams& params, const RenderProgress& progress,
                                 const StopFlag& is_stopped,
                                 const SpeechService& speech = speak_locally);

// One run, beside the window.
class DialogueVideoThread : public QThread {
  Q_OBJECT
 public:
  explicit DialogueVideoThread(const RenderJobParams& params);
  // Gives the film up and waits until nothing of the run is left.
  ~DialogueVideoThread() override;

  void stop() { is_stopped_ = true; }
  // Once finished() has told that the run is over.
  const Result<>& outcome() const { return outcome_; }

 signals:
  void progress_updated(const QString& text);
  void scenes_rendered(int done, int count);

 protected:
  void run() override;

 private:
  const RenderJobParams params_;
  StopFlag is_stopped_ = false;
  Result<> outcome_;
};
