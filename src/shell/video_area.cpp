#include "shell/video_area.h"

#include "canvas/canvas_host.h"
#include "video/dialogue_video_generator.h"

void VideoArea::open_video_gen() {
  if (!video_gen_) {
    const CanvasHostState& state = host_.state;
    video_gen_ = new DialogueVideoGenerator(
        state.language, state.up_res_path + "/simple_video_config", host_.window());
    connect(video_gen_, &DialogueVideoGenerator::generation_wanted, this,
            &VideoArea::generation_wanted);
  }
  video_gen_->show();
  video_gen_->raise();
  video_gen_->activateWindow();
}

void VideoArea::close() {
  if (!video_gen_) return;
  video_gen_->end_run();
  video_gen_->keep_dialogue();
}
