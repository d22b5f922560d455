/*
 * Tests making, copying, moving, renaming and deleting files and folders, above all that nothing
 * is overwritten, lost or left half done. Most tests build a small tree with put and link, run one
 * operation and compare what tree then tells about both places. As put writes a file's own name
 * into it, the content shows where a file came from after it has moved. Some tests need root, a
 * mounted disk or a file that hangs, and are skipped or shortened where these are not to be had.
 */
#include "base/folder_files.h"

#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QThread>
#include <filesystem>

#include "base/files.h"
#include "full_disk.h"
#include "hanging_file.h"
#include "ordinary_user.h"
#include "test_registry.h"

namespace {

// All that is in a folder: files with their content, links with the place that they name.
QStringList tree(const QString& folder) {
  QStringList found;
  // QDir::System brings broken links and pipes into the list. Links to folders are listed but not
  // entered, so a loop of links can't keep this going.
  QDirIterator entries(folder,
                       QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                       QDirIterator::Subdirectories);
  while (entries.hasNext()) {
    const QFileInfo entry(entries.next());
    const QString name = QDir(folder).relativeFilePath(entry.filePath());
    // Must come before isFile(), which follows links and would show the target's content instead.
    if (entry.isSymLink())
      found +=
          name + " -> " + std::filesystem::read_symlink(entry.filePath().toStdString()).c_str();
    else
      found += entry.isFile() ? name + ": " + *read_file(entry.filePath()) : name + '/';
  }
  // The iterator promises no order, but the lists get compared as a whole.
  found.sort();
  return found;
}

// Gives the permission bits without the file type, those of the target for a link, and -1 when
// nothing can be found.
int rights(const QString& path) {
  struct stat info;
  return ::stat(QFile::encodeName(path), &info) == 0 ? info.st_mode & 07777 : -1;
}

}  // namespace

