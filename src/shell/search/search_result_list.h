#pragma once

#include <QListWidget>
#include <QRegularExpression>

#include "canvas/found_line.h"
#include "canvas/marks/syntax_tips.h"

// Lines that were found, below the titles of their canvases, with the words searched for in red.
class SearchResultList : public QListWidget {
  Q_OBJECT
 public:
  SearchResultList();

  // The rows of lines have numbers from 1 under Qt::UserRole, titles have none. They show the lines
  // as they are now.
  void show_matched_item_lines(const QList<FoundLine>& lines, const QStringList& words);
  // What is wrong with these lines of a canvas, with their marks and present numbers. In place of
  // other tips it leaves the user at the row where he is.
  void show_tips(const QString& title, const QList<FoundLine>& lines, const QList<SyntaxTip>& tips);
  QListWidgetItem* get_result_item_by_index(int number) const;

  QListWidgetItem* selected_item = nullptr;  // the row that was chosen by voice

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void paintEvent(QPaintEvent* event) override;

 private:
  void paint_row(QPainter& painter, const QListWidgetItem& row) const;
  // With the mark of the line. Returns where the text begins.
  double paint_line_number(QPainter& painter, const QRect& place, int tip) const;

  QRegularExpression words_;
  // Of the rows by their numbers, while they are tips.
  QList<FoundLine> lines_;
  QList<SyntaxTip> tips_;
};
