#pragma once

#include "canvas/document/canvas_boxes.h"
#include "canvas/document/line_range.h"

// What settling a document has changed: all that items, layout, undo and saving need to know.
struct DocumentChange {
  QList<LinePtr> added;
  QList<LinePtr> removed;  // a line that moved is in both
  QList<LinePtr> changed;  // other text or indentation, with the name lines of headers
  QList<HousePtr> opened;
  QList<HousePtr> closed;
  QList<HousePtr> moved;     // to another place on the grid
  QList<ColumnPtr> columns;  // that hold other lines than before
  LineRange recoloured;      // their tokens may be others, as below a new triple quote

  bool is_empty() const {
    return added.isEmpty() && removed.isEmpty() && changed.isEmpty() && columns.isEmpty() &&
           moved.isEmpty();
  }
};
