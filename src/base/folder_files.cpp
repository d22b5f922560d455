#include "base/folder_files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDateTime>
#include <QDir>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QUrl>
#include <cerrno>
#include <filesystem>
#include <vector>

#include "base/error_log.h"
#include "base/files.h"
#include "base/paths.h"

namespace {

using Path = std::filesystem::path;  // names on disk need not be text

// File systems take 255 bytes, and while a file is written its name has 7 more.
constexpr int longest_name = 255 - 7;

Path native(const QString& path) { return QFile::encodeName(path).toStdString(); }

Error failed(const UiText& sentence, const QString& path, int error) {
  return {sentence.arg(path, qt_error_string(error))};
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

bool is_too_long(const QString& name) { return QFile::encodeName(name).size() > longest_name; }

QString folder_at(const QString& place) {
  return QFileInfo(place).isFile() ? QFileInfo(place).path() : place;
}

// Wherever links lead.
bool is_inside(const Path& path, const Path& folder) {
  std::error_code error;
  const Path inner = canonical(path, error);
  const Path outer = canonical(folder, error);
  return !outer.empty() &&
         std::mismatch(outer.begin(), outer.end(), inner.begin(), inner.end()).first == outer.end();
}

// Makes an empty file or folder, so that nobody else takes the name. Like the next functions, gives
// 0 or the number of the error.
int take_name(const Path& path, bool is_folder) {
  if (is_folder) return ::mkdir(path.c_str(), 0777) == 0 ? 0 : errno;
  const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  return file >= 0 && ::close(file) == 0 ? 0 : errno;
}

int rename_to(const Path& from, const Path& to) {
  std::error_code error;
  if (const int taken = take_name(to, is_directory(symlink_status(from, error)))) return taken;
  rename(from, to, error);
  std::error_code ignored;
  if (error) remove(to, ignored);
  return error.value();
}

int write_all(int file, const char* bytes, ssize_t size) {
  while (size > 0) {
    const ssize_t written = ::write(file, bytes, size);
    if (written < 0) return errno;
    bytes += written;
    size -= written;
  }
  return 0;
}

int copy_content(int from, int to) {
  std::vector<char> block(1 << 20);
  for (;;) {
    const ssize_t size = ::read(from, block.data(), block.size());
    if (size <= 0) return size < 0 ? errno : 0;
    if (const int error = write_all(to, block.data(), size)) return error;
  }
}

struct NewPath {
  QString path;
  int error = 0;
};

// Tries the path itself and then a-1.py, a-2.py and so on, until `take` finds one free.
NewPath get_non_conflicting_path(const QString& path, bool is_folder, QChar separator,
                                 const std::function<int(const Path&)>& take) {
  const auto [stem, extension] = is_folder ? std::pair(path, QString()) : split_extension(path);
  NewPath tried{path};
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
  TreeCopy(const Path& folder, bool replaces_original)
      : folders_{folder}, replaces_original_(replaces_original) {}

  Result<> copy(const Path& from, const Path& to);

 private:
  Result<> copy_folder(const Path& from, const Path& to);
  int copy_file(const Path& from, const Path& to) const;
  bool leads_back(const Path& link) const;

  std::vector<Path> folders_;  // that are being copied or get the copy
  const bool replaces_original_;
};

Result<> TreeCopy::copy(const Path& from, const Path& to) {
  std::error_code error;
  const std::filesystem::file_status status = std::filesystem::status(from, error);
  if (is_symlink(symlink_status(from, error))) {
    if (replaces_original_ || !exists(status)) {
      copy_symlink(from, to, error);
      return error ? could_not_copy(from, error.value()) : Result<>();
    }
    if (is_directory(status) && leads_back(from)) return {};
  }
  if (is_directory(status)) {
    if (const Result<> copied = copy_folder(from, to); !copied) return copied;
  } else {
    const bool is_special = exists(status) && !is_regular_file(status);  // a pipe would never end
    if (const int failure = is_special ? ENOTSUP : copy_file(from, to))
      return could_not_copy(from, failure);
  }
  last_write_time(to, last_write_time(from, error), error);
  return {};
}

Result<> TreeCopy::copy_folder(const Path& from, const Path& to) {
  std::error_code error;
  if (!create_directory(to, error)) return could_not_copy(from, error ? error.value() : EEXIST);
  folders_.push_back(from);
  std::filesystem::directory_iterator entry(from, error);
  for (; !error && entry != end(entry); entry.increment(error))
    if (const Result<> copied = copy(*entry, to / entry->path().filename()); !copied) return copied;
  folders_.pop_back();
  if (error) return could_not_copy(from, error.value());
  using std::filesystem::perms;
  permissions(to, status(from, error).permissions() | perms::owner_write, error);
  return {};
}

int TreeCopy::copy_file(const Path& from, const Path& to) const {
  const int source = ::open(from.c_str(), O_RDONLY | O_CLOEXEC);
  if (source < 0) return errno;
  const auto close_source = qScopeGuard([source] { ::close(source); });
  const int target = ::open(to.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (target < 0) return errno;
  int error = copy_content(source, target);
  struct stat info;
  if (::fstat(source, &info) == 0)
    ::fchmod(target, info.st_mode & 0777);  // some disks know no rights
  if (!error && replaces_original_ && ::fsync(target) != 0 && errno != EINVAL) error = errno;
  return ::close(target) != 0 && !error ? errno : error;
}

// A link to a folder around it would be copied without end.
bool TreeCopy::leads_back(const Path& link) const {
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
    remove_all(native(folder_.path()), error);
    if (error)
      log_error("Could not remove " + folder_.path() + ": " + qt_error_string(error.value()));
  }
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
Result<QString> copy_to(const QString& path, const QString& new_path, bool replaces_original) {
  const QString folder = QFileInfo(new_path).path();
  const HiddenFolder hidden(folder);
  const Result<Path> copy = hidden.place();
  if (!copy) return Error{copy.error()};
  const Result<> copied = TreeCopy(native(folder), replaces_original).copy(native(path), *copy);
  if (!copied) return Error{copied.error()};
  const auto [made, error] = move_to_free_path(*copy, new_path);
  if (error) return could_not_create(made, error);
  return made;
}

Result<QString> move_to_other_disk(const QString& path, const QString& new_path) {
  const HiddenFolder hidden(QFileInfo(path).path());
  const Result<Path> old = hidden.place();
  if (!old) return Error{old.error()};
  const Result<QString> copy = copy_to(path, new_path, true);
  if (!copy) return copy;
  std::error_code error;
  rename(native(path), *old, error);  // all at once, since half of it could not be put back
  if (!error) return copy;
  std::error_code ignored;
  remove_all(native(*copy), ignored);
  return could_not_move(path, error.value());
}

// What is there keeps its name.
Result<QString> path_at(const QString& place, const QString& path) {
  const QString folder = folder_at(place);
  if (!is_inside(native(folder), native(path))) return folder + '/' + QFileInfo(path).fileName();
  return Error{ui_text("%1 can't be put into itself.", "不能将 %1 放入其自身。").arg(path)};
}

// For a name that the user has typed.
Result<QString> path_below(const QString& place, const QString& name) {
  const QString folder = folder_at(place);
  const QString path = QDir::cleanPath(QDir(folder).filePath(name));
  if (!is_path_inside_folder(folder, path) || is_path_inside_folder(path, folder))
    return Error{ui_text("%1 is not in the folder %2.", "%1 不在文件夹 %2 中。").arg(name, folder)};
  if (is_too_long(QFileInfo(path).fileName())) return could_not_create(path, ENAMETOOLONG);
  return path;
}

// A disk without a trash of its own shares the one in the user's home.
Result<QString> move_to_home_trash(const QString& path, const QDir& trash) {
  const Result<QString> moved = move_path(path, trash.filePath("files"));
  if (!moved) return moved;
  const QByteArray info =
      "[Trash Info]\nPath=" + QUrl::toPercentEncoding(path, "/") +
      "\nDeletionDate=" + QDateTime::currentDateTime().toString(Qt::ISODate).toUtf8() + '\n';
  const QString name = QFileInfo(*moved).fileName();
  if (const Result<> written = write_file(trash.filePath("info/" + name + ".trashinfo"), info);
      !written)
    log_error(written.error().english);  // the trash shows it all the same
  return QString();
}

}  // namespace

Result<QString> make_file(const QString& place, const QString& name, const QByteArray& content) {
  const Result<QString> path = path_below(place, name);
  if (!path) return path;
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
  QDir().mkpath(QFileInfo(*path).path());
  const auto [made, error] = take_free_path(*path, true);
  if (error) return could_not_create(made, error);
  return made;
}

Result<QString> copy_path(const QString& path, const QString& place) {
  const Result<QString> new_path = path_at(place, path);
  return new_path ? copy_to(path, *new_path, false) : new_path;
}

Result<QString> move_path(const QString& path, const QString& place) {
  const Result<QString> new_path = path_at(place, path);
  if (!new_path) return new_path;
  const auto [moved, error] = move_to_free_path(native(path), *new_path);
  if (error == EXDEV) return move_to_other_disk(path, *new_path);
  if (error) return could_not_move(path, error);
  return moved;
}

Result<QString> rename_path(const QString& path, const QString& new_name) {
  if (new_name == QFileInfo(path).fileName()) return path;
  if (new_name.contains('/') || new_name == "." || new_name == "..")
    return Error{ui_text("%1 is not a name.", "%1 不是名称。").arg(new_name)};
  const QString new_path = QFileInfo(path).path() + '/' + new_name;
  const int error =
      is_too_long(new_name) ? ENAMETOOLONG : rename_to(native(path), native(new_path));
  if (!error) return new_path;
  const QString text = "Unable to rename: %1";
  return Error{ui_text(text, text).arg(qt_error_string(error))};
}

Result<QString> move_to_trash(const QString& path) {
  const QDir trash(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) +
                   "/Trash");
  // Without them the toolkit puts the file elsewhere, or tries for ever.
  if (!trash.mkpath("files") || !trash.mkpath("info") ||
      !QFileInfo(trash.filePath("info")).isWritable())
    return could_not_create(trash.filePath("info"), EACCES);
  if (QFile::moveToTrash(path)) return QString();
  return move_to_home_trash(path, trash);
}
