/*
 * Tests reading and writing whole files: links, line ends, a full disk and bytes that are not
 * UTF-8. Each test method works in a new temporary folder, which init makes before it.
 */
#include "base/files.h"

#include <QFileInfo>

#include "full_disk.h"
#include "test_registry.h"

class FilesTest : public QObject {
  Q_OBJECT
 private slots:
  void init() { folder_ = std::make_unique<QTemporaryDir>(); }

  void reads_what_it_wrote_through_a_link() {
    const QString file = folder_->filePath("tide.txt");
    const QString link = folder_->filePath("link.txt");
    const QByteArray content = "中\r\nb\rc\n";
    QVERIFY(write_file(file, "old"));
    QVERIFY(QFile::link(file, link));
    // Has to write to the file behind the link and leave the link itself, not put a new file in
    // its place.
    QVERIFY(write_file(link, content));
    QVERIFY(QFileInfo(link).isSymLink());
    QCOMPARE(*read_file(file), content);
    // read_file gives the bytes as they are, while read_text turns both \r\n and a lone \r into
    // \n.
    QCOMPARE(*read_text(file), "中\nb\nc\n");
    QCOMPARE(decode_utf8("\xef\xbb\xbf"), QString(QChar::ByteOrderMark));
  }

  void a_full_disk_keeps_the_old_content() {
    const QString file = folder_->filePath("tide.txt");
    QVERIFY(write_file(file, "old"));
    std::optional<FullDisk> full(std::in_place);
    const Result<> small = write_file(file, QByteArray(20, 'x'));
    const Result<> large = write_file(file, QByteArray(100'000, 'x'));
    full.reset();
    QVERIFY(!small && !large);
    QVERIFY(small.error().english.contains(file) && small.error().chinese.contains(file));
    for (const Result<>& result : {small, large})
      QVERIFY2(result.error().english.endsWith(qt_error_string(EFBIG)),
               qPrintable(result.error().english));
    QCOMPARE(*read_file(file), "old");
    // A failed write may not leave a half-written helper file beside the old one either.
    QCOMPARE(QDir(folder_->path()).entryList(QDir::Files), QStringList{"tide.txt"});
  }

  void tells_what_cannot_be_read() {
    QVERIFY(!read_file(folder_->path()));
    QVERIFY(!read_file(folder_->filePath("missing")));
    const QString file = folder_->filePath("bytes");
    // In turn: a byte that UTF-8 never uses, a character cut short, half of a surrogate pair, and
    // a zero written in two bytes.
    for (const char* bytes : {"\xff", "a\xe4\xb8", "\xed\xa0\x80", "\xc0\x80"}) {
      QVERIFY(write_file(file, bytes));
      QVERIFY2(!read_text(file), bytes);
    }
  }

 private:
  std::unique_ptr<QTemporaryDir> folder_;
};

const AddTest<FilesTest> add("files_test");
#include "files_test.moc"
