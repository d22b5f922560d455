#pragma once

#include <QImage>
#include <mutex>
#include <optional>

#include "video/media_tool.h"
#include "video/scene_plan.h"
#include "video/subtitle_overlay.h"
#include "video/video_run.h"

// Turns scenes into silent files of one format, which can be joined as they are: one for each
// scene, and one for each pan of the camera from speaker to speaker. The sound becomes a single
// file, since each joint would be heard.
class SegmentRenderer {
 public:
  struct Film {
    const RenderJobParams& params;
    QList<DialogueScene> scenes = {};
    QImage picture = {};  // enlarged
    QSize size = {};
    QString audio_folder;
    QString sound_path;
    QString segments_folder;
  };

  // What goes wrong sets `is_stopped`, too: then nobody needs the other scenes.
  SegmentRenderer(const Film& film, const RenderProgress& progress, StopFlag& is_stopped);

  // Gives the silent files in the order of the film, as a list that ffmpeg can join.
  Result<QString> render();

 private:
  Result<> render_scenes();
  std::optional<int> take_scene();
  void count_scene();
  Result<> render_scene(int index);
  Result<> render_transition(int index);
  bool has_transition(int index) const;
  Result<> write_sound() const;
  using Corner = std::function<QPoint(int frame)>;
  using Draw = std::function<void(QImage& image, int frame)>;
  Result<> write_segment(const QString& path, int frame_count, const Corner& corner,
                         const Draw& draw = {}) const;
  QString scene_path(int index) const;
  QString transition_path(int index) const;

  const Film& film_;
  const RenderProgress& progress_;
  StopFlag& is_stopped_;
  const PictureSizes sizes_;
  const SubtitleFont font_;
  struct SceneFrames {
    int first;
    int count;
  };
  QList<SceneFrames> scene_frames_;  // in the film

  std::mutex mutex_;  // for what follows, and for the order in which things are told
  int taken_ = 0;
  int done_ = 0;
};
