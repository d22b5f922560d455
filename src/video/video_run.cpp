#include "video/video_run.h"

#include <QDir>
#include <QLockFile>
#include <QSaveFile>
#include <QStandardPaths>

#include "base/files.h"
#include "video/media_tool.h"
#include "video/picture_tools.h"
#include "video/segment_renderer.h"

namespace {

// The program may have been started where nobody can write. What another user's run has left in the
// folder for temporary files would be in the way for ever.
QString working_folder() {
  const QString folder = QDir::currentPath();
  return QFileInfo(folder).isWritable() ? folder : QDir::homePath();
}

// A link goes, and what it leads to stays.
bool remove_folder(const QString& path) {
  const QFileInfo folder(path);
  if (folder.isSymLink() || folder.isFile()) return QFile::remove(path);
  return QDir(path).removeRecursively();
}

Result<> check_output(const RenderJobParams& params) {
  const QFileInfo output(params.output_video_file);
  const QString name = output.absoluteFilePath(), folder = output.absolutePath();
  if (params.output_video_file.isEmpty() || output.isDir())
    return Error{ui_text("The film needs a file name.", "请指定视频文件名。")};
  if (!QFileInfo(folder).isDir())
    return Error{ui_text("The folder %1 does not exist.", "文件夹 %1 不存在。").arg(folder)};
  if (output.exists() && output == QFileInfo(params.image_file))
    return Error{ui_text("The film would replace its picture.", "视频会覆盖输入图片。")};
  QSaveFile attempt(name);  // what replace_file() can't do is better known before the work
  return attempt.open(QIODevice::WriteOnly) ? Result<>()
                                            : could_not_save(name, attempt.errorString());
}

// The film may be on another disk than its parts, and whoever watches the old one goes on.
Result<> replace_file(const QString& path, const QString& new_path, const StopFlag& is_stopped) {
  QFile film(new_path);
  QSaveFile output(path);
  if (!film.open(QIODevice::ReadOnly)) return could_not_save(path, film.errorString());
  if (!output.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
    return could_not_save(path, output.errorString());
  while (output.pos() < film.size()) {
    if (is_stopped) return Error{};
    film.seek(output.pos());  // a disk that fills up takes a part, and tells why at the next one
    const QByteArray piece = film.read(1 << 22);
    if (piece.isEmpty()) return could_not_save(path, film.errorString());
    if (output.write(piece) <= 0) return could_not_save(path, output.errorString());
  }
  return output.commit() ? Result<>() : could_not_save(path, output.errorString());
}

class VideoRun {
 public:
  VideoRun(const RenderJobParams& params, const RenderProgress& progress, StopFlag& is_stopped,
           const SpeechService& speech)
      : params_(params), progress_(progress), is_stopped_(is_stopped), speech_(speech) {}

  Result<> make_film();

 private:
  Result<> run_steps();
  Result<> check_job();
  Result<> prepare_folders() const;
  Result<> prepare_picture();
  Result<> speak_dialogue();
  Result<> join_segments(const QString& list) const;
  void clean_up();

  void tell(const QString& text) const { progress_.emit_text(text); }
  // An error that the log tells in words of its own.
  Error fatal(const UiText& error) {
    is_told_ = true;
    tell("致命错误：" + error.chinese);
    return Error{error};
  }

  const RenderJobParams& params_;
  const RenderProgress& progress_;
  StopFlag& is_stopped_;
  const SpeechService& speech_;
  bool is_told_ = false;

  const QString temp_root_folder_ = working_folder() + "/temp_assets_v2";
  SegmentRenderer::Film film_{.params = params_,
                              .audio_folder = temp_root_folder_ + "/audio",
                              .sound_path = temp_root_folder_ + "/sound.m4a",
                              .segments_folder = temp_root_folder_ + "/segments"};
};

Result<> VideoRun::make_film() {
  QLockFile lock(temp_root_folder_ + ".lock");
  lock.setStaleLockTime(0);  // however long a run takes; one that was killed holds nothing
  if (!lock.tryLock(0) && lock.error() == QLockFile::LockFailedError)
    return fatal(ui_text("Another program makes a film in the folder %1. Wait until it has ended.",
                         "另一个程序正在文件夹 %1 中生成视频，请等待其结束。")
                     .arg(QFileInfo(temp_root_folder_).path()));
  Result<> result = Error{};
  try {
    result = run_steps();
  } catch (const std::exception& exception) {
    const QString reason = exception.what();
    result = Error{{reason, reason}};
  }
  if (!result && !is_told_ && !result.error().chinese.isEmpty())
    tell("发生未知错误: " + result.error().chinese);
  clean_up();
  return result;
}

Result<> VideoRun::run_steps() {
  if (Result<> checked = check_job(); !checked) return checked;
  if (Result<> prepared = prepare_folders(); !prepared) return prepared;
  tell("1. 预处理图片...");
  if (Result<> prepared = prepare_picture(); !prepared) return prepared;
  tell("2. 正在生成音频并拆分场景...");
  if (Result<> spoken = speak_dialogue(); !spoken) return spoken;
  tell("3. 为每个场景和转场生成独立片段...");
  const Result<QString> segments = SegmentRenderer(film_, progress_, is_stopped_).render();
  if (!segments) return Error{segments.error()};
  tell("4. 合并所有片段成最终视频...");
  if (Result<> joined = join_segments(*segments); !joined) return joined;
  tell(QString("\n5. 视频合成完成。最终文件已保存为 '%1'。").arg(params_.output_video_file));
  return {};
}

Result<> VideoRun::check_job() {
  const bool has_ffmpeg = check_ffmpeg_available(is_stopped_);
  if (is_stopped_) return Error{};
  if (!has_ffmpeg)
    return fatal(ui_text("FFmpeg was not found. Install it, and add it to the search path.",
                         "未找到 FFmpeg。请确保已安装并添加到系统路径。"));
  // Speech of unknown length would be cut off.
  if (QStandardPaths::findExecutable("ffprobe").isEmpty())
    return fatal(ui_text("ffprobe was not found. Install all of FFmpeg, which it is a part of.",
                         "未找到 ffprobe。它是 FFmpeg 的一部分，请安装完整的 FFmpeg。"));
  if (!QFileInfo::exists(params_.image_file))
    return fatal(ui_text("The picture does not exist: %1", "输入图片文件不存在: %1")
                     .arg(params_.image_file));
  return check_output(params_);
}

Result<> VideoRun::prepare_folders() const {
  // What a run has left that was killed.
  if (remove_folder(temp_root_folder_) && QDir().mkpath(film_.audio_folder) &&
      QDir().mkpath(film_.segments_folder))
    return {};
  return Error{
      ui_text("The folder %1 can't be written.", "无法写入文件夹 %1。").arg(temp_root_folder_)};
}

Result<> VideoRun::prepare_picture() {
  const Result<QImage> picture = read_picture(params_.image_file);
  if (!picture) return Error{picture.error()};
  const QImage background = with_even_size(*picture);
  film_.size = background.size();
  constexpr int longest_side = 16384;  // of what an encoder takes
  if (std::max(film_.size.width(), film_.size.height()) > longest_side)
    return Error{ui_text("The picture is too large for a film: at most %1 pixels on each side.",
                         "图片太大，无法生成视频：每边最多 %1 像素。")
                     .arg(QString::number(longest_side))};
  const auto scaled = [this](int length) {
    const int size = int(length * params_.scale_factor);
    return size + size % 2;
  };
  film_.picture = resize_lanczos(
      background, {scaled(film_.size.width()), scaled(film_.size.height())}, is_stopped_);
  if (is_stopped_) return Error{};
  if (!film_.picture.isNull()) return {};
  return Error{ui_text("There is not enough memory for a picture of this size.",
                       "内存不足，无法处理此尺寸的图片。")};
}

Result<> VideoRun::speak_dialogue() {
  const PictureSizes sizes{film_.picture.size(), film_.size};
  const int count = params_.dialogue_data.size();
  for (int i = 0; i < count; ++i) {
    const DialogueEntry& entry = params_.dialogue_data[i];
    tell(QString("  -> 生成第 %1/%2 句音频...").arg(i + 1).arg(count));
    const QString path = film_.audio_folder + QString("/line_%1.wav").arg(i);
    const Result<> spoken =
        synthesize_speech(speech_, entry, params_.voice_of(entry.speaker), path, is_stopped_);
    if (is_stopped_) return Error{};
    if (!spoken)
      return fatal(
          {local_speech_program() + " could not speak the dialogue: " + spoken.error().english,
           local_speech_program() + " 生成音频失败: " + spoken.error().chinese});
    const double duration = spoken_duration(path, entry.text, is_stopped_);
    film_.scenes += plan_line_scenes({entry, path, duration}, params_, sizes);
  }
  return {};
}

Result<> VideoRun::join_segments(const QString& list) const {
  const QString list_path = temp_root_folder_ + "/concat_list.txt";
  if (Result<> written = write_file(list_path, list.toUtf8()); !written) return written;
  const QString film = temp_root_folder_ + "/film.mp4";
  const Result<> joined =
      run_ffmpeg({"-f", "concat", "-safe", "0", "-i", list_path, "-i", film_.sound_path, "-map",
                  "0:v", "-map", "1:a", "-c", "copy", "-f", "mp4", film},
                 is_stopped_);
  if (!joined) return joined;
  return replace_file(QFileInfo(params_.output_video_file).absoluteFilePath(), film, is_stopped_);
}

void VideoRun::clean_up() {
  tell("6. 清理临时文件...");
  if (!remove_folder(temp_root_folder_)) tell("清理临时文件夹失败: " + temp_root_folder_);
}

}  // namespace

Result<> generate_dialogue_video(const RenderJobParams& params, const RenderProgress& progress,
                                 StopFlag& is_stopped, const SpeechService& speech) {
  return VideoRun(params, progress, is_stopped, speech).make_film();
}
