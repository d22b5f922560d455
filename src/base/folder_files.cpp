/*
 * Creates, copies, moves, renames and trashes files and folders without replacing anything. A new
 * name is first taken with an empty placeholder, and the finished item is then renamed over it;
 * where numbering is wanted, a taken name leads to the next number. Copies grow in a hidden folder
 * beside their destination. A move is a plain rename unless it crosses disks, where it becomes a
 * checked copy followed by the removal of the original. System errors travel as errno values and
 * become bilingual messages near the end.
 */
#include "base/folder_files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDateTime>
#include <QDir>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QTemporaryDir>
#include <QUrl>
#include <cerrno>
#include <filesystem>
#include <vector>

#include "base/error_log.h"
#include "base/files.h"
#include "base/paths.h"
#include "base/python_text.h"

namespace {

using Path = std::filesystem::path;  // names on disk need not be text

Path native(const QString& path) { return QFile::encodeName(path).toStdString(); }

// The toolkit has no translation for these.
UiText reason_of(int error) {
  if (error == EEXIST) return ui_text("File exists", "该名称已存在");
  if (error == ENAMETOOLONG) return ui_text("File name too long", "名称过长");
  return {qt_error_string(error), qt_error_string(error)};
}

Error failed(const UiText& sentence, const QString& path, int error) {
  const auto& [english, chinese] = reason_of(error);
  return {{sentence.english.arg(path, english), sentence.chinese.arg(path, chinese)}};
}

Error could_not_create(const QString& path, int error) {
  return failed(ui_text("Could not create %1: %2", "无法创建 %1：%2"), path, error);
}

Error could_not_move(const QString& path, int error) {
  return failed(ui_text("Could not move %1: %2", "无法移动 %1：%2"), path, error);
}

Error could_not_copy(const Path& path, int error) {
  return failed(ui_text("Could not copy %1: %2", "无法复制 %1：%2"),
                QFile::decodeName(path.c_str()), error);
}

// Counted in encoded bytes, not characters: 100 Chinese characters are 300 bytes in UTF-8.
bool is_too_long(const QString& name) { return QFile::encodeName(name).size() > longest_file_name; }

// A place that doesn't exist is taken for a folder and returned unchanged.
QString folder_at(const QString& place) {
  return QFileInfo(place).isFile() ? QFileInfo(place).path() : place;
}

// Wherever links lead.
bool is_inside(const Path& path, const Path& folder) {
  // Compares whole path components, so /a/bc is not inside /a/b, while a folder is inside itself.
  // A folder that can't be resolved gives an empty path, which would match everything and is
  // therefore refused.
  std::error_code error;
  const Path inner = canonical(path, error);
  const Path outer = canonical(folder, error);
  return !outer.empty() &&
         std::mismatch(outer.begin(), outer.end(), inner.begin(), inner.end()).first == outer.end();
}

// Makes an empty file or folder, so that nobody else takes the name. Like the next functions, gives
// 0 or the number of the error.
int take_name(const Path& path, bool is_folder) {
  // Both calls fail with EEXIST when anything has the name, even a dead link, so testing and
  // taking are a single step.
  if (is_folder) return ::mkdir(path.c_str(), 0777) == 0 ? 0 : errno;
  const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  return file >= 0 && ::close(file) == 0 ? 0 : errno;
}

int rename_to(const Path& from, const Path& to) {
  std::error_code error;
  // A rename silently replaces an existing file, so the target must be our own placeholder. It has
  // to be of the same kind, because a folder can only replace an empty folder and a file only a
  // file. A link to a folder counts as a file here.
  if (const int taken = take_name(to, is_directory(symlink_status(from, error)))) return taken;
  rename(from, to, error);
  std::error_code ignored;
  // After a failed rename the placeholder would otherwise keep the name occupied.
  if (error) remove(to, ignored);
  return error.value();
}

int write_all(int file, const char* bytes, ssize_t size) {
  // A write may take less than it was given, so the rest is offered again.
  while (size > 0) {
    const ssize_t written = ::write(file, bytes, size);
    if (written < 0) return errno;
    bytes += written;
    size -= written;
  }
  return 0;
}

int copy_content(int from, int to, const StopFlag& is_stopped) {
  std::vector<char> block(1 << 20);
  // The flag is looked at before each block of 1 MiB, so that even a huge file can be stopped
  // midway.
  while (!is_stopped) {
    const ssize_t size = ::read(from, block.data(), block.size());
    if (size <= 0) return size < 0 ? errno : 0;
    if (const int error = write_all(to, block.data(), size)) return error;
  }
  return ECANCELED;
}

struct NewPath {
  QString path;
  int error = 0;
};

// Tries the path itself and then a-1.py, a-2.py and so on, until `take` finds one free.
NewPath get_non_conflicting_path(const QString& path, bool is_folder, QChar separator,
                                 const std::function<int(const Path&)>& take) {
  // A folder has no extension: v1.2 becomes v1.2-1 and not v1-1.2.
  const auto [stem, extension] = is_folder ? std::pair(path, QString()) : split_extension(path);
  NewPath tried{path};
  // Ends at success or at an error other than EEXIST, with the last path tried kept for the
  // message. Each number is put on the original stem, so a-1.py is followed by a-2.py and not by
  // a-1-1.py.
  for (int number = 1; (tried.error = take(native(tried.path))) == EEXIST; ++number)
    tried.path = stem + separator + QString::number(number) + extension;
  return tried;
}

NewPath move_to_free_path(const Path& from, const QString& new_path) {
  std::error_code error;
  return get_non_conflicting_path(new_path, is_directory(symlink_status(from, error)), '-',
                                  [&from](const Path& to) { return rename_to(from, to); });
}

NewPath take_free_path(const QString& path, bool is_folder) {
  return get_non_conflicting_path(
      path, is_folder, '_', [is_folder](const Path& free) { return take_name(free, is_folder); });
}

// Copies a file, or a folder with all that is in it.
class TreeCopy {
 public:
  // Into this folder. A copy that replaces its original keeps the links and is on disk when it is
  // finished.
  TreeCopy(const Path& folder, bool replaces_original, const StopFlag& is_stopped)
      : folders_{folder}, replaces_original_(replaces_original), is_stopped_(is_stopped) {}

