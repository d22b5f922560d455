#pragma once

#include "canvas/layout/layout_fits.h"

// Fits for houses, which have a name_line() or none.

// Brings the houses beside each other below a band in which the tallest name has room. Like all
// fits that move members, it takes the height from before.
template <typename Strip>
ChangeFlags stack_house_lines(Strip& strip) {
  const auto& houses = strip.list0();
  if (houses.empty()) return nothing_to_fit;
  const Extents all = extents_with_gaps(strip);
  if (!houses.front()->name_line())
    return write_box(strip, strip.x, all.top, all.right - strip.x, all.bottom - all.top);

  const auto has_no_name = [](const auto& house) { return !house->name_line(); };
  if (std::any_of(houses.begin(), houses.end(), has_no_name)) return nothing_to_fit;
  double tallest = 0;
  double top = INFINITY;
  for (const auto& house : houses) {
    tallest = std::max(tallest, house->name_line()->h);
    top = std::min(top, house->y - house->name_line()->h);
  }
  strip.house_start_h = tallest;
  const ChangeFlags flags = write_box(strip, strip.x, top, all.right - strip.x, all.bottom - top);
  move_tops_to(strip, top + tallest);
  return flags;
}

// Like fit_row_box, but at least as wide as its name and 20 high.
template <typename House>
void fit_named_row_box(House& house) {
  fit_row_box(house);
  if (house.name_line()) house.w = std::max(house.w, house.name_line()->w);
  house.h = std::max(house.h, 20.);
}

// To one decimal, a tie to the even one. The product alone can't tell what is a tie.
inline double round_to_tenth(double value) {
  const double tenths = value * 10;
  const double lost = std::fma(value, 10, -tenths);
  const bool looks_like_tie = std::abs(tenths - std::trunc(tenths)) == 0.5;
  if (looks_like_tie && lost != 0) return (lost > 0 ? std::ceil(tenths) : std::floor(tenths)) / 10;
  return std::nearbyint(tenths) / 10;
}

// Brings the highest column to the top of the house, which begins `left_gap` left of the
// columns and has room for its name, of which `name_line_move_left` may stand outside. The
// structure house and the houses of folder canvases have no such gap: 0.
template <typename House>
ChangeFlags layout_structure_house(House& house, double left_gap, double name_line_move_left) {
  if (house.list0().empty()) return nothing_to_fit;
  const Extents all = extents_with_gaps(house);
  const double left = all.left - left_gap;
  double width = all.right - left;
  if (house.name_line()) width = std::max(width, house.name_line()->w - name_line_move_left);
  if (const double dy = house.y - all.top; dy != 0) {
    for (const auto& column : house.list0()) column->moveBy(0, dy);
  }
  const double height = all.bottom - all.top;
  const ChangeFlags flags = write_box(house, left, house.y, round_to_tenth(width + 0.05), height);
  if (flags[3]) house.h = std::max(house.h, 30.);
  return flags;
}
