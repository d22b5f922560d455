/*
 * Makes one film in its own thread and passes the progress on as signals.
 */
#include "video/dialogue_video_thread.h"

#include "video/video_run.h"

DialogueVideoThread::DialogueVideoThread(const RenderJobParams& params) : params_(params) {}

DialogueVideoThread::~DialogueVideoThread() {
  // The flag comes first, or wait() would last until the film is done.
  cancel();
  wait();
}

void DialogueVideoThread::run() {
  const RenderProgress progress{
      .emit_text = [this](const QString& text) { emit progress_updated(text); },
      .emit_scenes = [this](int done, int count) { emit scenes_rendered(done, count); }};
  outcome_ = generate_dialogue_video(params_, progress, is_stopped_);
}
