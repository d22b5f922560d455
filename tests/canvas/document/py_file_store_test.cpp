#include "canvas/document/py_file_store.h"

#include <sys/stat.h>
#include <unistd.h>

#include <thread>

#include "base/files.h"
#include "full_disk.h"
#include "ordinary_user.h"
#include "test_registry.h"

namespace {

struct stat status_of(const QString& path) {
  struct stat status;
  if (::stat(QFile::encodeName(path), &status) != 0) qFatal("No file %s", qPrintable(path));
  return status;
}

// As a program does that knows no temporary files; the file stays the same one.
void write_in_place(const QString& path, const QByteArray& content) {
  QFile file(path);
  if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size())
    qFatal("Could not write %s", qPrintable(path));
}

}  // namespace

class PyFileStoreTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    path_ = folder_->filePath("tide.py");
    backup_ = folder_->filePath("backup/of/tide.py");
  }

  void writes_back_what_it_read() {
    for (const QByteArray& content :
         {QByteArray(), QByteArray("x = 1"), QByteArray("\xef\xbb\xbfx = 1\r\ny = 2\rz = 3\n\n"),
          QByteArray("\xef\xbb\xbf"), QByteArray("a\0b\f\x1c\n", 6),
          QByteArray("s = '中🌊\u2028\ufeff\u00a0'\n")}) {
      write_in_place(path_, content);
      PyFileStore store(path_, backup_);
      const Result<QString> text = store.read();
      QVERIFY(text);
      QVERIFY(store.save_python_file_for_canvas_scene(*text + "#"));
      QCOMPARE(*read_file(path_), content + "#");
      QVERIFY(store.save_python_file_for_canvas_scene(*text));
      QCOMPARE(*read_file(path_), content);
      if (!content.isEmpty()) QCOMPARE(*read_file(backup_), content);
    }
  }

  void leaves_alone_what_it_cannot_read() {
    QVERIFY(!PyFileStore(path_, backup_).read());
    QVERIFY(!PyFileStore(folder_->path(), backup_).read());
    QCOMPARE(::mkfifo(QFile::encodeName(folder_->filePath("pipe")), 0600), 0);
    QVERIFY(!PyFileStore(folder_->filePath("pipe"), backup_).read());

    write_in_place(path_, "caf\xe9");
    PyFileStore store(path_, backup_);
    const Result<QString> text = store.read();
    QVERIFY(!text && text.error().english.contains(path_) && text.error().chinese.contains(path_));
    QVERIFY(!store.save_python_file_for_canvas_scene("other"));
    QCOMPARE(*read_file(path_), "caf\xe9");
  }

  void the_newest_of_many_texts_stays_and_the_old_content_has_a_copy() {
    write_in_place(path_, "old");
    {
      PyFileStore store(path_, backup_);
      QVERIFY(store.read());
      for (int i = 0; i < 300; ++i) store.write(QString::number(i));
      QVERIFY(store.finish_writing());
      QVERIFY(!store.is_writing());
      QCOMPARE(*read_file(path_), "299");
      for (int i = 0; i < 300; ++i) store.write(QString::number(-i));
    }
    QCOMPARE(*read_file(path_), "-299");
    QCOMPARE(*read_file(backup_), "old");
    QCOMPARE(QDir(folder_->path()).entryList(QDir::Files | QDir::Hidden), QStringList{"tide.py"});
  }

  void a_file_that_two_moves_want_follows_the_first() {
    QDir folder(folder_->path());
    for (const QString new_folder : {"elsewhere", ""}) {  // or into the trash
      QVERIFY(folder.mkpath("project/data"));
      write_in_place(folder.filePath("project/data/a.py"), "old");
      PyFileStore store(folder.filePath("project/data/a.py"), {});
      QVERIFY(store.read());
      const auto move = [&](const QString& from, const QString& to) {
        const auto rename = [&]() -> Result<QString> {
          if (!to.isEmpty() && folder.rename(from, to)) return folder.filePath(to);
          QDir(folder.filePath(from)).removeRecursively();
          return QString();
        };
        QVERIFY(move_open_files({store.place()}, folder.filePath(from), rename));
      };
      move("project/data", new_folder);
      move("project", "renamed");
      QVERIFY(store.save_python_file_for_canvas_scene("new"));
      if (!new_folder.isEmpty()) QCOMPARE(*read_file(folder.filePath("elsewhere/a.py")), "new");
      QCOMPARE(QDir(folder.filePath("renamed")).entryList(QDir::NoDotAndDotDot | QDir::AllEntries),
               QStringList());
      QVERIFY(folder.rmdir("renamed"));
    }
  }

  void a_text_that_is_on_disk_is_not_written_again() {
    write_in_place(path_, "old");
    PyFileStore store(path_, backup_);
    const ino_t before = status_of(path_).st_ino;
    QVERIFY(store.save_python_file_for_canvas_scene(*store.read()));
    QCOMPARE(status_of(path_).st_ino, before);
    QVERIFY(!QFile::exists(backup_));
  }

  void writes_over_a_foreign_change_only_when_told_to() {
    write_in_place(path_, "old");
    PyFileStore store(path_, backup_);
    QSignalSpy questions(&store, &PyFileStore::changed_by_another_program);
    QSignalSpy failures(&store, &PyFileStore::write_failed);
    QVERIFY(store.read());
    QVERIFY(store.save_python_file_for_canvas_scene("own"));
    write_in_place(path_, "new");  // the same size within the same moment

    QVERIFY(!store.save_python_file_for_canvas_scene("own 2"));
    QTRY_COMPARE(questions.count(), 1);
    QVERIFY(!store.save_python_file_for_canvas_scene("own 3"));
    QVERIFY(!store.is_writing());
    QCOMPARE(*read_file(path_), "new");

    QCOMPARE(*read_file(backup_), "old");

    store.write("own 5");
    store.overwrite();
    QVERIFY(store.finish_writing());
    QCOMPARE(*read_file(path_), "own 5");
    QCOMPARE(*read_file(backup_), "new");

    write_in_place(path_, "newer");
    QVERIFY(!store.save_python_file_for_canvas_scene("own 6"));
    write_in_place(path_, "newest");  // while the question is open
    store.overwrite();
    QVERIFY(store.finish_writing());
    QCOMPARE(*read_file(path_), "own 6");
    QCOMPARE(*read_file(backup_), "newest");

    write_in_place(path_, "newer");
    QVERIFY(!store.save_python_file_for_canvas_scene("own 7"));
    QCOMPARE(*store.read(), "newer");  // the user takes the file's text instead
    QVERIFY(store.finish_writing());
    QVERIFY(store.save_python_file_for_canvas_scene("own 7"));
    QTest::qWait(0);
    QCOMPARE(questions.count(), 1);
    QCOMPARE(failures.count(), 0);
  }

  void a_look_tells_each_foreign_change_once() {
    write_in_place(path_, "old");
    PyFileStore store(path_, backup_, "old");
    QSignalSpy changes(&store, &PyFileStore::text_changed);
    const auto look = [&] {
      store.look();
      QThreadPool::globalInstance()->waitForDone();
      QTest::qWait(20);
      return changes.isEmpty() ? QString() : changes.takeFirst()[0].toString();
    };
    QCOMPARE(look(), "");
    QVERIFY(store.save_python_file_for_canvas_scene("own"));
    QCOMPARE(look(), "");
    write_in_place(path_, "new");
    QCOMPARE(look(), "new");
    QCOMPARE(look(), "");
    store.look_anew();
    QCOMPARE(look(), "new");
    write_in_place(path_, "\xff");  // no text
    QCOMPARE(look(), "");
    QVERIFY(QFile::remove(path_));
    QCOMPARE(look(), "");

    write_in_place(path_, "newer");
    QVERIFY(!store.save_python_file_for_canvas_scene("own 2"));
    write_in_place(path_, "own");  // the other program takes its change back
    QCOMPARE(look(), "");
    QVERIFY(store.finish_writing());
    QCOMPARE(*read_file(path_), "own 2");
  }

  void knows_a_foreign_change_from_other_events() {
    PyFileStore store(path_, backup_);
    QVERIFY(store.save_python_file_for_canvas_scene("own"));  // there was no file
    write_in_place(path_, "own");                             // touched
    QVERIFY(store.save_python_file_for_canvas_scene("own 2"));
    QVERIFY(QFile::remove(path_));
    QVERIFY(store.save_python_file_for_canvas_scene("own 3"));
    QCOMPARE(*read_file(path_), "own 3");

    PyFileStore late(folder_->filePath("late.py"), backup_);
    write_in_place(folder_->filePath("late.py"), "foreign");
    QVERIFY(!late.save_python_file_for_canvas_scene("own"));
    QVERIFY(late.canvas_scene_to_another_py("own"));  // the user has chosen this name
    QCOMPARE(*read_file(folder_->filePath("late.py")), "own");
    QCOMPARE(*read_file(backup_), "foreign");
  }

  void tells_a_failure_once_and_writes_when_it_is_over() {
    const QString folder = folder_->filePath("project");
    const QString file = folder + "/tide.py";
    const QString aside = folder_->filePath("aside");
    std::optional<FullDisk> full;
    struct Obstacle {
      std::function<void()> begin;
      std::function<void()> end;
    };
    for (const auto& [begin, end] :
         {Obstacle{[&] { full.emplace(); }, [&] { full.reset(); }},
          Obstacle{[&] { QDir().rename(folder, aside); }, [&] { QDir().rename(aside, folder); }},
          Obstacle{[&] { QFile::rename(file, aside), QDir().mkdir(file); },
                   [&] { QDir().rmdir(file), QFile::rename(aside, file); }}}) {
      QDir().mkpath(folder);
      write_in_place(file, "old");
      PyFileStore store(file, {});
      QSignalSpy failures(&store, &PyFileStore::write_failed);
      QSignalSpy successes(&store, &PyFileStore::file_written);
      QVERIFY(store.read());
      for (int failure = 1; failure <= 2; ++failure) {
        begin();
        const Result<> small = store.save_python_file_for_canvas_scene("longer than the old text");
        QTRY_COMPARE(failures.count(), failure);
        const Result<> large = store.save_python_file_for_canvas_scene(QString(100'000, 'x'));
        QTest::qWait(0);
        end();
        QVERIFY(!small && !large && !store.finish_writing());
        QVERIFY2(small.error().english.contains(file), qPrintable(small.error().english));
        QCOMPARE(failures.count(), failure);
        QCOMPARE(*read_file(file), "old");
        QVERIFY(store.save_python_file_for_canvas_scene("new"));
        QTRY_COMPARE(successes.count(), 2 * failure - 1);
        QVERIFY(store.save_python_file_for_canvas_scene("old"));
        QTRY_COMPARE(successes.count(), 2 * failure);
      }
    }
  }

  void a_missing_safety_copy_is_made_up_for() {
    write_in_place(path_, "old");
    write_in_place(folder_->filePath("backup"), "a file where the folder should be");
    PyFileStore store(path_, backup_);
    QVERIFY(store.read());
    QVERIFY(store.save_python_file_for_canvas_scene("new"));
    QVERIFY(QFile::remove(folder_->filePath("backup")));
    QVERIFY(store.save_python_file_for_canvas_scene("newer"));
    QCOMPARE(*read_file(backup_), "old");
  }

  void follows_links_data() {
    QTest::addColumn<QString>("target");
    QTest::addColumn<QString>("file");
    QTest::newRow("relative") << "code/tide.py"
                              << "code/tide.py";
    QTest::newRow("link to a link") << "code/link.py"
                                    << "code/tide.py";
    QTest::newRow("dangling") << "code/new.py"
                              << "code/new.py";
    QTest::newRow("up from a linked folder") << "linked/../tide.py"
                                             << "code/tide.py";
  }

  void follows_links() {
    QFETCH(QString, target);
    QFETCH(QString, file);
    QVERIFY(QDir(folder_->path()).mkpath("code/deep"));
    write_in_place(folder_->filePath("code/tide.py"), "old");
    const auto link = [this](const char* to, const QString& name) {
      return ::symlink(to, QFile::encodeName(folder_->filePath(name))) == 0;
    };
    QVERIFY(link("tide.py", "code/link.py") && link("code/deep", "linked"));
    QVERIFY(link(qPrintable(target), "tide.py"));

    PyFileStore store(path_, backup_);
    QCOMPARE(store.read().has_value(), file != "code/new.py");
    QVERIFY(store.save_python_file_for_canvas_scene("new"));
    QVERIFY(QFileInfo(path_).isSymLink() &&
            QFileInfo(folder_->filePath("code/link.py")).isSymLink());
    QCOMPARE(*read_file(folder_->filePath(file)), "new");
  }

  void keeps_owner_and_rights() {
    if (::geteuid() != 0) QSKIP("Only root can give a file away.");
    write_in_place(path_, "old");
    QCOMPARE(::chmod(QFile::encodeName(path_), 0640), 0);
    QCOMPARE(::chown(QFile::encodeName(path_), 65534, 100), 0);
    QVERIFY(PyFileStore(path_, backup_).canvas_scene_to_another_py("new"));
    QCOMPARE(status_of(path_).st_uid, 65534);
    QCOMPARE(status_of(path_).st_gid, 100);
    QCOMPARE(status_of(path_).st_mode & 0777, 0640);
    QCOMPARE(status_of(backup_).st_mode & 0777, 0600);

    // Another user's file in a shared folder: in a group of ours, and in one that is not.
    QCOMPARE(::chmod(QFile::encodeName(folder_->path()), 0777), 0);
    for (const auto& [old_group, group, rights] : {std::tuple(100, 100, 0676), {1, 65534, 0666}}) {
      QCOMPARE(::chmod(QFile::encodeName(path_), 0676), 0);
      QCOMPARE(::chown(QFile::encodeName(path_), 0, old_group), 0);
      const OrdinaryUser user;
      QVERIFY(PyFileStore(path_, {}).canvas_scene_to_another_py(QString::number(old_group)));
      QCOMPARE(status_of(path_).st_gid, group);
      QCOMPARE(status_of(path_).st_mode & 0777, rights);
    }
  }

  void other_programs_see_whole_files_only() {
    const QByteArray old(300'000, 'a');
    write_in_place(path_, old);
    PyFileStore store(path_, backup_);
    QVERIFY(store.read());
    std::atomic<bool> stop = false;
    std::atomic<int> halves = 0;
    std::thread reader([&] {
      while (!stop) {
        const Result<QByteArray> content = read_file(path_);
        halves += !content || content->size() != old.size() ||
                  content->count(content->front()) != old.size();
      }
    });
    for (int i = 0; i < 100; ++i) {
      store.write(QString(old.size(), QChar('a' + i % 26)));
      if (i % 3 == 0) (void)store.finish_writing();
    }
    const Result<> written = store.finish_writing();
    stop = true;
    reader.join();
    QVERIFY(written);
    QCOMPARE(halves, 0);
  }

  void another_program_that_writes_all_the_time_loses_nothing() {
    write_in_place(path_, "0\n0\n");
    std::atomic<bool> stop = false;
    std::atomic<int> lost = 0;
    std::thread other([&] {  // the second line is its own
      const QByteArray aside = QFile::encodeName(folder_->filePath("aside"));
      for (int i = 1; !stop && lost == 0; ++i) {
        const QByteArray line = '\n' + QByteArray::number(i) + '\n';
        write_in_place(aside, '0' + line);
        ::rename(aside, QFile::encodeName(path_));
        const QDeadlineTimer deadline(2000);  // ours may be there for a moment
        while (!read_file(path_).value_or({}).endsWith(line) && lost == 0)
          if (deadline.hasExpired()) ++lost;
        ::usleep(i % 20 * 100);
      }
    });
    int failures = 0;
    for (int i = 0; i < 500; ++i)
      failures += !PyFileStore::tihuan_from_start_line_to_end_line(path_, 1, 2, "own\n");
    stop = true;
    other.join();
    QCOMPARE(failures, 0);
    QCOMPARE(lost, 0);
    QFile::remove(folder_->filePath("aside"));
    QCOMPARE(QDir(folder_->path()).entryList(QDir::Files | QDir::Hidden), QStringList{"tide.py"});
  }

  void two_stores_of_one_file_notice_each_other() {
    write_in_place(path_, "old");
    QVERIFY(QFile::link(path_, folder_->filePath("link.py")));
    PyFileStore one(path_, {});
    PyFileStore other(folder_->filePath("link.py"), {});
    QVERIFY(one.read() && other.read());
    one.write("one");
    other.write("other");
    const bool one_written = one.finish_writing().has_value();
    QVERIFY(one_written != other.finish_writing().has_value());
    QCOMPARE(*read_file(path_), one_written ? "one" : "other");
  }

  void replaces_lines_data() {
    QTest::addColumn<QByteArray>("file");
    QTest::addColumn<int>("start");
    QTest::addColumn<int>("end");
    QTest::addColumn<QString>("text");
    QTest::addColumn<QByteArray>("expected");  // the same as before when refused
    const auto row = [](const char* name, const QByteArray& file, int start, int end,
                        const QString& text, const QByteArray& expected) {
      QTest::newRow(name) << file << start << end << text << expected;
    };
    row("mixed line ends", "a\r\nb\rc\nd", 2, 4, "中\n", "a\r\n中\nd");
    row("the last line", "a\nb", 2, 3, "c\n", "a\nc\n");
    row("behind the mark",
        "\xef\xbb\xbf"
        "a\nb\n",
        1, 2, "c\n",
        "\xef\xbb\xbf"
        "c\nb\n");
    row("no line ends for Python", "a\f\x1c\u2028\x0b\u0085z\nb\n", 2, 3, "c\n",
        "a\f\x1c\u2028\x0b\u0085z\nc\n");
    row("nothing: put in front", "a\nb\n", 2, 2, "c\n", "a\nc\nb\n");
    row("behind the end", "a", 2, 3, "c\n", "a");
    row("partly behind the end", "a\nb\n", 2, 4, "c\n", "a\nb\n");
    row("before the beginning", "a\n", 0, 1, "c\n", "a\n");
    row("backwards", "a\nb\n", 2, 1, "c\n", "a\nb\n");
    row("no UTF-8", "\xff\nb\n", 2, 3, "c\n", "\xff\nb\n");
  }

  void replaces_lines() {
    QFETCH(QByteArray, file);
    QFETCH(int, start);
    QFETCH(int, end);
    QFETCH(QString, text);
    QFETCH(QByteArray, expected);
    write_in_place(path_, file);
    PyFileStore store(path_, {});
    const bool readable = store.read().has_value();
    const Result<> replaced =
        PyFileStore::tihuan_from_start_line_to_end_line(path_, start, end, text);
    QCOMPARE(*read_file(path_), expected);
    QCOMPARE(replaced.has_value(), file != expected);
    // An open store takes the new text for foreign.
    QCOMPARE(store.save_python_file_for_canvas_scene("own").has_value(), readable && !replaced);
  }

  void threads_that_replace_lines_lose_none() {
    write_in_place(path_, "0\n0\n0\n0\n");
    QVERIFY(QFile::link(path_, folder_->filePath("link.py")));
    std::atomic<int> failures = 0;
    std::vector<std::thread> threads;
    for (int line = 1; line <= 4; ++line)
      threads.emplace_back([&, line, path = line % 2 ? path_ : folder_->filePath("link.py")] {
        for (int i = 1; i <= 25; ++i)
          failures += !PyFileStore::tihuan_from_start_line_to_end_line(path, line, line + 1,
                                                                       QString("%1\n").arg(i));
      });
    for (std::thread& thread : threads) thread.join();
    QCOMPARE(failures, 0);
    QCOMPARE(*read_file(path_), "25\n25\n25\n25\n");
  }

 private:
  std::unique_ptr<QTemporaryDir> folder_;
  QString path_;
  QString backup_;
};

const AddTest<PyFileStoreTest> add("py_file_store_test");
#include "py_file_store_test.moc"
