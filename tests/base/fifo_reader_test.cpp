/*
 * Tests reading from a named pipe, with a QFile or a second thread as the writer. Two results must
 * not be confused: nullopt means that nothing is waiting, an empty array that the writer has gone.
 * The reader is opened before the writer, because a pipe opened for writing waits for a reader or,
 * when it may not block, fails without one.
 */
#include "base/fifo_reader.h"

#include <unistd.h>

#include <QTemporaryDir>
#include <QThread>

#include "base/fifo_writer.h"
#include "base/files.h"
#include "test_registry.h"

class FifoReaderTest : public QObject {
  Q_OBJECT
 private slots:
  void gives_what_is_waiting_and_never_blocks() {
    const QTemporaryDir folder;
    const auto reader = FifoReader::open(folder.filePath("pipe"));
    QVERIFY(reader);
    QCOMPARE((*reader)->read_data(), std::nullopt);
    QFile writer(folder.filePath("pipe"));
    QVERIFY(writer.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
    QCOMPARE(writer.write(QByteArray(3000, 'x')), 3000);
    (*reader)->cleanup();
    // One read gives at most 1024 bytes, so 3000 come as 1024 + 1024 + 952. The cleanup before
    // must not drop any of them.
    for (const int size : {1024, 1024, 952})
      QCOMPARE((*reader)->read_data(), QByteArray(size, 'x'));
    QCOMPARE((*reader)->read_data(), std::nullopt);
    writer.close();
    QCOMPARE((*reader)->read_data(), QByteArray());
  }

  void receives_all_from_a_writer_that_has_to_wait() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("pipe");
    QString sent;  // more than the pipe holds at once
    for (int i = 0; sent.size() < 300000; ++i) sent += QString::number(i) + "字 ";
    Result<> end;  // of the writer, when nobody reads any more
    const std::unique_ptr<QThread> thread(QThread::create([&] {
      Result<int> fd = open_fifo_nonblocking(path);
      // After the text the thread goes on writing until a write fails, so end finally holds an
      // error.
      end = write_fifo_text(*fd, sent);
      while (end) end = write_fifo_text(*fd, "more");
      ::close(*fd);
    }));
    auto reader = FifoReader::open(path);
    QVERIFY(reader);
    thread->start();
    QByteArray received;
    // What arrives may run on into the first "more", so the text is compared with startsWith
    // below.
    for (const QDeadlineTimer limit(20000);
         received.size() < sent.toUtf8().size() && !limit.hasExpired();)
      received += (*reader)->read_data().value_or(QByteArray());
    // Takes the reader away, which makes the next write fail and lets the thread end. Only after
    // wait may end be read here, since the thread writes to it.
    reader->reset();
    QVERIFY(thread->wait(20000));
    QVERIFY(received.startsWith(sent.toUtf8()));
    QVERIFY(!end);
    QVERIFY(!open_fifo_nonblocking(folder.filePath("missing/pipe")));
  }

  void reads_a_file_that_stands_at_the_path() {
    const QTemporaryDir folder;
    QVERIFY(write_file(folder.filePath("file"), "text"));
    const auto reader = FifoReader::open(folder.filePath("file"));
    QVERIFY(reader);
    QCOMPARE((*reader)->read_data(), "text");
  }

  void refuses_what_can_not_be_read() {
    const QTemporaryDir folder;
    for (const QString& path : {folder.path(), folder.filePath("missing/pipe")}) {
      const auto reader = FifoReader::open(path);
      QVERIFY(!reader);
      QVERIFY2(reader.error().english.contains(path), qPrintable(reader.error().english));
    }
  }
};

const AddTest<FifoReaderTest> add("fifo_reader_test");
#include "fifo_reader_test.moc"
