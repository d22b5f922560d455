#pragma once

#include <QRandomGenerator>

#include "canvas/document/canvas_document.h"

// As undo does it.
void restore(CanvasDocument& document, const LinesState& state);

// Edits a document as somebody might who types fast and doesn't care for syntax. The same seed
// makes the same edits.
class RandomEdits {
 public:
  RandomEdits(CanvasDocument& document, quint32 seed) : document_(document), random_(seed) {}

  // Makes one edit and tells what was done.
  QString change();
  // The same with the document settled and the edit kept for undo.
  QString edit();
  void undo() { restore(edits_[--made_].before); }
  void redo() { restore(edits_[made_++].after); }
  void undo_all();
  void redo_all();

 private:
  int below(int limit) { return int(random_.bounded(qMax(limit, 1))); }
  LinePtr any_line();
  QList<LinePtr> any_lines();
  QString any_code();
  void restore(const LinesState& state);

  void type();
  void insert_line();
  void delete_line();
  void join_lines();
  void split_line();
  void indent_lines();
  void move_line();
  void delete_lines();
  void move_lines();

  CanvasDocument& document_;
  QRandomGenerator random_;
  QList<LineEdit> edits_;
  qsizetype made_ = 0;  // of the edits, those that are not undone
};
