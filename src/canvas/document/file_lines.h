#pragma once

#include "canvas/document/canvas_boxes.h"

// The lines of a file in their order. Each knows its place: neighbours share a run, so what comes
// and goes moves only the lines of its own run.
class FileLines {
 public:
  // Lines that stand one below another, from this place on.
  struct Block {
    int place;
    QList<LinePtr> lines;
  };

  const QList<LinePtr>& list() const { return lines_; }

  void begin_with(const QList<LinePtr>& lines);
  // From the top down, by the places that they have afterwards.
  void insert(const QList<Block>& blocks);
  // Those from `first` to `end` - 1 for which `goes` is true.
  template <typename Goes>
  void remove(int first, int end, Goes goes) {
    const auto from = lines_.begin() + first;
    const auto rest = std::stable_partition(from, lines_.begin() + end, std::not_fn(goes));
    const int count = int(lines_.begin() + end - rest);
    for (auto line = rest; line != rest + count; ++line) (*line)->leave_run();
    lines_.remove(rest - lines_.begin(), count);
    regroup(first, end, -count);
  }
  // Gives the lines the numbers of their places.
  void number();

 private:
  void regroup(int first, int old_end, int grown);

  QList<LinePtr> lines_;
  std::vector<std::shared_ptr<LineRun>> runs_;
};
