/*
 * Runs the real ffmpeg, ffprobe, sh and sleep, which must be installed, to check how films are
 * encoded and how tools report failure or are stopped. Frames go into a FrameEncoder as raw RGB
 * bytes, and the film may be read only after finish(). The stop flag is shared with the running
 * tool and may be set from another thread.
 */
#include "video/media_tool.h"

#include <QTemporaryDir>

#include "base/files.h"
#include "test_registry.h"

class MediaToolTest : public QObject {
  Q_OBJECT
 private slots:
  void players_show_the_colours_of_the_picture() {
    const QTemporaryDir folder;
    const StopFlag is_stopped = false;
    const QString film = folder.filePath("film.mp4");
    const QByteArray color("\x30\xa0\x40");
    FrameEncoder encoder(film, {64, 48}, 24, is_stopped);
    QVERIFY(encoder.write(color.repeated(64 * 48)));
    QVERIFY(encoder.finish());
    const auto matrix = run_tool(
        "ffprobe", {"-v", "error", "-show_entries", "stream=color_space", "-of", "csv=p=0", film},
        is_stopped);
    QCOMPARE(*matrix, "bt709\n");
    // Decodes as a player does that trusts the tag. Were the frames converted with the older
    // BT.601 matrix under this tag, the green of 160 would come back near 144. The tolerance below
    // allows for rounding and lossy compression.
    const auto shown = run_tool("ffmpeg",
                                {"-v", "error", "-i", film, "-vf", "scale=in_color_matrix=bt709",
                                 "-f", "rawvideo", "-pix_fmt", "rgb24", "-"},
                                is_stopped);
    QCOMPARE(shown->size(), 64 * 48 * 3);
    for (int i = 0; i < 3; ++i) QVERIFY(qAbs(uchar(shown->at(i)) - uchar(color[i])) < 5);
  }

  void what_goes_wrong_is_told_in_the_words_of_the_program() {
    const QTemporaryDir folder;
    StopFlag is_stopped = false;
    const QString film = folder.filePath("missing/film.mp4");
    FrameEncoder encoder(film, {64, 48}, 24, is_stopped);
    const QByteArray frame(64 * 48 * 3, '\0');
    Result<> result;
    // The program starts and fails on its own time, so the first writes may still succeed. The
    // limit ends the loop if no write ever fails.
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
    // Names in the list are relative to the list's folder. The first part exists, so the joining
    // starts well and the error comes only midway.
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
    // Far below the 100 seconds of sleep, yet generous for a slow machine.
    QVERIFY(timer.elapsed() < 50'000);
    // The thread writes to a local variable and must have ended before both are destroyed.
    user->wait();
  }
};

const AddTest<MediaToolTest> add("media_tool_test");
#include "media_tool_test.moc"