  // Calls itself through copy_folder() for everything in a folder. The first failure ends the
  // whole copy; what exists by then is left for the caller to remove.
  Result<> copy(const Path& from, const Path& to);
  // Nobody has written to the original since it was copied.
  bool is_up_to_date() const;

 private:
  Result<> copy_folder(const Path& from, const Path& to);
  int copy_file(const Path& from, const Path& to) const;
  bool leads_back(const Path& link) const;

  std::vector<Path> folders_;  // that are being copied or get the copy
  std::vector<std::pair<Path, std::filesystem::file_time_type>> times_;  // when it is replaced
  const bool replaces_original_;
  const StopFlag& is_stopped_;
};

Result<> TreeCopy::copy(const Path& from, const Path& to) {
  if (is_stopped_) return Error{};
  std::error_code error;
  // This follows a link to its target, while symlink_status() below looks at the link itself.
  const std::filesystem::file_status status = std::filesystem::status(from, error);
  if (is_symlink(symlink_status(from, error))) {
    // A dead link has no content to copy, so it stays a link even in a plain copy.
    if (replaces_original_ || !exists(status)) {
      copy_symlink(from, to, error);
      return error ? could_not_copy(from, error.value()) : Result<>();
    }
    // Left out without an error, so the rest of the folder is still copied.
    if (is_directory(status) && leads_back(from)) return {};
  }
  // Read before the content, so that a write during the copy leaves a different time for
  // is_up_to_date() to find.
  const std::filesystem::file_time_type time = last_write_time(from, error);
  if (replaces_original_) times_.emplace_back(from, time);
  if (is_directory(status)) {
    if (const Result<> copied = copy_folder(from, to); !copied) return copied;
  } else {
    const bool is_special = exists(status) && !is_regular_file(status);  // a pipe would never end
    if (const int failure = is_special ? ENOTSUP : copy_file(from, to))
      return could_not_copy(from, failure);
  }
  // Set last, since filling a folder changes its time. A failure here doesn't spoil the copy.
  last_write_time(to, time, error);
  return {};
}

// An original that has disappeared counts as changed, because its time can't be read. For a plain
// copy the list is empty and the answer is true.
bool TreeCopy::is_up_to_date() const {
  return std::ranges::all_of(times_, [](const auto& copied) {
    std::error_code error;
    return last_write_time(copied.first, error) == copied.second;
  });
}

Result<> TreeCopy::copy_folder(const Path& from, const Path& to) {
  std::error_code error;
  // An existing folder makes this return false without setting an error, hence the EEXIST.
  if (!create_directory(to, error)) return could_not_copy(from, error ? error.value() : EEXIST);
  // While its entries are copied, the folder is listed for leads_back().
  folders_.push_back(from);
  std::filesystem::directory_iterator entry(from, error);
  for (; !error && entry != end(entry); entry.increment(error))
    if (const Result<> copied = copy(*entry, to / entry->path().filename()); !copied) return copied;
  folders_.pop_back();
  if (error) return could_not_copy(from, error.value());
  using std::filesystem::perms;
  // Only now, since a read-only folder would take no entries. The owner keeps the right to write
  // because the copy is still to be moved, which the system can refuse for a folder that its owner
  // can't write to.
  permissions(to, status(from, error).permissions() | perms::owner_write, error);
  return {};
}

int TreeCopy::copy_file(const Path& from, const Path& to) const {
  const int source = ::open(from.c_str(), O_RDONLY | O_CLOEXEC);
  if (source < 0) return errno;
  const auto close_source = qScopeGuard([source] { ::close(source); });
  // Private until the content is complete; the rights of the original follow afterwards.
  const int target = ::open(to.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (target < 0) return errno;
  int error = copy_content(source, target, is_stopped_);
  struct stat info;
  if (::fstat(source, &info) == 0)
    ::fchmod(target, info.st_mode & 0777);  // some disks know no rights
  // The original is removed after this copy, so the data must have reached the disk. EINVAL comes
  // from file systems that can't sync and is no failure.
  if (!error && replaces_original_ && ::fsync(target) != 0 && errno != EINVAL) error = errno;
  // Closing can bring up a late write error, but an earlier error takes precedence.
  return ::close(target) != 0 && !error ? errno : error;
}

// A link to a folder around it would be copied without end.
bool TreeCopy::leads_back(const Path& link) const {
  // While /a/b is copied, a link in it to /a is skipped, because /a/b lies inside /a. The
  // destination folder is in the list as well, so no link can pull the growing copy into itself.
  return std::any_of(folders_.begin(), folders_.end(),
                     [&link](const Path& folder) { return is_inside(folder, link); });
}

// Beside the user's files, for one of them that is on its way. What is left in it goes with it.
class HiddenFolder {
 public:
  explicit HiddenFolder(const QString& parent)
      : parent_(parent), folder_(parent + "/.moving-XXXXXX") {}
  ~HiddenFolder() {
    if (!folder_.isValid()) return;
    std::error_code error;
    const Path path = native(folder_.path());
    // From a read-only folder nothing can be removed.
    std::filesystem::recursive_directory_iterator entry(path, error);
    // Rights are widened before increment() steps into a folder. Links are passed over, so nothing
    // outside is changed.
    for (; !error && entry != end(entry); entry.increment(error))
      if (is_directory(entry->symlink_status(error)))
        permissions(*entry, std::filesystem::perms::owner_all, error);
    remove_all(path, error);
    if (error)
      log_error("Could not remove " + folder_.path() + ": " + qt_error_string(error.value()));
  }
  // The name is fixed, since each object has a folder of its own and holds one item.
  Result<Path> place() const {
    if (folder_.isValid()) return native(folder_.filePath("item"));
    return Error{ui_text("Could not write to %1: %2", "无法写入 %1：%2")
                     .arg(parent_, folder_.errorString())};
  }

 private:
  const QString parent_;
  const QTemporaryDir folder_;
};

// Nobody sees half a copy.
Result<QString> copy_to(const QString& path, const QString& new_path, bool replaces_original,
                        const StopFlag& is_stopped) {
  const QString folder = QFileInfo(new_path).path();
  // In the destination's folder, so that the last step is a rename on one disk. Each early return
  // below lets the destructor remove the unfinished copy.
  const HiddenFolder hidden(folder);
  const Result<Path> copy = hidden.place();
  if (!copy) return Error{copy.error()};
  TreeCopy tree(native(folder), replaces_original, is_stopped);
  const Result<> copied = tree.copy(native(path), *copy);
  // Asked first, so that stopping gives the empty error and no message about ECANCELED.
  if (is_stopped) return Error{};
  if (!copied) return Error{copied.error()};
  if (!tree.is_up_to_date())
    return Error{ui_text("%1 was changed while it was moved, and stays where it is.",
                         "%1 在移动过程中被更改，仍留在原处。")
                     .arg(path)};
  const auto [made, error] = move_to_free_path(*copy, new_path);
  if (error) return could_not_create(made, error);
  return made;
}

Result<QString> move_to_other_disk(const QString& path, const QString& new_path,
                                   const StopFlag& is_stopped) {
  // Made before the copy, so that a folder that can't be written to is noticed before the long
  // work. After success the original lies in here and is deleted with it on return.
  const HiddenFolder hidden(QFileInfo(path).path());
  const Result<Path> old = hidden.place();
  if (!old) return Error{old.error()};
  const Result<QString> copy = copy_to(path, new_path, true, is_stopped);
  if (!copy) return copy;
  std::error_code error;
  rename(native(path), *old, error);  // all at once, since half of it could not be put back
  if (!error) return copy;
  std::error_code ignored;
  // The original could not be taken away, so the copy goes, and the item doesn't end up in both
  // places.
  remove_all(native(*copy), ignored);
  return could_not_move(path, error.value());
}

// What is there keeps its name. A link can move into the folder that it leads to.
Result<QString> path_at(const QString& place, const QString& path, bool moves) {
  const QString folder = folder_at(place);
  // Refuses, for example, to put /a/b into /a/b/c. A copied link is checked by its target, since
  // the target's content is what gets copied.
  if ((moves && QFileInfo(path).isSymLink()) || !is_inside(native(folder), native(path)))
    return folder + '/' + QFileInfo(path).fileName();
  return Error{ui_text("%1 can't be put into itself.", "不能将 %1 放入其自身。").arg(path)};
}

Error is_no_name(const QString& name) {
  return {ui_text("%1 is not a name.", "%1 不是名称。").arg('"' + name + '"')};
}

// For a name that the user has typed.
Result<QString> path_below(const QString& place, const QString& name) {
  const QStringList names = name.split('/', Qt::SkipEmptyParts);
  if (std::ranges::any_of(names, is_blank)) return is_no_name(name);
  const QString folder = folder_at(place);
  // Resolves dots before the check: sub/../x.txt in /p becomes /p/x.txt, while ../x.txt becomes
  // /x.txt and is refused. An absolute name stays as it is and must lie in the folder too.
  const QString path = QDir::cleanPath(QDir(folder).filePath(name));
  if (!is_path_inside_folder(folder, path) || is_path_inside_folder(path, folder))
    return Error{ui_text("%1 is not in the folder %2.", "%1 不在文件夹 %2 中。").arg(name, folder)};
  if (is_too_long(QFileInfo(path).fileName())) return could_not_create(path, ENAMETOOLONG);
  return path;
}

Result<QString> move_to(const QString& path, const QString& new_path, const StopFlag& is_stopped) {
  const auto [moved, error] = move_to_free_path(native(path), new_path);
  // A rename can't cross file systems. The placeholder is already gone by now, so the copy looks
  // for a free name anew.
  if (error == EXDEV) return move_to_other_disk(path, new_path, is_stopped);
  if (error) return could_not_move(path, error);
  return moved;
}

// Makes it if it is missing. Others must not see what is in it.
bool is_own_folder(const QString& path) {
  const QByteArray name = QFile::encodeName(path);
  ::mkdir(name, 0700);
  struct stat info;
  // Tested after mkdir(), whose failure is normal when the folder exists. lstat() refuses a link
  // that somebody else may have put there.
  return ::lstat(name, &info) == 0 && S_ISDIR(info.st_mode) && info.st_uid == ::geteuid();
}

// The user's own or, where moving there would be copying, that of the disk.
QDir trash_for(const QStorageInfo& disk) {
  const QDir home(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash");
  home.mkpath(".");
  const QString at_top = disk.rootPath() + "/.Trash-" + QString::number(::geteuid());
  // The disks are compared first because is_own_folder() also makes the folder, which is not
  // wanted on the home disk.
  return disk != QStorageInfo(home) && is_own_folder(at_top) ? QDir(at_top) : home;
}

// For the desktop, which can bring it back.
void note_in_trash(const QDir& trash, const QString& name, const QString& old_path) {
  const QByteArray info =
      "[Trash Info]\nPath=" + QUrl::toPercentEncoding(old_path, "/") +
      "\nDeletionDate=" + QDateTime::currentDateTime().toString(Qt::ISODate).toUtf8() + '\n';
  if (const Result<> written = write_file(trash.filePath("info/" + name + ".trashinfo"), info);
      !written)
    log_error(written.error().english);  // the trash shows it all the same
}

}  // namespace

Result<QString> make_file(const QString& place, const QString& name, const QByteArray& content) {
  const Result<QString> path = path_below(place, name);
  if (!path) return path;
  // The empty file reserves the name, and write_file() then replaces it. If notes.txt is taken,
  // this gives notes_1.txt.
  const auto [made, error] = take_free_path(*path, false);
  if (error) return could_not_create(made, error);
  if (const Result<> written = write_file(made, content); !written) {
    QFile::remove(made);
    return Error{written.error()};
  }
  return made;
}

Result<QString> make_folder(const QString& place, const QString& name) {
  const Result<QString> path = path_below(place, name);
  if (!path) return path;
  // Without this, mkpath() would also make a missing place, and not just the subfolders in the
  // name.
  if (!QFileInfo(folder_at(place)).isDir()) return could_not_create(*path, ENOENT);
  QDir().mkpath(QFileInfo(*path).path());
  const auto [made, error] = take_free_path(*path, true);
  if (error) return could_not_create(made, error);
  return made;
}

Result<QString> copy_path(const QString& path, const QString& place, const StopFlag& is_stopped) {
  const Result<QString> new_path = path_at(place, path, false);
  return new_path ? copy_to(path, *new_path, false, is_stopped) : new_path;
}

Result<QString> move_path(const QString& path, const QString& place, const StopFlag& is_stopped) {
  const Result<QString> new_path = path_at(place, path, true);
  return new_path ? move_to(path, *new_path, is_stopped) : new_path;
}

Result<QString> rename_path(const QString& path, const QString& new_name) {
  // Otherwise the item would find its own name taken and fail with EEXIST.
  if (new_name == QFileInfo(path).fileName()) return path;
  if (new_name.contains('/') || new_name == "." || new_name == ".." || is_blank(new_name))
    return is_no_name(new_name);
  const QString new_path = QFileInfo(path).path() + '/' + new_name;
  const int error =
      is_too_long(new_name) ? ENAMETOOLONG : rename_to(native(path), native(new_path));
  if (!error) return new_path;
  const auto& [english, chinese] = reason_of(error);
  return Error{"Unable to rename: " + english, "无法重命名：" + chinese};
}

// The toolkit's own tries for ever on Linux where it can't make its note, for example because of a
// long name.
Result<QString> move_to_trash(const QString& path, const StopFlag& is_stopped) {
#ifdef Q_OS_MACOS
  if (QFile::moveToTrash(path)) return QString();
#endif
  const QFileInfo file(path);
  // Asked for the parent folder, so that a link counts for the disk it stands on and not for that
  // of its target.
  const QStorageInfo disk(file.path());
  const QDir trash = trash_for(disk);
  if (!trash.mkpath("files") || !trash.mkpath("info"))
    return could_not_create(trash.filePath("info"), EACCES);
  const Result<QString> place = path_at(trash.filePath("files"), path, true);
  if (!place) return place;
  // Leaves 15 bytes for a number and the extension of the note. A longer name is stored as "long
  // name", and the note keeps the real one.
  const bool has_room = !is_too_long(file.fileName() + "-1000.trashinfo");
  const Result<QString> moved =
      move_to(path, has_room ? *place : trash.filePath("files/long name"), is_stopped);
  if (!moved) return moved;
  // Only the parent is resolved, so a trashed link is noted under its own path.
  QString old_path = QFileInfo(file.path()).canonicalFilePath() + '/' + file.fileName();
  // The trash of another disk notes paths from the top of that disk: /mnt/usb/a.txt is noted as
  // a.txt when the disk is mounted at /mnt/usb.
  if (trash.dirName() != "Trash") old_path = QDir(disk.rootPath()).relativeFilePath(old_path);
  // The name after the move, since it may have got a number and the note must match it.
  note_in_trash(trash, QFileInfo(*moved).fileName(), old_path);
  return QString();
}
