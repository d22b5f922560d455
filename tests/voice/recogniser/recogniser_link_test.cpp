#include "voice/recogniser/recogniser_link.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <thread>

#include "base/files.h"
#include "test_registry.h"

namespace {

constexpr auto only_owner =
    QFile::ReadOwner | QFile::WriteOwner | QFile::ReadUser | QFile::WriteUser;

// Notes what comes in, with "|" for the end.
struct Listener {
  explicit Listener(const QString& folder) : path(RecogniserLink::pipe_path(folder)) {
    QObject::connect(&link, &RecogniserLink::heard, &link,
                     [this](const QString& text, const QStringList& alternatives) {
                       heard += (QStringList(text) + alternatives).join('/');
                       QTimer::singleShot(0, &link, [this] { ++passes; });
                     });
    QObject::connect(&link, &RecogniserLink::ended, &link, [this] { heard += "|"; });
    link.open_pipe(folder);
    QTRY_VERIFY(QFile::exists(path));
  }
  // As another program would.
  void write(const QByteArrayList& pieces) const {
    QFile pipe(path);
    QVERIFY(pipe.open(QFile::WriteOnly | QFile::Unbuffered));
    for (const QByteArray& piece : pieces) {
      pipe.write(piece);
      QTest::qWait(1);
    }
  }

  RecogniserLink link;
  QString path;
  QStringList heard;
  int passes = 0;  // of the event loop since
};

}  // namespace

class RecogniserLinkTest : public QObject {
  Q_OBJECT
 private slots:
  void hands_over_one_utterance_at_a_time() {
    const QTemporaryDir folder;
    Listener listener(folder.path());
    const QByteArray chinese = QString("删除").toUtf8();
    listener.write({"self\nna", "me\r\n\n", chinese.first(2), chinese.mid(2) + "\nlast"});
    QTRY_COMPARE(listener.heard, QStringList({"self", "name", "删除", "last", "|"}));
    QVERIFY(listener.passes >= 3);
  }

  void leaves_out_what_nobody_says() {
    const QTemporaryDir folder;
    Listener listener(folder.path());
    const QByteArray no_text = "\xff\nes\x1b[0m\n" + QByteArray("nu\0ll\n", 6);
    listener.write({"a\tb\n", no_text, QByteArray(50000, 'x') + "\n", "c\n"});
    QTRY_COMPARE(listener.heard, QStringList({"a/b", "c", "|"}));
    listener.heard.clear();
    const std::jthread writer([&] {
      QFile pipe(listener.path);
      if (pipe.open(QFile::WriteOnly)) pipe.write(QByteArray("again\n").repeated(100000));
    });
    QTRY_VERIFY(listener.heard.endsWith("|"));
    QVERIFY(listener.heard.size() > 100 && listener.heard.size() < 5000);
  }

  void goes_on_when_the_pipe_or_its_folder_is_taken_away() {
    QTemporaryDir folder;
    Listener listener(folder.path());
    QFile first(listener.path);
    QVERIFY(first.open(QFile::WriteOnly | QFile::Unbuffered));
    QVERIFY(QFile::remove(listener.path));
    QVERIFY(write_file(listener.path, "no pipe\n"));
    first.write("a\n");
    first.close();
    QTRY_COMPARE(listener.heard, QStringList({"a", "|"}));
    QFile second(listener.path);
    QVERIFY(second.open(QFile::WriteOnly | QFile::Unbuffered));
    second.write("b\n");
    QVERIFY(folder.remove());
    second.close();
    QTRY_COMPARE(listener.heard, QStringList({"a", "|", "b", "|"}));
    QTest::qWait(50);
    QCOMPARE(listener.heard.size(), 4);
  }

  void hears_the_next_writer_too_and_rests_in_between() {
    const QTemporaryDir folder;
    Listener listener(folder.path());
    for (int i = 0; i < 3; ++i) {
      listener.write({"a\n"});
      QTRY_COMPARE(listener.heard.size(), 2 * (i + 1));
    }
    const clock_t before = clock();
    QTest::qWait(300);
    QVERIFY(double(clock() - before) / CLOCKS_PER_SEC < 0.1);
    QCOMPARE(listener.heard.join(""), "a|a|a|");
  }

  void a_listener_that_lacks_a_library_is_reported() {
    const QTemporaryDir folder;
    QVERIFY(write_file(folder.filePath("libpocketsphinx.so.3"), {}));
    qputenv("LD_LIBRARY_PATH", folder.path().toUtf8());
    RecogniserLink link;
    const QSignalSpy ended(&link, &RecogniserLink::ended);
    const QSignalSpy complained(&link, &RecogniserLink::complained);
    link.launch_recognizer({});
    QTRY_COMPARE(ended.size(), 1);
    QCOMPARE(complained.size(), 1);
    QVERIFY(!link.is_listening());
    qunsetenv("LD_LIBRARY_PATH");
  }

  void the_pipe_is_for_the_owner_and_goes_with_the_program() {
    const QTemporaryDir folder;
    QVERIFY(write_file(folder.filePath("voice_999999999.pipe"), {}));  // of a program that crashed
    QVERIFY(write_file(folder.filePath("voice_1.pipe"), {}));          // that runs
    QVERIFY(write_file(folder.filePath("english_words.txt"), {}));
    {
      const Listener listener(folder.path());
      QCOMPARE(QFile::permissions(listener.path), only_owner);
      QVERIFY(!QFile::exists(folder.filePath("voice_999999999.pipe")));
    }
    QCOMPARE(QDir(folder.path()).entryList(QDir::System | QDir::Files),
             QStringList({"english_words.txt", "voice_1.pipe"}));
  }
};

const AddTest<RecogniserLinkTest> add("recogniser_link_test");
#include "recogniser_link_test.moc"
