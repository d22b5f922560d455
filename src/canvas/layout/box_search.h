#pragma once

#include <QRectF>

#include "canvas/document/canvas_boxes.h"

constexpr double first_column_dis = 48;  // room for line numbers, left of a column

// What the user sees of a house: a sheet with a band for its name. Text sits low in its line, so
// sheets and rows are `text_drop` lower than the boxes.
constexpr double text_drop = 2;
QRectF sheet_of(const House& house);
// The whole width that a line has, with the room for its number. Empty for a line that has left the
// canvas.
QRectF row_of(const CodeLine& line);

// Find boxes by their place, through the grid: in each list they lie beside or below each other.

QList<House*> houses_in(const CanvasGrid& grid, const QRectF& rect);
// With the name lines.
QList<CodeLine*> lines_in(const CanvasGrid& grid, const QRectF& rect);
// The line at this height of the column under the point, also beside its text.
LinePtr line_at(const CanvasGrid& grid, const QPointF& point);
