#include "video/dialogue_video_thread.h"

Result<> generate_dialogue_video(const RenderJobParams&, const RenderProgress&, const StopFlag&,
                                 const SpeechService&) {
  return {};
}
DialogueVideoThread::DialogueVideoThread(const RenderJobParams& params) : params_(params) {}
DialogueVideoThread::~DialogueVideoThread() {
  stop();
  wait();
}
void DialogueVideoThread::run() {}
