#pragma once

#include <algorithm>
#include <climits>

// The lines that some work has to look at, by their places in the file. It may span no line and
// still say where something went missing.
struct LineRange {
  int first = INT_MAX;
  int end = 0;

  bool is_set() const { return first != INT_MAX; }
  void add(int from, int to) {
    first = std::min(first, from);
    end = std::max(end, to);
  }
  // Follows lines that were taken out and put in.
  void splice(int at, int removed, int added) {
    first = std::min(first, at);
    end = std::max(end, at + removed) - removed + added;
  }
};
