#pragma once

#include "canvas/document/canvas_boxes.h"

// Lines of a file that go from column to column. They do so all at once in the end, since each
// would move the rest of its column.
class ColumnMoves {
 public:
  // Out of its column and into another one, if any.
  void move(const LinePtr& line, const ColumnPtr& to);
  // Gives the columns that hold other lines than before.
  QList<ColumnPtr> finish();

 private:
  struct Leaving {
    LinePtr first;
    LinePtr last;
  };
  QHash<ColumnPtr, Leaving> leaving_;
  QHash<ColumnPtr, QList<LinePtr>> coming_;
};