class FolderFilesTest : public QObject {
  Q_OBJECT
 private slots:
  // Qt Test calls this before each test method. The second folder is in shared memory, usually
  // another file system than the first, so a plain rename between the two fails and a move has to
  // copy and delete.
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    other_disk_ = std::make_unique<QTemporaryDir>("/dev/shm/folder_files_test-XXXXXX");
    QVERIFY(folder_->isValid() && other_disk_->isValid());
  }

  void a_name_that_is_taken_gets_a_number() {
    // Gives the operations one common signature. The lambdas below capture nothing, which is why
    // they can become plain function pointers.
    struct Case {
      Result<QString> (*make)(const QString& folder, const QString& name);
      const char* name;
      QStringList made;
    };
    const auto file = [](const QString& folder, const QString& name) {
      return make_file(folder, name, "new\n");
    };
    const auto copy = [](const QString& folder, const QString& name) {
      return copy_path(folder + '/' + name, folder);
    };
    const auto cut = [](const QString& folder, const QString& name) {
      return move_path(folder + '/' + name, folder);
    };
    // New files and folders are numbered with _1, copied and moved ones with -1, before the
    // extension. A folder has no extension (v.1 becomes v.1_1), nor has a name that only begins
    // with a dot (.env becomes .env-1). The order of the cases counts, since all work in one
    // folder: "file/" takes file_1, so the folder "file" gets file_2, and the moved a.tar.gz gets
    // -2 because a copy already has -1.
    for (const auto& [make, name, made] : std::initializer_list<Case>{
             {file, "new_canvas.py", {"new_canvas.py", "new_canvas_1.py", "new_canvas_2.py"}},
             {file, "notes", {"notes", "notes_1"}},
             {file, "a.b.c", {"a.b.c", "a.b_1.c"}},
             {file, "file/", {"file_1"}},
             {make_folder, "v.1", {"v.1", "v.1_1"}},
             {make_folder, "file", {"file_2"}},
             {make_folder, "x/y/z", {"x/y/z", "x/y/z_1"}},
             {file, "x/y/z.py", {"x/y/z.py"}},
             {copy, "new_canvas.py", {"new_canvas-1.py", "new_canvas-2.py"}},
             {copy, "v.1", {"v.1-1", "v.1-2"}},
             {copy, ".env", {".env-1"}},
             {copy, "a.tar.gz", {"a.tar-1.gz"}},
             {cut, "a.tar.gz", {"a.tar-2.gz"}},
             {cut, "v.1", {"v.1-3"}},
         }) {
      // Runs again for each case and only writes what is missing, such as the a.tar.gz that a case
      // before has moved away.
      for (const char* existing : {"file", ".env", "a.tar.gz"}) put(existing);
      for (const QString& expected : made) {
        const Result<QString> new_path = make(folder_->path(), name);
        QVERIFY2(new_path, name);
        QCOMPARE(*new_path, path(expected));
        QVERIFY(QFileInfo::exists(*new_path));
      }
    }
    QCOMPARE(*read_file(path("notes_1")), "new\n");
    QCOMPARE(*read_file(path("file")), "file");
    // A move into the folder where something already is still renames it: v.1 is now v.1-3.
    QVERIFY(!QFileInfo::exists(path("v.1")));
  }

  void nobody_overwrites_what_others_make_at_the_same_time() {
    const int count = 8;
    std::vector<std::unique_ptr<QThread>> threads;
    for (int i = 0; i < count; ++i) {
      // Each thread has a folder of its own, whose path is also the content of its files. That
      // tells later who wrote which file.
      const QString own = path(QString::number(i));
      for (const char* name : {"/cut.py", "/copied.py"}) {
        QVERIFY(QDir().mkpath(own));
        QVERIFY(write_file(own + name, own.toUtf8()));
      }
      threads.emplace_back(QThread::create([this, own] {
        // All threads want the same names at once, so looking for a free name and then taking it
        // in a second step would lose files here.
        for (int time = 0; time < 20; ++time)
          if (!copy_path(own + "/copied.py", folder_->path()) ||
              !make_file(folder_->path(), "copied.py", own.toUtf8()))
            qFatal("no copy");
        if (!move_path(own + "/cut.py", folder_->path())) qFatal("not moved");
      }));
    }
    for (const auto& thread : threads) thread->start();
    for (const auto& thread : threads) thread->wait();
    QMap<QByteArray, int> contents;
    // Counts only the files directly in the shared folder; the originals in the threads' own
    // folders are left out.
    for (const QFileInfo& file : QDir(folder_->path()).entryInfoList(QDir::Files))
      ++contents[*read_file(file.filePath())];
    // Each thread leaves 20 copies, 20 new files and one moved file, 41 in all. One overwritten
    // file would make a number smaller.
    QCOMPARE(contents.values(), QList<int>(count, 41));
  }

  void a_copy_has_all_that_belongs_to_a_folder() {
    put("data/.hidden/a.py");
    put("data/run.sh", 0750);
    put("data/key", 0400);
    put("elsewhere/b.py");
    // The byte e9 alone is not UTF-8, so a QString can't hold this name. The folder is made, and
    // later removed, with plain system calls on bytes.
    const QByteArray no_text = "/caf\xe9";  // an old archive can bring such names
    QVERIFY(::mkdir(path("data").toUtf8() + no_text, 0700) == 0);
    link("../elsewhere", "data/linked");
    link("run.sh", "data/linked.sh");
    link("nowhere", "data/broken");
    // This link and the two after it lead to the folder that holds them, to data, and to a folder
    // above data. Following them would copy without end, so the copy is expected to leave them
    // out.
    link(".", "data/.hidden/loop");
    link("..", "data/.hidden/data");
    link("../..", "data/around");
    const QDateTime time = QDateTime::fromSecsSinceEpoch(1'000'000'000);
    QFile script(path("data/run.sh"));
    QVERIFY(script.open(QIODevice::ReadWrite) &&
            script.setFileTime(time, QFileDevice::FileModificationTime));
    script.close();

    const Result<QString> copy = copy_path(path("data"), folder_->path());
    QVERIFY(copy);
    // rmdir only succeeds on a folder that exists, so this also proves that the copy had it. It
    // has to go before the trees are compared, as the expected list doesn't name it.
    for (const QString& folder : {path("data"), *copy})  // what the toolkit could not remove
      QCOMPARE(::rmdir(folder.toUtf8() + no_text), 0);
    // Links to things outside or beside become what they name: linked is now a real folder and
    // linked.sh a file. Only the broken link stays a link.
    const QStringList expected{".hidden/",
                               ".hidden/a.py: data/.hidden/a.py",
                               "broken -> nowhere",
                               "key: data/key",
                               "linked.sh: data/run.sh",
                               "linked/",
                               "linked/b.py: elsewhere/b.py",
                               "run.sh: data/run.sh"};
    QCOMPARE(tree(*copy), expected);
    QCOMPARE(rights(*copy + "/run.sh"), 0750);
    QCOMPARE(rights(*copy + "/key"), 0400);
    QCOMPARE(QFileInfo(*copy + "/run.sh").lastModified(), time);
  }

  void moves_to_another_disk() {
    put("data/a.py");
    put("data/sub/b.py", 0400);
    // Unlike a copy, a move keeps links as links, even one that leads upwards: tree shows "sub/up
    // -> .." before and after.
    link("..", "data/sub/up");
    const QStringList before = tree(path("data"));
    const Result<QString> moved = move_path(path("data"), other_disk_->path());
    QVERIFY(moved);
    QCOMPARE(tree(*moved), before);
    QCOMPARE(tree(folder_->path()), QStringList());
    // Looks for hidden entries as well, so a helper folder left behind by the move would be
    // noticed.
    QCOMPARE(QDir(other_disk_->path()).entryList(QDir::AllEntries | QDir::Hidden),
             QStringList({".", "..", "data"}));
  }

  void read_only_folders_move_to_another_disk_without_a_rest() {
    // Only root can give files to another user and then act as one. Root itself would not be
    // stopped by the missing write permission.
    if (::geteuid() != 0) QSKIP("needs another user's rights");
    put("data/a.py");
    put("data/read_only/b.py");
    const QStringList before = tree(path("data"));
    for (const QString& each : {folder_->path(), other_disk_->path(), path("data"),
                                path("data/read_only"), path("data/read_only/b.py")})
      QCOMPARE(::chown(QFile::encodeName(each), 65534, 65534), 0);
    // Without the right to write, a folder's entries can't be deleted, not even by its owner. The
    // move has to get past this to leave no rest of the source.
    QCOMPARE(::chmod(QFile::encodeName(path("data/read_only")), 0555), 0);
    // OrdinaryUser lives only inside the lambda, so the checks below run with the test's own
    // rights again.
    const Result<QString> moved = [this] {
      const OrdinaryUser somebody;
      return move_path(path("data"), other_disk_->path());
    }();
    QVERIFY(moved);
    QCOMPARE(tree(*moved), before);
    QCOMPARE(tree(folder_->path()), QStringList());
  }

  void what_others_write_during_a_move_is_not_lost() {
    put("data/a.py");
    // Holds up the move while it reads a.py, which leaves time to change the source in the middle
    // of it.
    auto hanging = std::make_unique<HangingFile>(path("data/a.py"));
    if (!*hanging) QSKIP("no file can be made to hang here");
    std::optional<Result<QString>> moved;
    const std::unique_ptr<QThread> thread(
        QThread::create([&] { moved = move_path(path("data"), other_disk_->path()); }));
    thread->start();
    // Waits until the copy on the other disk has begun: the first entry is a helper folder, the
    // second its "item". value(1) gives an empty text as long as there is none.
    QTRY_VERIFY(tree(other_disk_->path()).value(1).endsWith("/item/"));  // begun
    // Must be written before the hanging file is let go, or the move could be over already.
    put("data/new.py");
    hanging.reset();
    QVERIFY(thread->wait());
    // moved is set by the thread and may only be read after wait. Deleting the source would have
    // taken new.py with it, so the move has to give up, keep the source and clear the other disk.
    QVERIFY(!*moved);
    QVERIFY(moved->error().english.contains("was changed while it was moved"));
    QCOMPARE(tree(folder_->path()),
             QStringList({"data/", "data/a.py: data/a.py", "data/new.py: data/new.py"}));
    QCOMPARE(tree(other_disk_->path()), QStringList());
  }

  void what_fails_leaves_all_as_it_was() {
    put("data/large.py");
    put("data/inner/a.py");
    put("private/key", 0600);
    put("pipes/a.py");
    // Opening a pipe for reading would wait for a writer, so a copy has to report it instead.
    QCOMPARE(::mkfifo(QFile::encodeName(path("pipes/pipe")), 0600), 0);
    link("data", "linked");
    // The system's plain rename would silently replace an empty folder with another one. Here that
    // has to fail with "File exists".
    QVERIFY(QDir().mkpath(path("empty")));
    const QString elsewhere = other_disk_->path();
    // Takes 3 bytes for each character, 270 in all, where Linux file systems usually allow 255.
    const QString too_long(90, u'中');
    // Has 83 * 3 + 3 = 252 bytes. That is below 255, but still expected to be refused.
    const QString too_long_to_save = QString(83, u'中') + ".py";

    // The reason is a part of the English message that is expected. The operation is kept as a
    // function, since it may run only after the rights are set and the trees noted.
    struct Case {
      const char* reason;
      std::function<Result<QString>()> run;
    };
    // Wraps another operation: the user is changed just while it runs, and the result is checked
    // with the former rights. on_a_full_disk does the same with the disk.
    const auto as_somebody = [](const auto& run) {
      return [run] {
        const OrdinaryUser somebody;
        return run();
      };
    };
    const auto on_a_full_disk = [](const auto& run) {
      return [run] {
        const FullDisk full;
        return run();
      };
    };
    const auto rename = [this](const QString& name) {
      return [this, name] { return rename_path(path("data"), name); };
    };
    const auto file = [this](const QString& name) {
      return [this, name] { return make_file(folder_->path(), name, "more than ten bytes"); };
    };
    const auto folder = [this](const QString& name) {
      return [this, name] { return make_folder(folder_->path(), name); };
    };
    const auto copy = [this](const char* name, const QString& place) {
      return [this, name, place] { return copy_path(path(name), place); };
    };
    const auto move = [this](const char* name, const QString& place) {
      return [this, name, place] { return move_path(path(name), place); };
    };
    // The cases share one set of files, which works because each has to leave it unchanged.
    // "linked" names data, so copying it into data/inner, or moving data into linked/inner, means
    // putting data into itself although the paths look different.
    QList<Case> cases{
        {"is not a name", rename("../x")},
        {"is not a name", rename("/x")},
        {"is not a name", rename("..")},
        {"is not a name", rename("  ")},
        {"is not a name", file("  ")},
        {"is not a name", folder("a/ /b")},
        {"Unable to rename: File exists", rename("empty")},
        {"Unable to rename: File exists", rename("linked")},
        {"File name too long", rename(too_long)},
        {"File name too long", rename(too_long_to_save)},
        {"is not in the folder", file("../x.py")},
        {"is not in the folder", file("/x.py")},
        {"is not in the folder", file(".")},
        {"is not in the folder", folder("a/../..")},
        {"missing/x.py: No such file", file("missing/x.py")},
        {"No such file", [this] { return make_folder(path("missing"), "x/y"); }},
        {"File name too long", file(too_long)},
        {"File name too long", file(too_long_to_save)},
        {"File name too long", folder(too_long)},
        {"File too large", on_a_full_disk(file("x.py"))},
        {"put into itself", copy("data", path("data"))},
        {"put into itself", copy("linked", path("data/inner/a.py"))},
        {"put into itself", move("data", path("linked/inner"))},
        {"No such file", copy("missing", elsewhere)},
        {"No such file", move("missing", elsewhere)},
        {"No such file", copy("data", path("missing"))},
        {"pipes/pipe: ", copy("pipes", elsewhere)},
        {"File too large", on_a_full_disk(copy("data", elsewhere))},
        {"File too large", on_a_full_disk(move("data", elsewhere))},
    };
    if (::geteuid() == 0)
      cases += {
          {"private/key: Permission denied", as_somebody(copy("private", elsewhere))},
          {"Permission denied", as_somebody(move("data", elsewhere))},
          {"Permission denied", as_somebody([this] { return move_to_trash(path("data")); })},
      };
    // A QTemporaryDir is open to its owner only. Now others can enter and read this folder but not
    // change it, and can write to the other one. So the private copy fails at its key, and the
    // move because the source can't be taken away.
    QCOMPARE(::chmod(QFile::encodeName(folder_->path()), 0755), 0);
    QCOMPARE(::chmod(QFile::encodeName(elsewhere), 0777), 0);
    const QStringList before = tree(folder_->path());
    for (const Case& each : cases) {
      const Result<QString> result = each.run();
      QVERIFY2(!result, each.reason);
      QVERIFY2(result.error().english.contains(each.reason), qPrintable(result.error().english));
      // Parts of the system's English message may not turn up in the Chinese one.
      static const QRegularExpression untranslated("exists|too long");
      QVERIFY(!result.error().chinese.contains(untranslated));
      QCOMPARE(tree(folder_->path()), before);
      QCOMPARE(tree(elsewhere), QStringList());
    }
  }

  void renames() {
    put("a.py");
    put("data/b.py");
    QCOMPARE(*rename_path(path("a.py"), " a b.py"), path(" a b.py"));
    QCOMPARE(*rename_path(path("data"), "中文"), path("中文"));
    // The same name again is a success, not a "File exists". The leading space above stays part of
    // the name.
    QCOMPARE(*rename_path(path("中文"), "中文"), path("中文"));
    QCOMPARE(tree(folder_->path()),
             QStringList({" a b.py: a.py", "中文/", "中文/b.py: data/b.py"}));
  }

  void what_is_deleted_is_in_the_trash() {
    const QString trash =
        QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash";
    put("a.py");
    put("data/b.py");
    link("nowhere", "broken");
    // Only the link may go to the trash, never the folder that it names.
    link("/", "root");
    for (const char* name : {"a.py", "data", "broken", "root"}) {
      QVERIFY(move_to_trash(path(name)));
      // The trash keeps the thing itself in files and a note of its old path in info, both under
      // the same name.
      const QByteArray info = *read_file(trash + "/info/" + name + ".trashinfo");
      QVERIFY2(info.contains('/' + QByteArray(name) + '\n'), info);
    }
    // With 82 * 3 + 3 = 249 bytes the name itself fits into 255, but ".trashinfo" would make it
    // 259. So the file is stored as "long name", and only the note tells its real name,
    // percent-encoded.
    const QString long_name = QString(82, u'中') + ".py";  // no room for the end of the note's name
    QVERIFY(write_file(path(long_name), "long"));
    QVERIFY(move_to_trash(path(long_name)));
    QVERIFY(read_file(trash + "/info/long name.trashinfo")
                ->contains(QUrl::toPercentEncoding(long_name)));
    QCOMPARE(tree(folder_->path()), QStringList());
    // Compares the whole trash, so it has to be empty when this test begins.
    QCOMPARE(tree(trash + "/files"),
             QStringList({"a.py: a.py", "broken -> nowhere", "data/", "data/b.py: data/b.py",
                          "long name: long", "root -> /"}));
  }

  void another_disk_has_a_trash_of_its_own() {
    const QByteArray disk = QFile::encodeName(path("disk"));
    QVERIFY(QDir().mkpath(path("disk")));
    // Mounting needs special rights; without them the test is skipped, not failed.
    if (::mount("none", disk, "tmpfs", 0, "size=1m") != 0) QSKIP("no disk can be mounted here");
    // Runs on each way out, also after a failed check. MNT_DETACH takes the disk off even while
    // something on it is in use, so that the temporary folder can be removed afterwards.
    const auto unmount = qScopeGuard([&disk] { ::umount2(disk, MNT_DETACH); });
    put("disk/data/a.py");
    QVERIFY(move_to_trash(path("disk/data/a.py")));
    // The trash is in the top folder of the disk, with the user's number in its name, and only
    // that user may open it.
    const QString trash = path("disk/.Trash-" + QString::number(::geteuid()));
    QCOMPARE(rights(trash), 0700);
    QCOMPARE(tree(trash + "/files"), QStringList("a.py: disk/data/a.py"));
    // On such a disk the note holds the path from the disk's top folder, data/a.py, not the full
    // one.
    QVERIFY(read_file(trash + "/info/a.py.trashinfo")->contains("\nPath=data/a.py\n"));
  }

 private:
  QString path(const QString& name) const { return folder_->filePath(name); }
  // Holds its own name.
  void put(const QString& name, int mode = 0644) {
    QVERIFY(QDir().mkpath(QFileInfo(path(name)).path()));
    // Leaves a file that exists as it is; only its rights are set again.
    QVERIFY(QFileInfo::exists(path(name)) || write_file(path(name), name.toUtf8()));
    QCOMPARE(::chmod(QFile::encodeName(path(name)), mode), 0);
  }

  // The target is stored as written and counts from the folder of the link: "../elsewhere" in
  // data/linked means elsewhere beside data.
  void link(const char* target, const char* name) {
    QCOMPARE(::symlink(target, QFile::encodeName(path(name))), 0);
  }

  std::unique_ptr<QTemporaryDir> folder_;
  std::unique_ptr<QTemporaryDir> other_disk_;
};

const AddTest<FolderFilesTest> add("folder_files_test");
#include "folder_files_test.moc"
