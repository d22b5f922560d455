/*
 * Checks how a line of dialogue becomes sound: the local speech program is run on real text, and
 * the retrying around it is run on services made up in the tests. The tests for real speech write
 * into a temporary folder and judge the file by its duration or its bytes. Those for retrying
 * count the requests and read the error that comes back. A stop flag goes along with each call,
 * and only one test raises it. The methods ending in _data fill the table for the test of the same
 * name.
 */
#include "video/speech_service.h"

#include <QTemporaryDir>

#include "changed_variable.h"
#include "full_disk.h"
#include "test_registry.h"
#include "video/media_tool.h"

class SpeechServiceTest : public QObject {
  Q_OBJECT
 private slots:
  // A text in the wrong language takes much longer: its letters are spelled.
  void every_voice_speaks_every_text_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<double>("shortest");
    QTest::addColumn<double>("longest");
    QTest::newRow("English") << "Hello there, how are you doing today?" << 1.5 << 4.0;
    QTest::newRow("Chinese") << "你好，我们今天学习编程。" << 2.0 << 5.0;
    QTest::newRow("with a warning") << "长的句子它没有任何标点符号" << 2.0 << 5.0;
    QTest::newRow("both") << "我们用 while 循环。" << 1.5 << 2.9;
    QTest::newRow("marks of markup") << "a < b & <c>" << 0.5 << 5.0;
    QTest::newRow("double brackets") << "[[w, w, w, w]]" << 2.0 << 4.0;
    QTest::newRow("like an option") << "--help" << 0.3 << 2.0;
    // Text without anything to say must still give a playable file, though a short one.
    QTest::newRow("nothing") << "" << 0.05 << 0.5;
    QTest::newRow("a blank") << " " << 0.05 << 0.5;
    QTest::newRow("a mark") << "。" << 0.05 << 0.8;
  }

  void every_voice_speaks_every_text() {
    QFETCH(QString, text);
    QFETCH(double, shortest);
    QFETCH(double, longest);
    const QTemporaryDir folder;
    const QString path = folder.filePath("line.wav");
    // The third voice is unknown and holds signs that could break markup, and the last is empty.
    // Each must speak too, and each overwrites the file of the voice before it.
    for (const QString voice : {"zh-CN-YunyangNeural", "en-US-JennyNeural", "xx\"<", ""}) {
      const Result<> spoken = speak_locally(text, voice, path, never_stopped);
      QVERIFY2(spoken, spoken ? "" : qPrintable(spoken.error().english));
      // A file that can't be probed counts as -1, which is below every lower bound and so fails
      // the check.
      const double duration = probe_duration(path, never_stopped).value_or(-1);
      QVERIFY2(duration > shortest && duration < longest,
               qPrintable(QString("%1: %2 s").arg(voice).arg(duration)));
      // The sound must be the only file left in the folder, with no intermediate ones beside it.
      QCOMPARE(QDir(folder.path()).entryList(QDir::Files), {"line.wav"});
    }
  }

  void speakers_can_be_told_apart() {
    const QTemporaryDir folder;
    // Equal recordings fall together in the set, so two names that lead to the same sound make it
    // smaller than the list of names.
    QSet<QByteArray> sounds;
    const QStringList names{"zh-CN-Xiaoxiao", "zh-CN-Xiaohan", "zh-CN-Xiaoyi", "zh-CN-Xiaoyou",
                            "zh-CN-Xiaorui",  "zh-CN-Yunjian", "zh-CN-Yunxi",  "zh-CN-Yunyang",
                            "zh-CN-Yunxia",   "en-US-Aria",    "en-US-Jenny",  "en-US-Elizabeth",
                            "en-US-Guy",      "en-US-Eric",    "en-US-Andrew"};
    for (const QString& name : names) {
      const QString path = folder.filePath(name + ".wav");
      QVERIFY(speak_locally("Hello", name + "Neural", path, never_stopped));
      QFile file(path);
      QVERIFY(file.open(QIODevice::ReadOnly));
      sounds += file.readAll();
    }
    QCOMPARE(sounds.size(), names.size());
  }

  void a_failure_is_tried_again_data() {
    QTest::addColumn<int>("failures");
    QTest::addColumn<int>("requests");
    QTest::addColumn<QString>("error");
    QTest::newRow("none") << 0 << 1 << "";
    QTest::newRow("two") << 2 << 3 << "";
    // Three attempts are the limit, and the error of the last one is what the caller gets.
    QTest::newRow("always") << 9 << 3 << "failure 3";
  }

  void a_failure_is_tried_again() {
    QFETCH(int, failures);
    QFETCH(int, requests);
    QFETCH(QString, error);
    int count = 0;
    const SpeechService service = [&](const QString& text, const QString& voice, const QString&,
                                      const StopFlag&) -> Result<> {
      // Only a request with the right text and voice is counted. With two failures, counts 1 and 2
      // give an error and count 3 succeeds.
      if (text != "Hi" || voice != "V" || ++count > failures) return {};
      const QString words = QString("failure %1").arg(count);
      return Error{ui_text(words, words)};
    };
    const Result<> spoken = synthesize_speech(service, {"A", "Hi"}, "V", "a.wav", never_stopped,
                                              std::chrono::milliseconds(1));
    QCOMPARE(count, requests);
    QCOMPARE(spoken ? "" : spoken.error().english, error);
  }

  void a_missing_program_is_named_at_once() {
    const QTemporaryDir empty_folder;
    const ChangedVariable path("PATH", empty_folder.path().toUtf8());
    // An hour lies between attempts, so the test would hang if a missing program were tried again.
    const Result<> spoken = synthesize_speech(speak_locally, {"A", "Hi"}, "", "a.wav",
                                              never_stopped, std::chrono::hours(1));
    QVERIFY(!spoken);
    QVERIFY(spoken.error().english.contains(local_speech_program()));
  }

  void a_full_disk_is_a_failure() {
    const QTemporaryDir folder;
    const FullDisk full_disk;
    QVERIFY(!speak_locally("Hello", "", folder.filePath("line.wav"), never_stopped));
  }

  void a_stop_ends_the_wait_for_another_attempt() {
    StopFlag is_stopped = false;
    int count = 0;
    const SpeechService service = [&](const QString&, const QString&, const QString&,
                                      const StopFlag&) -> Result<> {
      ++count;
      return Error{};
    };
    // The flag may rise before the first request or during the hour of waiting. One request is
    // expected either way.
    const std::unique_ptr<QThread> user(QThread::create([&is_stopped] { is_stopped = true; }));
    user->start();
    QVERIFY(!synthesize_speech(service, {}, "", "", is_stopped, std::chrono::hours(1)));
    QCOMPARE(count, 1);
    user->wait();
  }

  void a_file_without_duration_lasts_ten_characters_a_second() {
    // Each emoji takes two UTF-16 units. 25 characters give 2.5 seconds, where counting units
    // would give 5.
    QCOMPARE(spoken_duration("/missing.wav", QString("😀").repeated(25), never_stopped), 2.5);
  }
};

// A const at namespace scope is local to its file, so other test files can use the same name.
const AddTest<SpeechServiceTest> add("speech_service_test");
#include "speech_service_test.moc"
