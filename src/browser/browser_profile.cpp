#include "browser/browser_profile.h"

#include <QDir>
#include <QLockFile>

#include "base/printing.h"

namespace {

constexpr QFile::Permissions owners_file = QFile::ReadOwner | QFile::WriteOwner;
constexpr QFile::Permissions owners_folder = owners_file | QFile::ExeOwner;

QString unfinished_profile(const QString& folder) { return folder + ".unfinished"; }

// Another of our programs may be making the same profile.
class ProfileLock : public QLockFile {
 public:
  explicit ProfileLock(const QString& folder) : QLockFile(folder + ".lock") {
    setStaleLockTime(0);  // for as long as it takes
  }
};

Result<> could_not_write(const QString& path, const QString& reason) {
  return Error{ui_text("Could not write %1: %2", "无法写入 %1：%2").arg(path, reason)};
}

// The rest of the sentence names the profile, since what is in it goes again.
Result<> failed_because(const QString& reason) { return Error{{reason, reason}}; }

// The browser makes these anew, and they are most of the profile.
bool can_be_missed(const QFileInfo& entry) {
  const QString name = entry.fileName();
  if (entry.isDir()) return name.endsWith("Cache") || name == "CacheStorage";
  return !entry.isFile() || name == "LOCK" || name == "lockfile";
}

// The user's browser may be running: what has vanished or can't be read is passed over.
Result<> copy_profile_file(const QString& from, const QString& to) {
  QFile source(from);
  if (!source.open(QIODevice::ReadOnly)) return {};
  QFile target(to);
  bool is_written = target.open(QIODevice::WriteOnly | QIODevice::NewOnly, owners_file);
  for (QByteArray part; is_written && !(part = source.read(1'000'000)).isEmpty();)
    is_written = target.write(part) == part.size();
  if (is_written && target.flush()) return {};
  // Of a disk that filled up midway only the next byte tells it.
  if (target.isOpen() && target.write(" ") >= 0) target.flush();
  return failed_because(target.errorString());
}

Result<> copy_profile_folder(const QString& from, const QString& to,
                             const std::atomic<bool>& is_unwanted) {
  if (!QDir().mkdir(to, owners_folder)) return failed_because(qt_error_string());
  const auto entries = QDir(from).entryInfoList(QDir::Dirs | QDir::Files | QDir::Hidden |
                                                QDir::NoSymLinks | QDir::NoDotAndDotDot);
  for (const QFileInfo& entry : entries) {
    if (is_unwanted) return Error{};
    if (can_be_missed(entry)) continue;
    const QString target = to + '/' + entry.fileName();
    const Result<> copied = entry.isDir()
                                ? copy_profile_folder(entry.filePath(), target, is_unwanted)
                                : copy_profile_file(entry.filePath(), target);
    if (!copied) return copied;
  }
  return {};
}

Result<> fill_profile(const QString& folder, const QString& source,
                      const std::atomic<bool>& is_unwanted) {
  if (!QDir().mkdir(folder, owners_folder)) return failed_because(qt_error_string());
  emit_message("[SETUP] Empty Profile directory created.");
  if (source.isEmpty()) return {};
  emit_message("[SETUP] Found system's default Chrome profile. Copying to custom profile...");
  const Result<> copied = copy_profile_folder(source, folder + "/Default", is_unwanted);
  if (copied) emit_message("[SETUP] Default profile copied successfully.");
  return copied;
}

}  // namespace

Result<> make_browser_profile(const QString& folder, const QString& source,
                              const std::atomic<bool>& is_unwanted) {
  const QString parent = QFileInfo(folder).path();
  if (!QDir().mkpath(parent)) return could_not_write(parent, qt_error_string());
  ProfileLock lock(folder);
  while (!lock.tryLock(100)) {
    if (is_unwanted) return Error{};
    if (lock.error() != QLockFile::LockFailedError)
      return could_not_write(parent, qt_error_string());
  }
  if (QFileInfo::exists(folder)) return {};
  const QString unfinished = unfinished_profile(folder);
  QDir(unfinished).removeRecursively();
  Result<> filled = fill_profile(unfinished, source, is_unwanted);
  if (filled && !QDir().rename(unfinished, folder)) filled = failed_because(qt_error_string());
  if (filled) return {};
  QDir(unfinished).removeRecursively();
  return could_not_write(folder, filled.error().english);
}

void remove_unfinished_profile(const QString& folder) {
  QDir unfinished(unfinished_profile(folder));
  if (!unfinished.exists()) return;
  ProfileLock lock(folder);
  if (lock.tryLock()) unfinished.removeRecursively();
}
