#include "video/segment_renderer.h"

#include <QFileInfo>
#include <cmath>
#include <cstring>
#include <future>

#include "base/files.h"
#include "video/camera.h"

namespace {

// An encoder uses several cores, and up to 0.9 GB for the largest pictures.
int scenes_at_a_time(QSize size) {
  constexpr qint64 most_pixels = 25'000'000;
  return int(std::clamp<qint64>(most_pixels / (qint64(size.width()) * size.height()), 1, 3));
}

QString list_entry(const QString& path) {
  return "file '" + QString(path).replace("'", "'\\''") + "'\n";
}

// The duration that is written in a film itself is rounded.
QString list_entry(const QString& path, double duration) {
  return list_entry(path) + "duration " + QString::number(duration, 'f', 6) + "\n";
}

}  // namespace

SegmentRenderer::SegmentRenderer(const Film& film, const RenderProgress& progress,
                                 StopFlag& is_stopped)
    : film_(film),
      progress_(progress),
      is_stopped_(is_stopped),
      sizes_{film.picture.size(), film.size},
      font_(film.params.font_path, film.params.font_size) {
  double time = 0;  // in frames
  int frame = 0;
  for (int i = 0; i < film.scenes.size(); ++i) {
    time += film.scenes[i].duration * film.params.video_fps;
    // What is rounded here counts for the next scene, so that the sound is never left behind.
    const int end = std::max(frame + 1, int(std::lround(time)));
    scene_frames_.append({frame, end - frame});
    const int transition = has_transition(i) ? film.params.transition_frames : 0;
    frame = end + transition;
    time += transition;
  }
}

Result<QString> SegmentRenderer::render() {
  std::vector<std::future<Result<>>> workers;
  workers.push_back(std::async(std::launch::async, [this] { return write_sound(); }));
  for (int i = 0; i < scenes_at_a_time(film_.size); ++i)
    workers.push_back(std::async(std::launch::async, [this] { return render_scenes(); }));
  Result<> outcome;
  for (std::future<Result<>>& worker : workers) {
    const Result<> result = worker.get();
    // Those who were only stopped have nothing to say.
    if (!result && (outcome || outcome.error().english.isEmpty())) outcome = result;
  }
  if (!outcome) return Error{outcome.error()};
  const auto duration = [this](int frames) { return double(frames) / film_.params.video_fps; };
  QString list;
  for (int i = 0; i < film_.scenes.size(); ++i) {
    list += list_entry(scene_path(i), duration(scene_frames_[i].count));
    if (has_transition(i))
      list += list_entry(transition_path(i), duration(film_.params.transition_frames));
  }
  return list;
}

Result<> SegmentRenderer::write_sound() const {
  auto stop_others = qScopeGuard([this] { is_stopped_ = true; });
  const RenderJobParams& params = film_.params;
  const QString pause = film_.audio_folder + "/pause.wav";
  const QString transition = film_.audio_folder + "/transition.wav";
  // For ffmpeg, no time is no limit.
  const auto time = [](double seconds) { return QString::number(std::max(seconds, 1e-4), 'f', 6); };
  const Result<> silent =
      run_ffmpeg({"-f", "lavfi", "-i", silence, "-t", time(params.pause_duration), pause, "-t",
                  time(double(params.transition_frames) / params.video_fps), transition},
                 is_stopped_);
  if (!silent) return silent;

  QString list;
  for (int i = 0; i < film_.scenes.size(); ++i) {
    const DialogueScene& scene = film_.scenes[i];
    if (!scene.is_last_clause) continue;
    // A line without words has no time in the film, but its file may hold some silence.
    const double duration = scene.clause_start_time + scene.clause_duration;
    if (duration > 0) list += list_entry(scene.line_audio_path, duration);
    list += list_entry(pause);
    if (has_transition(i)) list += list_entry(transition);
  }
  const QString list_path = film_.audio_folder + "/sound_list.txt";
  if (Result<> written = write_file(list_path, list.toUtf8()); !written) return written;
  // Where the duration of a line was only guessed, its sound is filled up with silence or cut, and
  // the next one begins with its pictures.
  const Result<> written = run_ffmpeg({"-f", "concat", "-safe", "0", "-i", list_path, "-af",
                                       "aresample=async=1", "-c:a", "aac", film_.sound_path},
                                      is_stopped_);
  if (written) stop_others.dismiss();
  return written;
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
  const SceneFrames& frames = scene_frames_[index];
  const double spoken = scene.clause_duration;
  const SubtitleOverlay subtitle({scene.speaker, scene.text}, spoken, params, font_, film_.size);
  const auto seconds = [&params](int frame) { return double(frame) / params.video_fps; };
  const auto corner = [&](int frame) {
    return shaken_corner(scene, seconds(frames.first + frame), params, sizes_);
  };
  const auto draw = [&](QImage& image, int frame) {
    if (seconds(frame) < spoken) subtitle.render_subtitle_frame(image, seconds(frame));
  };
  return write_segment(scene_path(index), frames.count, corner, draw);
}

Result<> SegmentRenderer::render_transition(int index) {
  const QPoint start = film_.scenes[index].start_pos;
  const QPoint end = film_.scenes[index + 1].start_pos;
  const int count = film_.params.transition_frames;
  const auto corner = [&](int frame) { return panned_corner(start, end, frame, count, sizes_); };
  return write_segment(transition_path(index), count, corner);
}

bool SegmentRenderer::has_transition(int index) const {
  return film_.params.transition_duration > 0 && film_.params.transition_frames > 0 &&
         index + 1 < film_.scenes.size() &&
         film_.scenes[index].speaker != film_.scenes[index + 1].speaker;
}

// `draw` puts something on a frame that shows the picture from `corner`.
Result<> SegmentRenderer::write_segment(const QString& path, int frame_count, const Corner& corner,
                                        const Draw& draw) const {
  const int row_size = 3 * film_.size.width();
  QByteArray bytes(qsizetype(row_size) * film_.size.height(), Qt::Uninitialized);
  QImage image(reinterpret_cast<uchar*>(bytes.data()), film_.size.width(), film_.size.height(),
               row_size, QImage::Format_RGB888);
  FrameEncoder encoder(path, film_.size, film_.params.video_fps, is_stopped_);
  for (int frame = 0; frame < frame_count; ++frame) {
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
