#pragma once

#include <QRandomGenerator>
#include <functional>

#include "canvas/document/canvas_document.h"

// Edits a document as somebody might who types fast and doesn't care for syntax. The same seed
// makes the same edits.
class RandomEdits {
 public:
  RandomEdits(CanvasDocument& document, quint32 seed) : document_(document), random_(seed) {}

  // Makes one edit, settles the document and tells what was done.
  QString edit();
  // Takes the last edit back.
  void undo();
  bool can_undo() const { return !undo_.isEmpty(); }

 private:
  using Undo = std::function<void()>;

  int below(int limit) { return int(random_.bounded(qMax(limit, 1))); }
  LinePtr any_line();
  QString any_code();
  void set_source(const LinePtr& line, const QString& white_space, const QString& text);
  void insert(int at, const LinePtr& line);
  void take(const LinePtr& line, CanvasDocument::HouseLines house_lines);

  void type();
  void insert_line();
  void delete_line();
  void join_lines();
  void split_line();
  void indent_lines();
  void move_line();

  CanvasDocument& document_;
  QRandomGenerator random_;
  QList<QList<Undo>> undo_;
};
