#include "video/media_tool.h"

#include <QTemporaryDir>

#include "test_registry.h"

class MediaToolTest : public QObject {
  Q_OBJECT
 private slots:
  void what_goes_wrong_is_told_in_the_words_of_the_program() {
    const QTemporaryDir folder;
    StopFlag is_stopped = false;
    const QString film = folder.filePath("missing/film.mp4");
    FrameEncoder encoder(film, {64, 48}, 24, is_stopped);
    const QByteArray frame(64 * 48 * 3, '\0');
    Result<> result;
    for (int i = 0; i < 100'000 && result; ++i) result = encoder.write(frame);
    QVERIFY(!result);
    QVERIFY2(result.error().english.contains("No such file"), qPrintable(result.error().english));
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
