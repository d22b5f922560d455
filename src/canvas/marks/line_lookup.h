#pragma once

#include <QList>
#include <algorithm>
#include <span>

#include "canvas/document/canvas_boxes.h"

// Finds what a long list has for a line, without a walk through the list for every line that is
// painted. A list is shared until somebody changes it, so the one kept here tells whether it is
// still the same.
template <typename Entry>
class LineLookup {
 public:
  std::span<const Entry> find(const QList<Entry>& list, const CodeLine& line) {
    if (!list_.isSharedWith(list)) {
      list_ = sorted_ = list;
      std::ranges::stable_sort(sorted_, {}, line_of);
    }
    const auto found = std::ranges::equal_range(std::as_const(sorted_), &line, {}, line_of);
    return {found.begin(), found.end()};
  }
  bool contains(const QList<Entry>& list, const CodeLine& line) {
    return !find(list, line).empty();
  }

 private:
  static const CodeLine* line_of(const Entry& entry) {
    if constexpr (std::is_same_v<Entry, LinePtr>)
      return entry.get();
    else
      return entry.line.get();
  }

  QList<Entry> list_;
  QList<Entry> sorted_;  // by line
};
