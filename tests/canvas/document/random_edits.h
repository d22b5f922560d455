#pragma once

#include <QRandomGenerator>

#include "canvas/document/canvas_document.h"

// Edits a document as somebody might who types fast and doesn't care for syntax. The same seed
// makes the same edits.
class RandomEdits {
 public:
  RandomEdits(CanvasDocument& document, quint32 seed) : document_(document), random_(seed) {}

  // Makes one edit, settles the document and tells what was done.
  QString edit();
  void undo_all();
  void redo_all();

 private:
  int below(int limit) { return int(random_.bounded(qMax(limit, 1))); }
  LinePtr any_line();
  QString any_code();
  void restore(const LinesState& state);

  void type();
  void insert_line();
  void delete_line();
  void join_lines();
  void split_line();
  void indent_lines();
  void move_line();

  CanvasDocument& document_;
  QRandomGenerator random_;
  QList<LineEdit> edits_;
};
