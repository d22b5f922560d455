/*
 * Turns fractional coordinates into whole-number shapes and an offset into a main direction. Every
 * conversion goes through one range check, so one bad number throws and no shape is made.
 */
#include "base/geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>

int to_whole_number(double number) {
  // Written so that NaN, which compares false with everything, is refused too.
  if (!(number > std::numeric_limits<int>::min() - 1.0 &&
        number < std::numeric_limits<int>::max() + 1.0))
    throw std::range_error("a coordinate has no whole number");
  // The bounds are exclusive and one beyond int, as the fraction is dropped: 2147483647.9 passes,
  // 2147483648.0 throws.
  return static_cast<int>(number);
}

QRect make_int_rect(double x, double y, double w, double h) {
  return QRect{to_whole_number(x), to_whole_number(y), to_whole_number(w), to_whole_number(h)};
}

QLine make_int_line(double x, double y, double end_x, double end_y) {
  return QLine{to_whole_number(x), to_whole_number(y), to_whole_number(end_x),
               to_whole_number(end_y)};
}

QPoint make_int_point(double x, double y) { return QPoint{to_whole_number(x), to_whole_number(y)}; }

std::tuple<int, int, int, int> rect_to_int_tuple(const QRectF& rect) {
  return {to_whole_number(rect.left()), to_whole_number(rect.top()), to_whole_number(rect.width()),
          to_whole_number(rect.height())};
}

int offset_direction_code(const QPointF& pos_diff) {
  const double x = std::abs(pos_diff.x());
  const double y = std::abs(pos_diff.y());
  // The longer side decides: (-15, 4) gives 1, while (12, 12) and (9, 3) give 0.
  if (x == y || std::max(x, y) < 10) return 0;
  if (x > y) return pos_diff.x() > 0 ? 3 : 1;
  return pos_diff.y() > 0 ? 4 : 2;
}
