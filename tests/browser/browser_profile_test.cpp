#include "browser/browser_profile.h"

#include <sys/stat.h>

#include "base/files.h"
#include "full_disk.h"
#include "test_registry.h"

class BrowserProfileTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    write("chrome/Login Data", QByteArray(30'000, 's'));
    write("chrome/Local Storage/leveldb/1.log", "kept");
  }

  void a_copy_has_what_counts_and_is_for_its_owner_alone() {
    write("chrome/Local Storage/leveldb/LOCK", "");
    write("chrome/Code Cache/js/index", "");
    write("chrome/Service Worker/CacheStorage/1", "");
    write("letters/private", "");
    QVERIFY(QFile::link(path("letters"), path("chrome/letters")));
    QCOMPARE(::mkfifo(qPrintable(path("chrome/pipe")), 0600), 0);
    write("tools/profile.unfinished/Default/half", "");  // the program was killed
    const mode_t mask = ::umask(0);
    const Result<> made = make_browser_profile(path("tools/profile"), path("chrome"), false);
    ::umask(mask);
    QVERIFY(made);
    QCOMPARE(entries("tools"),
             QStringList({"profile", "profile/Default", "profile/Default/Local Storage",
                          "profile/Default/Local Storage/leveldb",
                          "profile/Default/Local Storage/leveldb/1.log",
                          "profile/Default/Login Data", "profile/Default/Service Worker"}));
    QCOMPARE(*read_file(path("tools/profile/Default/Login Data")), QByteArray(30'000, 's'));
    for (const QString& entry : entries("tools"))
      QVERIFY2(!(QFileInfo(path("tools/" + entry)).permissions() & QFile::Permissions(0x77)),
               qPrintable(entry));
  }

  void a_profile_is_there_as_a_whole_or_not_at_all() {
    {
      const FullDisk disk(20'000);
      const Result<> made = make_browser_profile(path("tools/profile"), path("chrome"), false);
      QVERIFY(!made);
      QCOMPARE(made.error().english,
               "Could not write " + path("tools/profile") + ": " + qt_error_string(EFBIG));
    }
    QCOMPARE(entries("tools"), QStringList());
    QVERIFY(!make_browser_profile(path("tools/profile"), path("chrome"), true));
    QCOMPARE(entries("tools"), QStringList());
  }

  void one_that_exists_stays_as_it_is() {
    write("tools/profile/own", "");
    QVERIFY(make_browser_profile(path("tools/profile"), path("chrome"), false));
    QCOMPARE(entries("tools"), QStringList({"profile", "profile/own"}));
  }

 private:
  QString path(const QString& name) const { return folder_->filePath(name); }
  void write(const QString& name, const QByteArray& content) const {
    QVERIFY(QDir().mkpath(QFileInfo(path(name)).path()));
    QVERIFY(write_file(path(name), content));
  }
  QStringList entries(const QString& name) const {
    QStringList all;
    QDirIterator entry(path(name), QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot,
                       QDirIterator::Subdirectories);
    while (entry.hasNext()) all.append(QDir(path(name)).relativeFilePath(entry.next()));
    all.sort();
    return all;
  }

  std::unique_ptr<QTemporaryDir> folder_;
};

const AddTest<BrowserProfileTest> add("browser_profile_test");
#include "browser_profile_test.moc"
