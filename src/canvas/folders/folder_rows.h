#pragma once

#include <QSet>

#include "canvas/document/canvas_boxes.h"

// A file or folder as the disk has it.
struct FolderEntry {
  QString path;
  int level = 0;  // 0 for the project folder itself
  bool is_folder = false;
  bool is_open = false;  // followed by what is in it; never when it can't be read
};

// A folder and what is in it: folders before files, each by name. All that is in closed folders is
// left out.
QList<FolderEntry> read_folder_entries(const QString& path, const QSet<QString>& open_folders);

// A file or folder of the project.
class FolderRow : public CodeLine {
 public:
  FolderRow(const QString& path, int depth, bool is_a_folder);

  using Box::x;  // in the scene, since no box is around a row
  using Box::y;
  QString folder_path;  // also of a file
  const int level;      // 0 for the project folder itself
  const bool is_folder;
  bool icon_is_right = true;  // the arrow: what is in the folder is not shown
};
using FolderRowPtr = std::shared_ptr<FolderRow>;
