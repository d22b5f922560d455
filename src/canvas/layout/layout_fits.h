#pragma once

#include <algorithm>
#include <array>
#include <cmath>

// Fit a box to the members in its list0(), which a fit moves only where its name says so. They work
// on anything with x, y, w, h, and with xdis and ydis for the room right of and below the members.

// For x, y, w and h: 1 where the fit wrote a new value, 0 where the old one was right.
using ChangeFlags = std::array<int, 4>;
constexpr ChangeFlags nothing_to_fit = {-1, -1, -1, -1};

struct Extents {
  double left = INFINITY;
  double top = INFINITY;
  double right = -INFINITY;
  double bottom = -INFINITY;
};

template <typename LayoutGroup>
Extents extents_of(const LayoutGroup& group) {
  Extents all;
  for (const auto& member : group.list0()) {
    all.left = std::min(all.left, member->x);
    all.top = std::min(all.top, member->y);
    all.right = std::max(all.right, member->x + member->w);
    all.bottom = std::max(all.bottom, member->y + member->h);
  }
  return all;
}

template <typename LayoutGroup>
Extents extents_with_gaps(const LayoutGroup& group) {
  Extents all = extents_of(group);
  all.right += group.xdis;
  all.bottom += group.ydis;
  return all;
}

template <typename LayoutGroup>
ChangeFlags write_box(LayoutGroup& group, double x, double y, double w, double h) {
  const ChangeFlags flags = {group.x != x, group.y != y, group.w != w, group.h != h};
  group.x = x;
  group.y = y;
  group.w = w;
  group.h = h;
  return flags;
}

template <typename LayoutGroup>
ChangeFlags fit_house_to_items(LayoutGroup& group) {
  if (group.list0().empty()) return nothing_to_fit;
  const auto [left, top, right, bottom] = extents_with_gaps(group);
  return write_box(group, left, top, right - left, bottom - top);
}

template <typename LayoutGroup>
ChangeFlags fit_group_left_and_size(LayoutGroup& group) {
  if (group.list0().empty()) return nothing_to_fit;
  const auto [left, top, right, bottom] = extents_with_gaps(group);
  return write_box(group, left, group.y, right - left, bottom - group.y);
}

// The height reaches from 0, not from the top of the group, and has the gap twice.
template <typename LayoutGroup>
ChangeFlags fit_group_size(LayoutGroup& group) {
  if (group.list0().empty()) return nothing_to_fit;
  const auto [left, top, right, bottom] = extents_with_gaps(group);
  return write_box(group, group.x, group.y, right - left, bottom + group.ydis);
}

template <typename LayoutGroup>
void move_tops_to(LayoutGroup& group, double y) {
  for (const auto& member : group.list0()) {
    if (member->y != y) member->moveBy(0, y - member->y);
  }
}

// Moves all members up to the highest. The height is that from before; fit again for the new one.
template <typename LayoutGroup>
ChangeFlags align_group_tops(LayoutGroup& group) {
  if (group.list0().empty()) return nothing_to_fit;
  const auto [left, top, right, bottom] = extents_with_gaps(group);
  const ChangeFlags flags = write_box(group, group.x, top, right - group.x, bottom - top);
  move_tops_to(group, top);
  return flags;
}

// Whole numbers. Only members that have members count for the height, and `poscolumn` gets its
// extra width.
template <typename LayoutGroup>
ChangeFlags fit_group_box_with_extension(LayoutGroup& group,
                                         const LayoutGroup* poscolumn = nullptr) {
  if (group.list0().empty()) return nothing_to_fit;
  const Extents all = extents_with_gaps(group);
  double bottom = -INFINITY;
  for (const auto& member : group.list0()) {
    if (!member->list0().empty()) bottom = std::max(bottom, member->y + member->h + group.ydis);
  }
  if (bottom == -INFINITY) bottom = group.y;
  const double extension = &group == poscolumn ? group.extend_width : 0;
  const ChangeFlags flags =
      write_box(group, all.left, all.top, std::nearbyint(all.right - all.left + 0.05) + extension,
                std::nearbyint(bottom - all.top));
  if (flags[0]) group.x = std::nearbyint(all.left);
  if (flags[1]) group.y = std::nearbyint(all.top);
  return flags;
}

// These two leave the place of the group and end it behind its last member. False without one.
template <typename LayoutGroup>
bool fit_column_box(LayoutGroup& group) {
  if (group.list0().empty()) return false;
  group.w = extents_of(group).right - group.x;
  const auto& last = *group.list0().back();
  group.h = last.y + last.h + group.ydis - group.y;
  return true;
}

template <typename LayoutGroup>
bool fit_row_box(LayoutGroup& group) {
  if (group.list0().empty()) return false;
  const auto& last = *group.list0().back();
  group.w = last.x + last.w + group.xdis - group.x;
  group.h = extents_of(group).bottom - group.y;
  return true;
}

template <typename LayoutGroup>
bool fit_column_box_2(LayoutGroup& group) {
  return fit_column_box(group);
}

template <typename LayoutGroup>
bool fit_row_box_2(LayoutGroup& group) {
  return fit_row_box(group);
}

template <typename LayoutGroup>
void fit_column_box_guarded(LayoutGroup& group) {
  fit_column_box(group);
}

inline bool extend_to_reach(double& start, double& size, double other_start, double other_size) {
  const bool starts_behind = start > other_start;
  if (starts_behind) start = other_start;
  const bool ends_before = start + size < other_start + other_size;
  if (ends_before) size = other_start + other_size - start;
  return starts_behind || ends_before;
}

// True when `a` had to change. It never shrinks, but where it moves its far edge comes along.
template <typename A, typename B>
bool extend_box_to_reach(A& a, const B& b) {
  const bool is_wider = extend_to_reach(a.x, a.w, b.x, b.w);
  return extend_to_reach(a.y, a.h, b.y, b.h) || is_wider;
}
