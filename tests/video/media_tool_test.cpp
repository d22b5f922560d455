#include "video/media_tool.h"

#include <QTemporaryDir>

#include "base/files.h"
#include "test_registry.h"

class MediaToolTest : public QObject {
  Q_OBJECT
 private slots:
  void an_encoder_ends_with_its_sound() {
    const QTemporaryDir folder;
    const StopFlag is_stopped = false;
    const QString tone = folder.filePath("tone.mp3");
    QVERIFY(run_ffmpeg({"-f", "lavfi", "-t", "0.5", "-i", "sine=r=44100", tone}, is_stopped));
    QVERIFY(qAbs(*probe_duration(tone, is_stopped) - 0.5) < 0.06);

    const QString film = folder.filePath("film.mp4");
    FrameEncoder encoder(film, {64, 48}, 24, {.path = tone}, is_stopped);
    const QByteArray frame(64 * 48 * 3, '\x7f');
    int count = 0;
    for (; count < 100'000 && !encoder.is_full(); ++count) QVERIFY(encoder.write(frame));
    QVERIFY(count < 100'000);
    QVERIFY(encoder.finish());
    QVERIFY(qAbs(*probe_duration(film, is_stopped) - 0.5) < 0.1);
  }

  void what_goes_wrong_is_told_in_the_words_of_the_program() {
    const QTemporaryDir folder;
    StopFlag is_stopped = false;
    const QString film = folder.filePath("missing/film.mp4");
    FrameEncoder encoder(film, {64, 48}, 24, {.duration = 1}, is_stopped);
    const QByteArray frame(64 * 48 * 3, '\0');
    Result<> result;
    for (int i = 0; i < 100'000 && result; ++i) result = encoder.write(frame);
    QVERIFY(!result);
    QVERIFY2(result.error().english.contains("No such file"), qPrintable(result.error().english));
  }

  void warnings_are_no_failure_and_errors_are() {
    const StopFlag is_stopped = false;
    const Result<QByteArray> output = run_tool(
        "sh", {"-c", "echo 'sh: no version information available' >&2; echo 5"}, is_stopped);
    QVERIFY(output);
    QCOMPARE(*output, "5\n");

    const QTemporaryDir folder;
    const QString part = folder.filePath("part.wav"), list = folder.filePath("list");
    QVERIFY(run_ffmpeg({"-f", "lavfi", "-t", "1", "-i", "sine", part}, is_stopped));
    QVERIFY(write_file(list, "file 'part.wav'\nfile 'missing.wav'\n"));
    const QStringList join{"-f", "concat", "-i", list, folder.filePath("joined.wav")};
    QVERIFY(!run_ffmpeg(join, is_stopped));
  }

  void nothing_outlives_the_wish_for_a_film() {
    StopFlag is_stopped = false;
    std::unique_ptr<QThread> user(QThread::create([&is_stopped] { is_stopped = true; }));
    QElapsedTimer timer;
    timer.start();
    user->start();
    const Result<QByteArray> output = run_tool("sleep", {"100"}, is_stopped);
    QVERIFY(!output);
    QVERIFY(timer.elapsed() < 50'000);
    user->wait();
  }
};

const AddTest<MediaToolTest> add("media_tool_test");
#include "media_tool_test.moc"
