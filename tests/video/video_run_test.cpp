#include "video/video_run.h"

#include <QDir>
#include <QImage>
#include <QLockFile>
#include <QRandomGenerator>
#include <QTemporaryDir>

#include "base/files.h"
#include "changed_variable.h"
#include "full_disk.h"
#include "test_registry.h"
#include "video/media_tool.h"

namespace {

// A folder with a picture and an earlier film, in which the program works.
class FilmFolder {
 public:
  FilmFolder() {
    QDir::setCurrent(folder_.path());
    QImage picture(160, 90, QImage::Format_RGB32);
    // A fixed seed gives the same noise in every run. Noise hardly compresses, so even a small
    // picture makes parts of some size, which the limits on the disk count on.
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32*>(picture.bits()), 160 * 90);
    picture.save("picture.png");
    std::ignore = write_file("film.mp4", "an earlier film");
  }
  // This runs before the members are destroyed, so the program has left the folder when it is
  // removed.
  ~FilmFolder() { QDir::setCurrent(old_current_); }

  QStringList names() const {
    return QDir(folder_.path()).entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
  }
  QString path() const { return folder_.path(); }

 private:
  // Read before the constructor's body changes the current folder.
  const QString old_current_ = QDir::currentPath();
  // With signs that mean something to ffmpeg.
  const QTemporaryDir folder_{QDir::temp().filePath("it's #1: 100%d?\\ XXXXXX")};
};

// Stands before the real ffmpeg or ffprobe on the search path while it lives.
class OtherProgram {
 public:
  OtherProgram(const QByteArray& name, const QByteArray& script) {
    const QString program = folder_.filePath(name);
    std::ignore =
        write_file(program, "#!/bin/sh\n" + script + "\nexec /usr/bin/" + name + " \"$@\"\n");
    QFile::setPermissions(program, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  }
  QByteArray folder() const { return folder_.path().toUtf8(); }

 private:
  const QTemporaryDir folder_;
  // Must come after folder_, whose path it uses. Being destroyed first, it also goes before the
  // folder is deleted.
  const ChangedVariable path_{"PATH", folder() + ":" + qgetenv("PATH")};
};

// A second of sound for any line.
Result<> hum(const QString&, const QString&, const QString& output_path, const StopFlag& stopped) {
  // The text and the voice are ignored, so the length of the sound doesn't depend on the line.
  return run_ffmpeg({"-f", "lavfi", "-t", "1", "-i", "sine=r=44100", "-ac", "2", output_path},
                    stopped);
}

RenderJobParams job() {
  return {.image_file = "picture.png",
          .output_video_file = "film.mp4",
          .pause_duration = 0.25,
          .transition_frames = 3,
          .font_size = 10,
          .dialogue_data = {{"Ada", "Hi, there."}, {"Ben", "Wait..."}}};
}

// In seconds.
QList<double> silence_starts(const QString& film) {
  const StopFlag is_stopped = false;
  // The filter marks each stretch below -50 dB that lasts at least 3 milliseconds, and its start
  // is printed to standard output as key=value. If ffmpeg fails, the list is empty.
  const auto output =
      run_tool("ffmpeg",
               {"-v", "error", "-i", film, "-af",
                "silencedetect=n=-50dB:d=0.003,ametadata=print:key=lavfi.silence_start:file=-",
                "-f", "null", "-"},
               is_stopped);
  QList<double> starts;
  for (const QByteArray& line : output.value_or("").split('\n'))
    if (line.startsWith("lavfi.silence_start=")) starts += line.split('=')[1].toDouble();
  return starts;
}

struct Told {
  QStringList texts;
  int scenes = 0;
  // Both callbacks hold the address of this object, so it must not be copied or moved.
  RenderProgress progress{[this](const QString& text) { texts += text; },
                          [this](int done, int) { scenes = std::max(scenes, done); }};
};

}  // namespace

