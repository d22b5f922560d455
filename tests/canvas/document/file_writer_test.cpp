#include "canvas/document/file_writer.h"

#include "base/files.h"
#include "test_registry.h"

namespace {

// A disk that answers only when the test lets it.
struct SlowDisk {
  void write(FileWriter& writer) {
    writer.write_with([this] {
      asked.release();
      answer.acquire();
      return FileWriter::Outcome{};
    });
  }
  // Returns when the writer waits for the disk.
  void hold_up(FileWriter& writer) {
    write(writer);
    asked.acquire();
  }

  QSemaphore asked;
  QSemaphore answer;
};

}  // namespace

class FileWriterTest : public QObject {
  Q_OBJECT
 private slots:
  void the_newest_replaces_what_waits() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("state.json");
    FileWriter writer(path);
    QSignalSpy written(&writer, &FileWriter::file_written);
    SlowDisk disk;
    disk.hold_up(writer);
    bool older_ran = false;
    writer.write_with([&older_ran] {
      older_ran = true;
      return FileWriter::Outcome{};
    });
    writer.write("newest");
    QVERIFY(writer.is_writing());
    disk.answer.release();
    QVERIFY(writer.finish_writing());
    QVERIFY(!writer.is_writing() && !older_ran);
    QCOMPARE(*read_file(path), "newest");
    QCOMPARE(written.count(), 0);
    QTRY_COMPARE(written.count(), 1);
  }

  void an_older_content_on_disk_is_no_success() {
    FileWriter writer("tide");
    QSignalSpy written(&writer, &FileWriter::file_written);
    SlowDisk older;
    older.hold_up(writer);
    SlowDisk disk;
    disk.write(writer);
    older.answer.release();
    disk.asked.acquire();
    QCoreApplication::sendPostedEvents();
    const auto told_too_early = written.count();
    disk.answer.release();
    QTRY_COMPARE(written.count(), told_too_early + 1);
    QCOMPARE(told_too_early, 0);
  }

  void many_edits_go_together() {
    FileWriter writer("tide");
    std::atomic<int> writes = 0;
    QElapsedTimer time;
    time.start();
    for (int edit = 1; edit <= 100; ++edit) {
      writer.write_with([&writes] {
        ++writes;
        return FileWriter::Outcome{};
      });
      if (edit == 1) QTRY_COMPARE(writes, 1);
      QTest::qSleep(5);
    }
    QVERIFY(writes <= 1 + time.elapsed() / 30);
    QVERIFY(writer.finish_writing());
    QVERIFY(!writer.is_writing());
  }

  void an_exception_is_a_failed_write() {
    FileWriter writer("tide");
    writer.write_with([]() -> FileWriter::Outcome { throw std::bad_alloc(); });
    QVERIFY(!writer.finish_writing());
    writer.write_with([] { return FileWriter::Outcome{}; });
    QVERIFY(writer.finish_writing());
  }

  void a_hanging_disk_gets_the_newest_after_the_writer_is_gone() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("state.json");
    SlowDisk disk;
    {
      FileWriter writer(path);
      disk.hold_up(writer);
      writer.write("newest");
    }
    QVERIFY(!QFile::exists(path));
    disk.answer.release();
    QTRY_VERIFY(QFile::exists(path));
    QCOMPARE(*read_file(path), "newest");
  }
};

const AddTest<FileWriterTest> add("file_writer_test");
#include "file_writer_test.moc"
