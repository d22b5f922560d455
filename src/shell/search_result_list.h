#pragma once

#include <QListWidget>
#include <QRegularExpression>

#include "canvas/found_line.h"

// Lines that were found, below the titles of their canvases, with the words searched for in red.
class SearchResultList : public QListWidget {
  Q_OBJECT
 public:
  SearchResultList();

  // The rows of lines have numbers from 1 under Qt::UserRole, titles have none. They show the lines
  // as they are now.
  void show_matched_item_lines(const QList<FoundLine>& lines, const QStringList& words);
  QListWidgetItem* get_result_item_by_index(int number) const;

  QListWidgetItem* selected_item = nullptr;  // the row that was chosen by voice

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void paintEvent(QPaintEvent* event) override;

 private:
  void paint_row(QPainter& painter, const QListWidgetItem& row) const;

  QRegularExpression words_;
};
