#include "canvas/document/py_file_store.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#ifdef Q_OS_LINUX
#include <linux/fs.h>
#include <sys/syscall.h>
#endif

#include <QDir>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QSaveFile>
#include <atomic>
#include <cerrno>
#include <filesystem>
#include <map>
#include <mutex>

#include "base/background.h"
#include "base/error_log.h"
#include "base/files.h"

namespace {

using Content = std::optional<QByteArray>;  // none where no file is

// The file behind all links, whether it exists or not.
QString linked_file(const QString& path) {
  QFileInfo file(path);
  for (int links = 0; links < 40 && !file.exists() && file.isSymLink(); ++links)
    file.setFile(file.symLinkTarget());
  if (const QString found = file.canonicalFilePath(); !found.isEmpty()) return found;
  const QString folder = QFileInfo(file.absolutePath()).canonicalFilePath();
  return folder.isEmpty() ? file.absoluteFilePath() : QDir(folder).filePath(file.fileName());
}

// Held while a file is read or replaced.
std::mutex& lock_of(const QString& file) {
  static std::mutex mutex;
  // Never destroyed: a slow disk can keep a writer busy until the program has ended.
  static auto* locks = new std::map<QString, std::mutex>;
  const std::lock_guard lock(mutex);
  return (*locks)[file];
}

Result<Content> content_of(const QString& file) {
  std::error_code error;
  const std::filesystem::path path(QFile::encodeName(file).toStdString());
  const std::filesystem::file_type type = std::filesystem::symlink_status(path, error).type();
  if (type == std::filesystem::file_type::not_found) return Content();
  if (type != std::filesystem::file_type::regular)  // reading a pipe would never end
    return Error{ui_text("%1 is not a file that can be read.", "%1 不是可读取的文件。").arg(file)};
  const Result<QByteArray> content = read_file(file);
  if (!content) return Error{content.error()};
  return Content(*content);
}

struct Source {
  QByteArray bytes;
  QString text;
};

Result<Source> source_of(const QString& file) {
  const Result<Content> content = content_of(file);
  if (!content) return Error{content.error()};
  if (!*content) return Error{ui_text("%1 does not exist.", "%1 不存在。").arg(file)};
  const Result<QString> text = decode_utf8(**content, file);
  if (!text) return Error{text.error()};
  return Source{**content, *text};
}

FileStamp stamp_of(const QString& file) {
  struct stat info;
  if (::stat(QFile::encodeName(file).constData(), &info) != 0) return {};
#ifdef Q_OS_MACOS
  const timespec& time = info.st_ctimespec;
#else
  const timespec& time = info.st_ctim;
#endif
  return {time.tv_sec * 1'000'000'000 + time.tv_nsec, info.st_ino, info.st_size};
}

// A new file belongs to whoever runs the program. Where the old one's group can't be kept, its
// rights don't go to another group.
void keep_owner_and_rights(int new_file, const QString& old_file) {
  struct stat old;
  if (::stat(QFile::encodeName(old_file).constData(), &old) != 0) return;
  const bool same_group = ::fchown(new_file, old.st_uid, old.st_gid) == 0 ||
                          ::fchown(new_file, uid_t(-1), old.st_gid) == 0;
  const mode_t rights = old.st_mode & 0777;
  ::fchmod(new_file, same_group ? rights : (rights & 0707) | (rights & 07) << 3);
}

// Gives 0 or the number of the error.
int give_name(int open_file, const QString& name) {
  const QByteArray itself = "/proc/self/fd/" + QByteArray::number(open_file);
  const QByteArray path = QFile::encodeName(name);
  return ::linkat(AT_FDCWD, itself, AT_FDCWD, path, AT_SYMLINK_FOLLOW) == 0 ? 0 : errno;
}

// Each gets the name of the other. False where the disk can't do that, and when one is missing.
bool exchange_files(const QString& one, const QString& other) {
#ifdef Q_OS_LINUX
  return ::syscall(SYS_renameat2, AT_FDCWD, QFile::encodeName(one).constData(), AT_FDCWD,
                   QFile::encodeName(other).constData(), RENAME_EXCHANGE) == 0;
#else
  return false;
#endif
}

// Whether `old` came out of an exchange that has put `content` in. If not, another program was
// faster, and the newest that others have written is at `path` again.
bool came_out(const Content& old, const QString& new_file, const QString& path, Content content) {
  const auto look = [&new_file] { return content_of(new_file).value_or({}); };
  Content newest = look();
  if (newest == old) return true;
  while (exchange_files(new_file, path)) {
    const Content out = look();
    if (out == content) return false;  // nobody has written since
    content = std::exchange(newest, out);
  }
  QFile::rename(new_file, path);  // which was deleted meanwhile
  return false;
}

// False when the file does not hold `old` any more; then it stays as it is.
Result<bool> replace_content(const QString& path, const Content& old, const QByteArray& content) {
  const auto failed = [&path](const QString& reason) { return could_not_save(path, reason); };
  const FileStamp stamp = stamp_of(path);
  QSaveFile file(path);
  if (!file.open(QIODevice::WriteOnly)) return failed(file.errorString());
  keep_owner_and_rights(file.handle(), path);
  if (file.write(content) != content.size() || !file.flush()) return failed(file.errorString());
  // Some disks tell only now that they are full, and commit() would not listen.
  if (::fsync(file.handle()) != 0 && errno != EINVAL) return failed(qt_error_string());
  // That took its time, in which another program may have written.
  if (stamp_of(path) != stamp) return false;
  // It still may. So what is replaced is read afterwards, where the disk can exchange files.
  const int number = QRandomGenerator::global()->bounded(100'000, 1'000'000);
  const QString new_file = old ? path + '.' + QString::number(number) : path;
  const int error = give_name(file.handle(), new_file);
  if (error == EEXIST) return false;
  const auto holds_old = [&path, &old] {
    const Result<Content> now = content_of(path);
    return now && *now == old;
  };
  if (error != 0) {
    if (!holds_old()) return false;
    if (!file.commit()) return failed(file.errorString());
  }
  if (error != 0 || !old) return true;
  const auto remove_rest = qScopeGuard([&new_file] { QFile::remove(new_file); });
  if (exchange_files(new_file, path)) return came_out(old, new_file, path, content);
  if (!holds_old()) return false;
  if (::rename(QFile::encodeName(new_file), QFile::encodeName(path)) != 0)
    return failed(qt_error_string());
  return true;
}

// Line numbers to places: where each line begins, and where the last one ends.
QList<qsizetype> line_bounds(const QByteArray& content) {
  QList<qsizetype> bounds{content.startsWith("\xef\xbb\xbf") ? 3 : 0};
  const char* bytes = content.constData();  // ends with a 0
  for (qsizetype i = bounds.first(); i < content.size(); ++i)
    if (bytes[i] == '\n' || (bytes[i] == '\r' && bytes[i + 1] != '\n')) bounds.append(i + 1);
  if (bounds.last() != content.size()) bounds.append(content.size());
  return bounds;
}

}  // namespace

// What writing needs to know. Belongs to the writer's thread while that is busy, otherwise to the
// store.
struct PyFileStore::File {
  FileWriter::Outcome write(const QString& text, const QString& backup_path);
  Look look(const FileStamp& seen) const;
  void copy_old_content(const QString& backup_path);
  void set_content(const QByteArray& content);

  const FilePlacePtr place = std::make_shared<FilePlace>();
  Content known;            // what this store has read or written last
  FileStamp stamp;          // of the file when that was written
  Content foreign;          // what another program has put in its place
  bool overwrites = false;  // what the next write finds there
  QByteArray to_copy;       // old content that has no safety copy yet
  // From any thread: what the next write replaces needs one.
  std::atomic<bool> copies_again = false;
};

FileWriter::Outcome PyFileStore::File::write(const QString& text, const QString& backup_path) {
  const std::lock_guard place_lock(place->mutex);
  const QString& path = place->path;
  if (path.isEmpty()) return {};
  const QByteArray content = text.toUtf8();
  const QString file = linked_file(path);
  const std::lock_guard lock(lock_of(file));
  const bool overwrites_all = std::exchange(overwrites, false);
  for (bool written = false; !written;) {
    // If the stamp is wrong, replace_content() finds it out, and the next round reads the file.
    const FileStamp known_stamp = std::exchange(stamp, {});
    const bool is_known = known_stamp.size >= 0 && known_stamp == stamp_of(file);
    const Result<Content> old = is_known ? Result<Content>(known) : content_of(file);
    if (!old) return {Error{old.error()}};
    if (*old == content) break;
    if (*old && *old != known && overwrites_all) set_content(**old);
    if (*old && *old != known) {
      if (content == known) return {};  // nothing to lose: the next look tells the change
      foreign = *old;
      return {Error{ui_text("%1 was changed by another program and is not saved.",
                            "%1 已被其他程序修改，尚未保存。")
                        .arg(path)},
              true};
    }
    if (copies_again.exchange(false) && *old && !(*old)->isEmpty()) to_copy = **old;
    copy_old_content(backup_path);
    const Result<bool> replaced = replace_content(file, *old, content);
    if (!replaced) return {Error{replaced.error()}};
    written = *replaced;
    if (written) stamp = stamp_of(file);
  }
  known = content;
  return {};
}

PyFileStore::Look PyFileStore::File::look(const FileStamp& seen) const {
  const std::lock_guard place_lock(place->mutex);
  const FileStamp now = stamp_of(place->path);
  if (now.size < 0) return {};
  if (now == seen) return {now, {}};
  const QString file = linked_file(place->path);
  const std::lock_guard lock(lock_of(file));
  const Result<Content> content = content_of(file);
  return {now, content ? *content : Content()};
}

// Without a copy the text is still written, since the old content is at no risk from that. The next
// write tries again.
void PyFileStore::File::copy_old_content(const QString& backup_path) {
  if (to_copy.isEmpty() || backup_path.isEmpty()) return;
  QDir().mkpath(QFileInfo(backup_path).path());
  // The copy of a private file must not be open to others; write_file() keeps these rights.
  QFile(backup_path).open(QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner);
  if (const Result<> copied = write_file(backup_path, to_copy); !copied)
    log_error(copied.error().english);
  else
    to_copy.clear();
}

// An empty content is no reason to lose an older copy.
void PyFileStore::File::set_content(const QByteArray& content) {
  if (content != known && !content.isEmpty()) to_copy = content;
  known = content;
  stamp = {};
}

PyFileStore::PyFileStore(const QString& path, const QString& backup_path,
                         const std::optional<QString>& text)
    : file_(std::make_shared<File>()), backup_path_(backup_path), writer_(path) {
  file_->place->path = path;
  if (text) file_->set_content(text->toUtf8());
  connect(&writer_, &FileWriter::file_written, this, &PyFileStore::file_written);
  connect(&writer_, &FileWriter::write_failed, this, &PyFileStore::write_failed);
  connect(&writer_, &FileWriter::answer_needed, this, &PyFileStore::changed_by_another_program);
}

FilePlacePtr PyFileStore::place() const { return file_->place; }

void PyFileStore::follow_file(const QString& path, const QString& backup_path) {
  backup_path_ = backup_path;
  writer_.set_path(path);
  // Whoever has moved the file has told the place, unless the file was opened meanwhile. A slow
  // disk can hold the lock for long.
  if (const std::unique_lock lock(file_->place->mutex, std::try_to_lock); lock)
    file_->place->path = path;
}

void PyFileStore::copy_again() { file_->copies_again = true; }

Result<QString> PyFileStore::read() {
  const Result<> written = writer_.finish_writing();
  if (writer_.is_writing()) return Error{written.error()};
  const std::lock_guard place_lock(file_->place->mutex);
  const QString file = linked_file(file_->place->path);
  const std::lock_guard lock(lock_of(file));
  const Result<Source> source = source_of(file);
  if (!source) return Error{source.error()};
  file_->set_content(source->bytes);
  writer_.drop({});
  return source->text;
}

void PyFileStore::write(const QString& text) {
  ++writes_;
  look_anew();
  writer_.write_with(
      [file = file_, text, backup = backup_path_] { return file->write(text, backup); });
  // Whoever has taken back all edits has no question to answer.
  if (writer_.needs_answer() && file_->known == text.toUtf8()) ask_again();
}

Result<> PyFileStore::save_python_file_for_canvas_scene(const QString& text) {
  write(text);
  return finish_writing();
}

Result<> PyFileStore::canvas_scene_to_another_py(const QString& text) {
  const Result<> saved = save_python_file_for_canvas_scene(text);
  if (!writer_.needs_answer()) return saved;
  overwrite();
  return finish_writing();
}

void PyFileStore::overwrite() {
  if (!writer_.needs_answer()) return;
  file_->overwrites = true;
  writer_.write_again();
}

bool PyFileStore::take_foreign(const QString& text) {
  if (writer_.is_writing()) return false;  // which will meet the change
  file_->set_content(text.toUtf8());
  writer_.drop({});
  return true;
}

void PyFileStore::look() {
  if (is_looking_ || is_writing()) return;
  is_looking_ = true;
  in_background(
      this, [file = file_, seen = seen_] { return file->look(seen); },
      [this, writes = writes_](const Look& look) {
        is_looking_ = false;
        if (writes == writes_ && !is_writing()) take_look(look);
      });
}

void PyFileStore::take_look(const Look& look) {
  if (look.stamp == seen_) return;
  seen_ = look.stamp;
  if (writer_.needs_answer()) {
    if (look.content != file_->foreign) ask_again();
  } else if (look.content && look.content != file_->known) {
    if (const std::optional<QString> text = decode_utf8(*look.content)) emit text_changed(*text);
  }
}

Result<> PyFileStore::tihuan_from_start_line_to_end_line(const QString& path, qsizetype start,
                                                         qsizetype end, const QString& text) {
  const QString file = linked_file(path);
  const std::lock_guard lock(lock_of(file));
  for (;;) {
    const Result<Source> old = source_of(file);
    if (!old) return Error{old.error()};
    const QList<qsizetype> bounds = line_bounds(old->bytes);
    // Numbers beyond the end come from another state of the file.
    if (start < 1 || end < start || start >= bounds.size() || end > bounds.size())
      return Error{ui_text("%1 has no lines %2 to %3.", "%1 没有第 %2 至 %3 行。")
                       .arg(file, QString::number(start), QString::number(end - 1))};
    QByteArray content = old->bytes;
    content.replace(bounds[start - 1], bounds[end - 1] - bounds[start - 1], text.toUtf8());
    const Result<bool> replaced = replace_content(file, old->bytes, content);
    if (!replaced) return Error{replaced.error()};
    if (*replaced) return {};
  }
}
