#pragma once

#include <QColor>
#include <QList>
#include <QPointF>
#include <QString>

// In the order in which the user chooses from them.
enum class SubtitleAnimation { None, Zoom, SlideIn, FadeInOut };

struct DialogueEntry {
  QString speaker;
  QString text;

  bool operator==(const DialogueEntry&) const = default;
};

// Where a speaker's subtitles stand, in fractions of the frame.
struct SubtitlePosition {
  double h_pos = 0.5;
  double v_pos = 0.85;
};

// Everything that a film is made from. Whoever speaks first is the first speaker, all others are
// the second one.
struct RenderJobParams {
  QString image_file = {};
  QString output_video_file = {};
  int video_fps = 24;
  double scale_factor = 1.2;  // of the picture, so that the camera has room to move
  int shake_amplitude = 15;   // in pixels
  int shake_frequency = 8;
  double pause_duration = 0.3;       // in seconds, after each line of the dialogue
  double transition_duration = 0.5;  // none when it is 0; how long one takes, its frames say
  int transition_frames = 12;
  SubtitleAnimation subtitle_animation = SubtitleAnimation::Zoom;
  QString font_path = {};  // empty for the toolkit's own font
  int font_size = 40;
  QColor text_color = Qt::white;
  QColor bg_color = QColor(0, 0, 0, 153);
  struct {
    SubtitlePosition first_speaker;
    SubtitlePosition second_speaker;
  } subtitle_positions = {};
  int max_line_chars = 0;  // 0: as many as fit
  QString first_speaker_voice = "zh-CN-XiaoxiaoNeural";
  QString second_speaker_voice = "zh-CN-YunyangNeural";
  // Where the camera looks while they speak, in fractions of the picture.
  double first_speaker_focus_x = 0.25;
  double first_speaker_focus_y = 0.5;
  double second_speaker_focus_x = 0.75;
  double second_speaker_focus_y = 0.5;
  QList<DialogueEntry> dialogue_data = {};

  bool is_first_speaker(const QString& speaker) const {
    return speaker == dialogue_data.value(0).speaker;
  }
  const QString& voice_of(const QString& speaker) const {
    return is_first_speaker(speaker) ? first_speaker_voice : second_speaker_voice;
  }
  QPointF focus_of(const QString& speaker) const {
    return is_first_speaker(speaker) ? QPointF(first_speaker_focus_x, first_speaker_focus_y)
                                     : QPointF(second_speaker_focus_x, second_speaker_focus_y);
  }
  const SubtitlePosition& subtitle_position_of(const QString& speaker) const {
    return is_first_speaker(speaker) ? subtitle_positions.first_speaker
                                     : subtitle_positions.second_speaker;
  }
};
