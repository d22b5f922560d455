#pragma once

#include <QRectF>

#include "canvas/search/scene_compare.h"

class QGraphicsView;

// Where a difference stands on the canvas. Its new lines have a plate of their own, right of what
// they replace; those that replace nothing begin at the lower edge of the line above. In a narrow
// view they stand below, as they will in the file, and cover what is there.

// Both are empty when the line has left the canvas since the comparison.
QRectF place_of_new_lines(const SceneCompare::Difference& difference);
// Of those in the column where the difference begins.
QRectF place_of_old_lines(const SceneCompare::Difference& difference);
// Where lines come that replace nothing, with room for a click. Empty for others.
QRectF rule_of_new_lines(const SceneCompare::Difference& difference);
// Around old and new lines.
QRectF place_of_difference(const SceneCompare::Difference& difference);
// When there is too little room, the beginning of the old lines stays in sight as long as most of
// the new ones does, too, or they have half the view. Otherwise the beginning of the new lines
// comes before all else.
void scroll_to_difference(QGraphicsView& view, const SceneCompare::Difference& difference);

// How the plate is divided: each line has a row, a sign and its text.
struct NewRows {
  QSizeF size;  // of each
  double sign_start = 0;
  double text_start = 0;  // the same for a line without indentation, which can be left of it
};
const NewRows& rows_of_new_lines(const QStringList& new_lines);
// From where their signs and texts count.
double left_of_new_rows(const SceneCompare::Difference& difference);
// Both old and new lines can be seen at once there, and nowhere else.
bool fits_only_below(const QGraphicsView& view, SceneCompare::Difference difference);
