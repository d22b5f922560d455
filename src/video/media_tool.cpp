#include "video/media_tool.h"

#include <fcntl.h>

namespace {

constexpr int look_every = 50;  // milliseconds, at whether the film is still wanted

constexpr char log_level[] = "level+error";  // ffmpeg marks what it says with its level
constexpr QLatin1StringView error_mark("[error] ");

Result<> outcome_of(QProcess& process, const StopFlag& is_stopped) {
  if (process.error() == QProcess::FailedToStart)
    return Error{ui_text("%1 could not be started: %2", "无法启动 %1：%2")
                     .arg(process.program(), process.errorString())};
  const bool has_failed = process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0;
  QString words = QString::fromUtf8(process.readAllStandardError()).trimmed();
  // When the disk is full, ffmpeg may say so and still report success. What else is said may be a
  // mere warning, such as the loader's of an unusual library.
  if (!has_failed && !words.contains(error_mark)) return {};
  if (is_stopped) return Error{};
  words = words.remove(error_mark).right(500);
  if (!words.isEmpty()) return Error{{words, words}};
  return Error{ui_text("%1 ended with an error.", "%1 异常结束。").arg(process.program())};
}

void wait_for_end(QProcess& process, const StopFlag& is_stopped) {
  while (process.state() != QProcess::NotRunning && !process.waitForFinished(look_every))
    if (is_stopped) process.kill();
}

}  // namespace

Result<QByteArray> run_tool(const QString& program, const QStringList& arguments,
                            const StopFlag& is_stopped, const QByteArray& input) {
  if (is_stopped) return Error{};
  QProcess process;
  process.start(program, arguments);
  process.write(input);
  process.closeWriteChannel();
  wait_for_end(process, is_stopped);
  if (const Result<> outcome = outcome_of(process, is_stopped); !outcome)
    return Error{outcome.error()};
  return process.readAllStandardOutput();
}

Result<> run_ffmpeg(const QStringList& arguments, const StopFlag& is_stopped) {
  const Result<QByteArray> output =
      run_tool("ffmpeg", QStringList{"-v", log_level, "-nostdin", "-y"} + arguments, is_stopped);
  return output ? Result<>() : Error{output.error()};
}

bool check_ffmpeg_available(const StopFlag& is_stopped) {
  return run_tool("ffmpeg", {"-version"}, is_stopped).has_value();
}

Result<double> probe_duration(const QString& audio_path, const StopFlag& is_stopped) {
  const Result<QByteArray> output = run_tool(
      "ffprobe", {"-v", "error", "-show_entries", "format=duration", "-of", "csv=p=0", audio_path},
      is_stopped);
  if (!output) return Error{output.error()};
  bool is_number = false;
  const double duration = output->trimmed().toDouble(&is_number);
  if (is_number) return duration;
  return Error{ui_text("%1 has no duration.", "%1 没有时长。").arg(audio_path)};
}

QStringList FrameEncoder::arguments(const QString& output_path, QSize size, int frames_per_second) {
  const QString rate = QString::number(frames_per_second);
  const QString frame_size = QString("%1x%2").arg(size.width()).arg(size.height());
  QStringList words{"-v", log_level,  "-y",         "-f", "rawvideo", "-pix_fmt", "rgb24",
                    "-s", frame_size, "-framerate", rate, "-i",       "pipe:"};
  // Players guess the colours of a film that doesn't name them, and green turns darker.
  words += {"-vf", "scale=out_color_matrix=bt709"};
  for (const QString option : {"-colorspace", "-color_primaries", "-color_trc"})
    words += {option, "bt709"};
  // Without frames that wait for later ones, an encoder takes half the memory. 8000k leave room.
  return words + QStringList{"-c:v",        "libx264", "-preset",  "veryfast", "-tune",
                             "zerolatency", "-b:v",    "8000k",    "-pix_fmt", "yuv420p",
                             "-r",          rate,      output_path};
}

FrameEncoder::FrameEncoder(const QString& output_path, QSize size, int frames_per_second,
                           const StopFlag& is_stopped)
    : is_stopped_(is_stopped) {
#ifdef Q_OS_LINUX
  // A frame has many megabytes; with the usual pipe, both sides would wait for each other all the
  // time.
  process_.setChildProcessModifier([] { ::fcntl(0, F_SETPIPE_SZ, 1 << 20); });
#endif
  process_.start("ffmpeg", arguments(output_path, size, frames_per_second));
}

FrameEncoder::~FrameEncoder() {
  process_.kill();
  process_.waitForFinished(-1);
}

Result<> FrameEncoder::write(const QByteArray& frame) {
  process_.write(frame);
  while (process_.state() != QProcess::NotRunning && process_.bytesToWrite() > 0) {
    if (is_stopped_) return Error{};
    process_.waitForBytesWritten(look_every);
  }
  return process_.state() == QProcess::NotRunning ? outcome_of(process_, is_stopped_) : Result<>();
}

Result<> FrameEncoder::finish() {
  process_.closeWriteChannel();
  wait_for_end(process_, is_stopped_);
  return outcome_of(process_, is_stopped_);
}