class VideoRunTest : public QObject {
  Q_OBJECT
 private slots:
  void each_clause_is_seen_and_heard() {
    const FilmFolder folder;
    Told told;
    StopFlag is_stopped = false;
    const Result<> made = generate_dialogue_video(job(), told.progress, is_stopped, hum);
    QVERIFY2(made, qPrintable(told.texts.join('\n')));
    QCOMPARE(told.scenes, 5);
    QCOMPARE(told.texts.mid(0, 5),
             QStringList({"1. 预处理图片...", "2. 正在生成音频并拆分场景...",
                          "  -> 生成第 1/2 句音频...", "  -> 生成第 2/2 句音频...",
                          "3. 为每个场景和转场生成独立片段..."}));
    // These are the texts at 5 to 9. The comparison after them runs to the end of the list, so
    // nothing more may have been told.
    for (int i = 1; i <= 5; ++i)
      QCOMPARE(told.texts[4 + i], QString("  -> 处理第 %1/5 对话场景...").arg(i));
    QCOMPARE(told.texts.mid(10), QStringList({"4. 合并所有片段成最终视频...",
                                              "\n5. 视频合成完成。最终文件已保存为 'film.mp4'。",
                                              "6. 清理临时文件..."}));
    QCOMPARE(folder.names(), QStringList({"film.mp4", "picture.png"}));

    // Frames are counted by decoding them, not taken from the header. An error is returned as
    // text, so that the failed comparison shows it.
    const auto probe = [&is_stopped](const QString& stream, const QString& entry) {
      const auto output =
          run_tool("ffprobe",
                   {"-v", "error", "-count_frames", "-select_streams", stream, "-show_entries",
                    "stream=" + entry, "-of", "csv=p=0", "film.mp4"},
                   is_stopped);
      return output ? QString(output->trimmed()) : output.error().english;
    };
    // Each line has a second and its pause; between them is the pan.
    QCOMPARE(probe("v", "nb_read_frames"), QString::number(30 + 3 + 30));
    QVERIFY(qAbs(probe("a", "duration").toDouble() - 63 / 24.0) < 0.01);
    // No player may get more than that, and a line sounds without a gap between its clauses.
    QVERIFY(qAbs(probe("a", "nb_read_frames").toInt() - 63 / 24.0 * 44100 / 1024) < 2);
    // One silence follows each line. A third would be a gap between the two clauses of the first.
    QCOMPARE(silence_starts("film.mp4").size(), 2);
  }

  void a_guessed_duration_shifts_no_later_line() {
    const FilmFolder folder;
    // Without a measured duration, the length is guessed at ten characters a second.
    const OtherProgram ffprobe("ffprobe", "exit 1");
    RenderJobParams params = job();
    // Taken for 2, 0.3 and 1.5 seconds.
    params.dialogue_data = {
        {"Ada", "What a long sentence"}, {"Ben", "Yes"}, {"Ada", "I go home early"}};
    Told told;
    StopFlag is_stopped = false;
    QVERIFY(generate_dialogue_video(params, told.progress, is_stopped, hum));
    const QList<double> ends = silence_starts("film.mp4");
    QCOMPARE(ends.size(), 2);  // Ben has no time for his second
    const double change = 0.25 + 3 / 24.0;
    // The first line is taken for 2 seconds but hums for one, so silence starts at 1.
    QVERIFY(qAbs(ends[0] - 1) < 0.01);
    // The last hum starts after 2 + 0.375 + 0.3 + 0.375 = 3.05 seconds and ends at 4.05. Had the
    // guesses shifted it, this would be off.
    QVERIFY(qAbs(ends[1] - (2 + change + 0.3 + change + 1)) < 0.01);
  }

