#include <QDir>
#include <QElapsedTimer>
#include <QPainter>
#include <QProcess>
#include <QTemporaryDir>
#include <algorithm>
#include <array>
#include <cstdio>

#include "base/files.h"
#include "bench.h"
#include "changed_variable.h"
#include "video/media_tool.h"
#include "video/video_run.h"

namespace {

constexpr QSize film_size(1920, 1080);
const RenderProgress nobody{[](const QString&) {}, [](int, int) {}};

// Ten seconds of a film, and what its encoders got.
class MeasuredFilm {
 public:
  MeasuredFilm() {
    QImage picture(film_size, QImage::Format_RGB32);
    QPainter painter(&picture);
    painter.fillRect(picture.rect(), QGradient(QGradient::MorpheusDen));
    painter.setFont(QFont("DejaVu Sans", 30));
    for (int y = 0; y < film_size.height(); y += 40)
      painter.drawText(0, y, QString("A picture with many edges. ").repeated(5));
    painter.end();
    picture.save(job_.image_file);
    keep_segments();
  }

  void make() const {
    StopFlag is_stopped = false;
    if (const Result<> made = generate_dialogue_video(job_, nobody, is_stopped); !made)
      qFatal("no film: %s", qPrintable(made.error().english));
  }

  void encode_only() const {
    for (const QString& frames : segments_) {
      QProcess process;
      process.setStandardInputFile(frames);
      process.start("ffmpeg", FrameEncoder::arguments(folder_.filePath("encoded.mp4"), film_size,
                                                      job_.video_fps));
      process.waitForFinished(-1);
      if (process.exitCode() != 0) qFatal("ffmpeg failed");
    }
    const StopFlag is_stopped = false;
    if (!run_ffmpeg({"-i", folder_.filePath("sound.wav"), folder_.filePath("encoded.m4a")},
                    is_stopped))
      qFatal("ffmpeg failed");
  }

 private:
  // Before its parts are joined, a stand-in for ffmpeg copies them.
  void keep_segments() {
    const QString parts = folder_.filePath("parts"), program = folder_.filePath("ffmpeg");
    std::ignore =
        write_file(program, "#!/bin/sh\ncase \"$*\" in *concat_list*) cp -r temp_assets_v2 " +
                                parts.toUtf8() + ";; esac\nexec /usr/bin/ffmpeg \"$@\"\n");
    QFile::setPermissions(program, QFile::ReadOwner | QFile::ExeOwner);
    {
      const ChangedVariable path("PATH", folder_.path().toUtf8() + ":" + qgetenv("PATH"));
      make();
    }
    const StopFlag is_stopped = false;
    if (!run_ffmpeg({"-i", parts + "/sound.m4a", folder_.filePath("sound.wav")}, is_stopped))
      qFatal("ffmpeg failed");
    for (const QFileInfo& film : QDir(parts + "/segments").entryInfoList(QDir::Files)) {
      const QString frames = film.filePath() + ".raw";
      if (!run_ffmpeg({"-i", film.filePath(), "-f", "rawvideo", "-pix_fmt", "rgb24", frames},
                      is_stopped))
        qFatal("ffmpeg failed");
      segments_ += frames;
    }
  }

  const QTemporaryDir folder_;
  const RenderJobParams job_{
      .image_file = folder_.filePath("picture.png"),
      .output_video_file = folder_.filePath("film.mp4"),
      .first_speaker_voice = "en-US-GuyNeural",
      .second_speaker_voice = "en-US-AriaNeural",
      .dialogue_data = {{"Ben", "Is the harbour open tonight?"},
                        {"Ada", "Until ten. After that, the water is too low for you."},
                        {"Ben", "I only need one metre sixty, and I will be quick."}}};
  QStringList segments_;  // raw frames
};

// A few rounds tell enough of something that takes seconds.
bool make_films() {
  const MeasuredFilm film;
  const auto seconds = [](const std::function<void()>& work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return timer.nsecsElapsed() * 1e-9;
  };
  std::array<std::pair<double, double>, 5> rounds;  // ratio and time
  for (auto& [ratio, time] : rounds) {
    time = seconds([&film] { film.make(); });
    ratio = time / seconds([&film] { film.encode_only(); });
  }
  std::ranges::nth_element(rounds, rounds.begin() + 2);
  const auto [ratio, time] = rounds[2];
  std::printf("%-28s %9.3f ms %8.2f x encoding the same frames", "video/ten_seconds", time * 1e3,
              ratio);
  const bool good = keeps(ratio, 1.2);
  std::puts("");
  return good;
}

const AddBenchmark ten_seconds("video/ten_seconds", make_films);

}  // namespace
