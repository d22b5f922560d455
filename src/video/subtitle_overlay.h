#pragma once

#include <QFont>
#include <QImage>
#include <functional>

#include "video/render_job.h"

// The font of the subtitles, from a file where it can be read, else the program's own. May be used
// on any thread.
class SubtitleFont {
 public:
  SubtitleFont(const QString& font_path, int font_size);

  // Each caller has one of his own: copies of a font share data that only one thread may use.
  QFont font() const;

 private:
  QStringList families_;
  QString style_;
  int font_size_;
};

// Breaks at white space, after a hyphen, and anywhere in a word that is too long for a line. A line
// has at most `max_letters` letters, and `fits` where a single one does.
QStringList wrap_words(const QString& text, int max_letters,
                       const std::function<bool(const QString& line)>& fits);

// Where the box of a subtitle is at a moment, and how much of it is seen, up to 255.
struct SubtitleMoment {
  QRect box;
  int alpha = 255;
};

SubtitleMoment subtitle_moment(SubtitleAnimation animation, double current_time,
                               double total_duration, const SubtitlePosition& position,
                               QSize frame_size, int box_height);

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
  SubtitlePosition position_;
  double total_duration_;
  SubtitleAnimation animation_;
};
