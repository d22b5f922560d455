/*
 * Keeps the lines of a file in one list and divides them into runs. A line stores its offset in
 * its run and the run stores where it begins, so a change renews the runs it touches and merely
 * shifts those behind. Each change ends in regroup(), which makes the places right; line numbers
 * follow only when number() is called.
 */
#include "canvas/document/file_lines.h"

void FileLines::begin_with(const QList<LinePtr>& lines) {
  for (const LinePtr& line : std::as_const(lines_)) line->leave_run();  // somebody may keep it
  runs_.clear();
  lines_.clear();
  insert({{0, lines}});
  number();
}

void FileLines::insert(const QList<Block>& blocks) {
  int count = 0;
  for (const Block& block : blocks) count += int(block.lines.size());
  if (count == 0) return;
  const int first = blocks.first().place;
  const int end = blocks.last().place + int(blocks.last().lines.size());
  if (blocks.size() == 1) {
    lines_.insert(first, count, nullptr);
    std::ranges::copy(blocks.first().lines, lines_.begin() + first);
  } else {
    // The blocks overwrite lines that stay, so these are copied first. With a b c d, x for place 1
    // and y for place 3, this holds b, and the result is a x b y c d.
    const QList<LinePtr> old = lines_.sliced(first, end - count - first);
    auto next = old.begin();
    lines_.insert(first, count, nullptr);
    auto line = lines_.begin() + first;
    for (const Block& block : blocks) {
      const auto stay = next + (lines_.begin() + block.place - line);
      line = std::copy(next, stay, line);
      line = std::ranges::copy(block.lines, line).out;
      next = stay;
    }
  }
  regroup(first, end - count, count);
}

// After the places from `first` to `old_end` - 1 have other lines, `grown` more than before.
void FileLines::regroup(int first, int old_end, int grown) {
  constexpr int usual = 512;
  const auto begins_behind = [](int place, const auto& run) { return place < run->first; };
  if (runs_.empty()) runs_.push_back(std::make_shared<LineRun>());
  auto from = std::upper_bound(runs_.begin(), runs_.end(), first, begins_behind);
  if (from != runs_.begin()) --from;
  // The runs from `from` up to `to` hold the changed places. An insertion replaces nothing, so
  // `old_end` - 1 lies before `first`; hence the max.
  auto to = std::upper_bound(from, runs_.end(), std::max(old_end - 1, first), begins_behind);
  const int end = to == runs_.end() ? int(lines_.size()) : (*to)->first + grown;
  for (auto run = to; run != runs_.end(); ++run) (*run)->first += grown;

  std::vector<std::shared_ptr<LineRun>> changed = {*from};
  // Up to 1024 lines stay in one run, more are cut into runs of 512. A fresh run can thus double
  // before it is cut again.
  const int most = end - (*from)->first <= 2 * usual ? 2 * usual : usual;
  for (int place = (*from)->first; place < end; ++place) {
    if (place - changed.back()->first == most) {
      changed.push_back(std::make_shared<LineRun>());
      changed.back()->first = place;
    }
    lines_.at(place)->join_run(changed.back(), place - changed.back()->first);
  }
  for (const auto& run : changed) run->is_numbered = false;
  // No line is left in these runs, and an empty one mustn't stay.
  if (changed.front()->first == end) changed.clear();
  const auto rest = runs_.erase(from, to);
  runs_.insert(rest, changed.begin(), changed.end());
}

void FileLines::number() {
  for (size_t i = 0; i < runs_.size(); ++i) {
    LineRun& run = *runs_[i];
    const int end = i + 1 < runs_.size() ? runs_[i + 1]->first : int(lines_.size());
    if (!std::exchange(run.is_numbered, true)) {
      for (int place = run.first; place < end; ++place)
        lines_.at(place)->number_ = place - run.first;
    }
    // Also needed for runs that were only shifted: their offsets still hold, but their first line
    // has another number.
    run.first_number = run.first + 1;
  }
}
