#pragma once

#include <QIcon>

#include "canvas/folders/folder_rows.h"

// How the rows of files and folders look.
class FolderPainter {
 public:
  // Puts them below one another. Returns the room that all take.
  static QSizeF place(const QList<FolderRowPtr>& rows);

  // One row is chosen, as long as the keys go to the folders; one file is in front.
  void draw(QPainter& painter, const QRectF& exposed, const QList<FolderRowPtr>& rows,
            const CodeLine* chosen, const QString& file_in_front) const;

 private:
  const QIcon& icon_of(const FolderRow& row) const;

  const QIcon arrow_right_{":/icons/chevron-right.svg"};
  const QIcon arrow_down_{":/icons/chevron-down.svg"};
  const QIcon folder_{":/icons/folder.svg"};
  const QIcon open_folder_{":/icons/folder-open.svg"};
  const QIcon python_file_{":/icons/python-file.svg"};
  const QIcon picture_{":/icons/picture.svg"};
  const QIcon text_file_{":/icons/text-file.svg"};
};
