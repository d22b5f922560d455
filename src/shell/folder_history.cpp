#include "shell/folder_history.h"

#include <QFileInfo>
#include <mutex>

#include "base/files.h"
#include "base/python_text.h"

Result<QStringList> read_folder_history(const QString& folder_history_path) {
  if (!QFileInfo::exists(folder_history_path)) return QStringList();
  const Result<QByteArray> content = read_file(folder_history_path);
  if (!content) return Error{content.error()};
  QStringList folders = with_line_feeds(QString::fromUtf8(*content)).split('\n');
  folders.removeIf([](const QString& folder) {  // what is no UTF-8 leads nowhere
    return is_blank(folder) || folder.contains(QChar::ReplacementCharacter);
  });
  return folders;
}

Result<> update_folder_history(const QString& folder_history_path, const QString& directory_path) {
  static std::mutex mutex;  // two folders can be opened one right after the other
  const std::scoped_lock lock(mutex);
  Result<QStringList> folders = read_folder_history(folder_history_path);
  if (!folders) return Error{folders.error()};
  folders->removeOne(directory_path);
  folders->prepend(directory_path);
  return save_folder_history(folder_history_path, *folders);
}

Result<> save_folder_history(const QString& folder_history_path,
                             const QStringList& folder_history_list) {
  QString text;
  for (const QString& folder : folder_history_list) text += folder + '\n';
  return write_file(folder_history_path, text.toUtf8());
}