  void what_fails_leaves_the_earlier_film_and_tells_why() {
    const Result<> silence_error = Error{ui_text("no voice", "没有声音")};
    const SpeechService mute = [&](auto&&...) { return silence_error; };
    // Any call with PART among its arguments fails with this message, and all others reach the
    // real ffmpeg. PART is replaced by the name of the file that shall fail.
    const char broken_ffmpeg[] =
        "case \"$*\" in *PART*) echo 'the disk is full' >&2; exit 1;; esac";
    // Rows with mute also check the order of steps: the problem must be found before any speech is
    // asked for, or the error would be "no voice".
    struct {
      const char* reason;
      std::function<void(RenderJobParams&)> change;
      SpeechService speech = hum;
      QByteArray broken_part = {};
    } const cases[] = {
        {"does not exist: other.png", [](auto& params) { params.image_file = "other.png"; }},
        {"picture", [](auto& params) { params.image_file = "."; }},
        {"at most 16384 pixels",
         [](auto&) { QImage(17'000, 2, QImage::Format_Mono).save("picture.png"); }, mute},
        {"/missing does not exist",
         [](auto& params) { params.output_video_file = "missing/film.mp4"; }},
        {"file name", [](auto& params) { params.output_video_file = ""; }},
        {"replace its picture", [](auto& params) { params.output_video_file = "./picture.png"; }},
        {"/proc", [](auto& params) { params.output_video_file = "/proc/film.mp4"; }, mute},
        {"no voice", [](auto&) {}, mute},
        {"the disk is full", [](auto&) {}, hum, "segment_3.mp4"},
        {"the disk is full", [](auto&) {}, hum, "transition_1.mp4"},
        {"the disk is full", [](auto&) {}, hum, "concat_list.txt"},
        {"FFmpeg was not found", [](auto&) {}, hum, "-version"}};
    for (const auto& [reason, change, speech, broken_part] : cases) {
      const FilmFolder folder;
      std::optional<OtherProgram> ffmpeg;
      if (!broken_part.isEmpty())
        ffmpeg.emplace("ffmpeg", QByteArray(broken_ffmpeg).replace("PART", broken_part));
      RenderJobParams params = job();
      // Must come after the folder is set up, since one of the changes saves its picture under a
      // relative name.
      change(params);
      Told told;
      StopFlag is_stopped = false;
      const Result<> made = generate_dialogue_video(params, told.progress, is_stopped, speech);
      QVERIFY2(!made, reason);
      QVERIFY2(made.error().english.contains(reason), qPrintable(made.error().english));
      // The reason must also be among the texts told on the way, in Chinese as these are.
      QVERIFY(told.texts.join('\n').contains(made.error().chinese));
      QCOMPARE(*read_file("film.mp4"), "an earlier film");
      QCOMPARE(folder.names(), QStringList({"film.mp4", "picture.png"}));
    }
  }

  void a_full_disk_costs_no_film() {
    // The speech, a part of the film and the joined film are the first that don't fit.
    for (const rlim_t size : {0, 200'000, 400'000}) {
      const FilmFolder folder;
      RenderJobParams params = job();
      params.pause_duration = 1;  // so that a part is larger than the speech
      Told told;
      StopFlag is_stopped = false;
      Result<> made;
      {
        // The limit ends with this block, so the checks below run without it.
        const FullDisk disk(size);
        made = generate_dialogue_video(params, told.progress, is_stopped, hum);
      }
      QVERIFY(!made && !made.error().english.isEmpty());
      // A lock that can't be written for lack of room must not be taken for one that is held.
      QVERIFY2(!made.error().english.contains("Another program"), "it is the disk");
      QCOMPARE(*read_file("film.mp4"), "an earlier film");
      QCOMPARE(folder.names(), QStringList({"film.mp4", "picture.png"}));
    }
  }

  void a_film_without_room_is_told_so() {
    const FilmFolder folder;
    // The disk is full for the film alone.
    const OtherProgram ffmpeg("ffmpeg", "ulimit -S -f unlimited");
    const FullDisk disk(10'000);
    Told told;
    StopFlag is_stopped = false;
    const Result<> made = generate_dialogue_video(job(), told.progress, is_stopped, hum);
    QVERIFY(!made);
    QVERIFY2(made.error().english.contains("File too large"), qPrintable(made.error().english));
    QCOMPARE(*read_file("film.mp4"), "an earlier film");
  }

  void without_ffprobe_there_is_no_film() {
    const FilmFolder folder;
    const OtherProgram ffmpeg("ffmpeg", "");
    const ChangedVariable path("PATH", ffmpeg.folder());
    Told told;
    StopFlag is_stopped = false;
    const Result<> made = generate_dialogue_video(job(), told.progress, is_stopped, hum);
    QVERIFY(!made);
    QVERIFY2(made.error().english.contains("ffprobe"), qPrintable(made.error().english));
  }

  void a_film_that_is_given_up_leaves_nothing() {
    // Each is the beginning of a progress text, and the flag is raised as soon as that text is
    // told. This covers speech, scenes and joining, both at the start and midway.
    for (const QString moment : {"2.", "  -> 生成第 2", "3.", "  -> 处理第 2", "4."}) {
      const FilmFolder folder;
      StopFlag is_stopped = false;
      const RenderProgress progress{[&](const QString& text) {
                                      if (text.startsWith(moment)) is_stopped = true;
                                    },
                                    [](int, int) {}};
      const Result<> made = generate_dialogue_video(job(), progress, is_stopped, hum);
      QVERIFY2(!made, qPrintable(moment));
      // Giving up is no failure to explain, so the error is empty.
      QCOMPARE(made.error(), UiText());
      QCOMPARE(*read_file("film.mp4"), "an earlier film");
      QCOMPARE(folder.names(), QStringList({"film.mp4", "picture.png"}));
    }
  }

  void only_files_of_its_own_are_removed() {
    const FilmFolder folder;
    QVERIFY(QDir().mkdir("pictures"));
    QVERIFY(write_file("pictures/mine.txt", "mine"));
    // The name of the working folder is taken by a link to the user's own pictures. Clearing it
    // must not reach through the link.
    QVERIFY(QFile::link("pictures", "temp_assets_v2"));
    Told told;
    StopFlag is_stopped = false;
    QVERIFY(generate_dialogue_video(job(), told.progress, is_stopped, hum));
    QCOMPARE(*read_file("pictures/mine.txt"), "mine");

    // Another program is at work.
    QVERIFY(QDir().mkdir("temp_assets_v2"));
    // While the lock is held, the run must refuse and leave the other program's folder alone.
    QLockFile other("temp_assets_v2.lock");
    QVERIFY(other.lock());
    const Result<> made = generate_dialogue_video(job(), told.progress, is_stopped, hum);
    QVERIFY(!made && made.error().english.contains("Another program"));
    QVERIFY(QDir("temp_assets_v2").exists());
  }
};

const AddTest<VideoRunTest> add("video_run_test");
#include "video_run_test.moc"
