#include "canvas/folders/folder_rows.h"

#include <QDirIterator>

namespace {

using NamedEntry = std::pair<QString, FolderEntry>;  // the name without regard to case

bool stands_before(const NamedEntry& entry, const NamedEntry& other) {
  if (entry.second.is_folder != other.second.is_folder) return entry.second.is_folder;
  const int order = entry.first.compare(other.first);
  return order == 0 ? entry.second.path < other.second.path : order < 0;
}

void add_entries(QList<FolderEntry>& entries, FolderEntry entry,
                 const QSet<QString>& open_folders) {
  entry.is_open =
      entry.is_folder && open_folders.contains(entry.path) && QDir(entry.path).isReadable();
  entries += entry;
  if (!entry.is_open) return;
  std::vector<NamedEntry> inside;
  QDirIterator file(entry.path, QDir::AllEntries | QDir::NoDotAndDotDot);
  while (file.hasNext()) {
    const QString path = file.next();
    const QString name = file.fileName();
    if (name.startsWith('.') || name == u"__pycache__") continue;
    inside.emplace_back(name.toCaseFolded(),
                        FolderEntry{path, entry.level + 1, file.fileInfo().isDir()});
  }
  std::ranges::sort(inside, stands_before);
  for (const auto& [name, next] : inside) add_entries(entries, next, open_folders);
}

}  // namespace

QList<FolderEntry> read_folder_entries(const QString& path, const QSet<QString>& open_folders) {
  QList<FolderEntry> entries;
  add_entries(entries, {.path = path, .is_folder = true}, open_folders);
  return entries;
}

FolderRow::FolderRow(const QString& path, int depth, bool is_a_folder)
    : CodeLine(path.mid(path.lastIndexOf('/') + 1)),
      folder_path(path),
      level(depth),
      is_folder(is_a_folder) {}
