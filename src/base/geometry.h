#pragma once

#include <QLine>
#include <QPoint>
#include <QRect>
#include <tuple>

// The toolkit's whole-number geometry from numbers with fractions, each cut towards zero on its
// own. A number that has no whole part (NaN, infinity, one that no int holds) throws
// std::range_error, since the bare conversion would be undefined.

int to_whole_number(double number);

QRect make_int_rect(double x, double y, double w, double h);
QLine make_int_line(double x, double y, double end_x, double end_y);
QPoint make_int_point(double x, double y);

// Left, top, width and height. The right edge can differ from that of the rectangle.
std::tuple<int, int, int, int> rect_to_int_tuple(const QRectF& rect);

// 1 left, 2 up, 3 right, 4 down; 0 for less than 10 and for no main direction.
int offset_direction_code(const QPointF& pos_diff);
