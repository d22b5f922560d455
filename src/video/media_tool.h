#pragma once

#include <QProcess>
#include <QSize>

#include "base/result.h"
#include "base/stop_flag.h"

// Programs that work on sound and pictures. These wait for them, so they are for other threads than
// the window's. Once `is_stopped` is set they end at once, with an error that nobody needs to see.

// Gives what the program has printed. An error holds its own words.
Result<QByteArray> run_tool(const QString& program, const QStringList& arguments,
                            const StopFlag& is_stopped, const QByteArray& input = {});
// ffmpeg, which overwrites its output and prints errors only.
Result<> run_ffmpeg(const QStringList& arguments, const StopFlag& is_stopped);

// An input of ffmpeg that is silent for as long as the option -t says.
constexpr char silence[] = "anullsrc=r=44100:cl=stereo";

bool check_ffmpeg_available(const StopFlag& is_stopped);
// In seconds.
Result<double> probe_duration(const QString& audio_path, const StopFlag& is_stopped);

// One silent file of the film, whose frames come one after the other.
class FrameEncoder {
 public:
  // What ffmpeg is told, which reads the frames from its standard input.
  static QStringList arguments(const QString& output_path, QSize size, int frames_per_second);

  FrameEncoder(const QString& output_path, QSize size, int frames_per_second,
               const StopFlag& is_stopped);
  ~FrameEncoder();

  // A frame is three bytes for each pixel: red, green and blue.
  Result<> write(const QByteArray& frame);
  Result<> finish();

 private:
  const StopFlag& is_stopped_;
  QProcess process_;
};
