/*
 * Collects moves of lines between columns and carries them out together. move() changes the column
 * that a line names at once, but the lists of the columns stay as they were until finish(), which
 * first takes out what leaves and then puts in what comes. Both steps search by place, so the
 * lists must be in file order.
 */
#include "canvas/document/column_moves.h"

void ColumnMoves::move(const LinePtr& line, const ColumnPtr& to) {
  if (const auto from = std::static_pointer_cast<LineColumn>(line->upitem())) {
    Leaving& leaving = leaving_[from];
    if (!leaving.first) leaving.first = line;
    // The last call counts, so the lines that leave a column must be handed in from the top down.
    leaving.last = line;
    const Box& box = *line;
    from->may_be_narrower |= box.x + box.w >= from->w;
  }
  line->up_ = to;
  if (to) coming_[to] += line;
}

QList<ColumnPtr> ColumnMoves::finish() {
  QList<ColumnPtr> changed;
  for (const auto& [column, leaving] : std::exchange(leaving_, {}).asKeyValueRange()) {
    QList<LinePtr>& lines = column->list0_;
    const auto from = std::ranges::lower_bound(lines, leaving.first->place(), {}, &CodeLine::place);
    const auto to = std::ranges::upper_bound(lines, leaving.last->place(), {}, &CodeLine::place);
    const auto stands_elsewhere = [&column](const LinePtr& line) {
      return line->up_.lock() != column;
    };
    const auto rest = std::remove_if(from, to, stands_elsewhere);
    // If three of the four lines at 3 to 6 leave, the column hears (3, 4, 1): where, how many
    // before, how many after.
    column->members_changed(int(from - lines.begin()), int(to - from), int(rest - from));
    lines.erase(rest, to);
    changed += column;
  }
  for (auto [column, coming] : std::exchange(coming_, {}).asKeyValueRange()) {
    if (!std::ranges::is_sorted(coming, {}, &CodeLine::place))  // from houses within one another
      std::ranges::sort(coming, {}, &CodeLine::place);
    QList<LinePtr>& lines = column->list0_;
    const auto next =
        std::ranges::upper_bound(lines, coming.first()->place(), {}, &CodeLine::place);
    const bool stay_together = next == lines.end() || coming.last()->place() < (*next)->place();
    const auto first = int(next - lines.begin());
    const auto at = stay_together ? first : int(lines.size());
    // With places 10, 20 and 30 in the column, 12 and 15 go in together: (1, 0, 2). But 12 and 25
    // have 20 between them, so they are appended and merged: (1, 2, 4).
    column->members_changed(first, at - first, at - first + int(coming.size()));
    lines.insert(at, coming.size(), nullptr);
    std::ranges::copy(coming, lines.begin() + at);
    if (!stay_together) std::ranges::inplace_merge(lines, lines.begin() + at, {}, &CodeLine::place);
    // A column that has both lost and gained lines is in the result twice.
    changed += column;
  }
  return changed;
}
