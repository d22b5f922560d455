#include "video/segment_renderer.h"

#include <QFileInfo>
#include <cmath>
#include <cstring>
#include <future>

#include "video/camera.h"

namespace {

// An encoder uses several cores, and up to 0.9 GB for the largest pictures.
int scenes_at_a_time(QSize size) {
  constexpr qint64 most_pixels = 25'000'000;
  return int(std::clamp<qint64>(most_pixels / (qint64(size.width()) * size.height()), 1, 3));
}

}  // namespace

SegmentRenderer::SegmentRenderer(const Film& film, const RenderProgress& progress,
                                 StopFlag& is_stopped)
    : film_(film),
      progress_(progress),
      is_stopped_(is_stopped),
      sizes_{film.picture.size(), film.size},
      font_(film.params.font_path, film.params.font_size) {
  double time = 0;
  for (int i = 0; i < film.scenes.size(); ++i) {
    start_times_ += time;
    time += film.scenes[i].duration;
    if (has_transition(i)) time += double(film.params.transition_frames) / film.params.video_fps;
  }
}

Result<QStringList> SegmentRenderer::render() {
  std::vector<std::future<Result<>>> workers;
  for (int i = 0; i < scenes_at_a_time(film_.size); ++i)
    workers.push_back(std::async(std::launch::async, [this] { return render_scenes(); }));
  Result<> outcome;
  for (std::future<Result<>>& worker : workers) {
    const Result<> result = worker.get();
    // Those who were only stopped have nothing to say.
    if (!result && (outcome || outcome.error().english.isEmpty())) outcome = result;
  }
  if (!outcome) return Error{outcome.error()};
  QStringList paths;
  for (int i = 0; i < film_.scenes.size(); ++i) {
    paths += scene_path(i);
    if (has_transition(i)) paths += transition_path(i);
  }
  return paths;
}

// One of several threads that share the scenes.
Result<> SegmentRenderer::render_scenes() {
  auto stop_others = qScopeGuard([this] { is_stopped_ = true; });
  while (const std::optional<int> index = take_scene()) {
    if (const Result<> result = render_scene(*index); !result) return result;
    if (has_transition(*index))
      if (const Result<> result = render_transition(*index); !result) return result;
    count_scene();
  }
  if (is_stopped_) return Error{};
  stop_others.dismiss();
  return {};
}

// Each is told when its turn comes.
std::optional<int> SegmentRenderer::take_scene() {
  const std::lock_guard lock(mutex_);
  if (is_stopped_ || taken_ == film_.scenes.size()) return {};
  progress_.emit_text(
      QString("  -> 处理第 %1/%2 对话场景...").arg(taken_ + 1).arg(film_.scenes.size()));
  return taken_++;
}

void SegmentRenderer::count_scene() {
  const std::lock_guard lock(mutex_);
  progress_.emit_scenes(++done_, film_.scenes.size());
}

Result<> SegmentRenderer::render_scene(int index) {
  const DialogueScene& scene = film_.scenes[index];
  const RenderJobParams& params = film_.params;
  const QString sound = film_.audio_folder + QString("/segment_audio_%1.mp3").arg(index);
  if (Result<> written = write_sound(scene, sound); !written) return written;

  const double spoken = scene.duration - (scene.is_last_clause ? params.pause_duration : 0);
  const SubtitleOverlay subtitle({scene.speaker, scene.text}, spoken, params, font_, film_.size);
  const auto seconds = [&params](int frame) { return double(frame) / params.video_fps; };
  const auto corner = [&](int frame) {
    return shaken_corner(scene, start_times_[index] + seconds(frame), params, sizes_);
  };
  const auto draw = [&](QImage& image, int frame) {
    if (seconds(frame) < spoken) subtitle.render_subtitle_frame(image, seconds(frame));
  };
  const int count = std::max(1, int(std::ceil(scene.duration * params.video_fps)));
  return write_segment(scene_path(index), {.path = sound}, count, corner, draw);
}

Result<> SegmentRenderer::render_transition(int index) {
  const QPoint start = film_.scenes[index].start_pos;
  const QPoint end = film_.scenes[index + 1].start_pos;
  const int count = film_.params.transition_frames;
  const auto corner = [&](int frame) { return panned_corner(start, end, frame, count, sizes_); };
  return write_segment(transition_path(index), {.duration = double(count) / film_.params.video_fps},
                       count, corner);
}

bool SegmentRenderer::has_transition(int index) const {
  return film_.params.transition_duration > 0 && film_.params.transition_frames > 0 &&
         index + 1 < film_.scenes.size() &&
         film_.scenes[index].speaker != film_.scenes[index + 1].speaker;
}

// The scene's part of its line, and the pause behind that.
Result<> SegmentRenderer::write_sound(const DialogueScene& scene, const QString& path) const {
  const auto number = [](double seconds) { return QString::number(seconds, 'f', 6); };
  const double pause = scene.is_last_clause ? film_.params.pause_duration : 0;
  const double frame = 1.0 / film_.params.video_fps;
  QStringList arguments;
  if (scene.clause_duration < frame)  // ffmpeg would take none for no limit
    arguments = {"-f", "lavfi", "-t", number(std::max(scene.duration, frame)), "-i", silence};
  else
    arguments = {"-ss", number(scene.clause_start_time),
                 "-t",  number(scene.clause_duration),
                 "-i",  scene.line_audio_path};
  if (pause > 0 && scene.clause_duration >= frame)
    arguments += {"-f",
                  "lavfi",
                  "-t",
                  number(pause),
                  "-i",
                  silence,
                  "-filter_complex",
                  "[0:a][1:a]concat=n=2:v=0:a=1"};
  return run_ffmpeg(arguments + QStringList{"-ar", "44100", "-ac", "2", path}, is_stopped_);
}

// `draw` puts something on a frame that shows the picture from `corner`.
Result<> SegmentRenderer::write_segment(const QString& path, const FrameEncoder::Sound& sound,
                                        int frame_count, const Corner& corner,
                                        const Draw& draw) const {
  const int row_size = 3 * film_.size.width();
  QByteArray bytes(qsizetype(row_size) * film_.size.height(), Qt::Uninitialized);
  QImage image(reinterpret_cast<uchar*>(bytes.data()), film_.size.width(), film_.size.height(),
               row_size, QImage::Format_RGB888);
  FrameEncoder encoder(path, film_.size, film_.params.video_fps, sound, is_stopped_);
  for (int frame = 0; frame < frame_count && !encoder.is_full(); ++frame) {
    const QPoint place = corner(frame);
    for (int row = 0; row < image.height(); ++row)
      std::memcpy(bytes.data() + qsizetype(row) * row_size,
                  film_.picture.constScanLine(place.y() + row) + 3 * place.x(), row_size);
    if (draw) draw(image, frame);
    const Result<> written =
        encoder.write(QByteArray::fromRawData(bytes.constData(), bytes.size()));
    if (!written) return written;
  }
  if (Result<> finished = encoder.finish(); !finished) return finished;
  if (QFileInfo(path).size() > 0) return {};
  return Error{
      ui_text("A part of the film could not be written: %1", "无法写入视频片段：%1").arg(path)};
}

QString SegmentRenderer::scene_path(int index) const {
  return film_.segments_folder + QString("/segment_%1.mp4").arg(index);
}

QString SegmentRenderer::transition_path(int index) const {
  return film_.segments_folder + QString("/transition_%1.mp4").arg(index);
}
