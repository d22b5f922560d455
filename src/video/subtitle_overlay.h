#pragma once

#include <QFont>
#include <QImage>

#include "video/render_job.h"

// The font of the subtitles, from a file that the program knows as long as this lives. May be used
// on any thread.
class SubtitleFont {
 public:
  SubtitleFont(const QString& font_path, int font_size);
  ~SubtitleFont();
  SubtitleFont(const SubtitleFont&) = delete;
  SubtitleFont& operator=(const SubtitleFont&) = delete;

  const QFont& font() const { return font_; }

 private:
  int file_id_ = -1;
  QFont font_;
};

// The subtitle of one clause: a box with its text, which comes and goes.
class SubtitleOverlay {
 public:
  // It is seen for `total_duration` seconds.
  SubtitleOverlay(const DialogueEntry& clause, double total_duration, const RenderJobParams& params,
                  const SubtitleFont& font, QSize frame_size);

  // As it looks after `current_time` seconds. The frame is an RGB888 picture.
  void render_subtitle_frame(QImage& frame, double current_time) const;

 private:
  QImage box_;
  QPoint place_;
  double h_pos_;
  double total_duration_;
  SubtitleAnimation animation_;
};
