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
            const CodeLine* chosen, const QString& file_in_front);

 private:
  const QIcon& icon(const QString& name);

  QHash<QString, QIcon> icons_;  // each is read when it is first needed
};
