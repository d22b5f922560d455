#include "canvas/search/compared_places.h"

#include "canvas/layout/box_search.h"

QRectF place_of_new_lines(const SceneCompare::Difference&) { return {}; }

QRectF place_of_difference(const SceneCompare::Difference& difference) {
  return row_of(*difference.line);
}
