#include "canvas/document/house_sorter.h"

#include "canvas/document/canvas_tree.h"

void HouseSorter::sort(LineRange changed, bool same_statements) {
  if (!same_statements || !put_into_statement(changed)) put_lines(changed);
  change_.columns += moves_.finish();
}

// Lines in the middle of a statement stand with the one above and change nothing else. An open
// bracket can have very many.
bool HouseSorter::put_into_statement(LineRange changed) {
  if (changed.end >= lines_.size()) return false;
  const auto is_inside = [this](int line) {
    return lines_[line]->role_.continues && !lines_[line]->opens_house_;
  };
  for (int line = changed.first; line <= changed.end; ++line)
    if (!is_inside(line)) return false;
  const CodeLine& above = *lines_[changed.first - 1];
  const HousePtr house = above.house() ? above.house() : get_uphouse(above);
  const ColumnPtr column = column_below(above);
  for (int line = changed.first; line < changed.end; ++line)
    if (get_uphouse(*lines_[line]) != house) moves_.move(lines_[line], column);
  return true;
}

void HouseSorter::put_lines(LineRange changed) {
  int line = std::max(statement_before(changed.first), 0);
  enter_houses_around(line);
  while (line < lines_.size()) {
    const CodeLine::Role& role = lines_[line]->role_;
    if (!role.has_code) {
      waiting_.push_back(line++);
      continue;
    }
    leave_houses(role.column);
    const OpenHouse& open = open_.back();
    if (line >= changed.end && !open.reaches_elsewhere && get_uphouse(*lines_[line]) == open.house)
      return;
    const int end = end_of_statement(line);
    put_statement(line, end);
    line = end;
  }
  leave_houses(0);
}

// The line on which the statement above begins.
int HouseSorter::statement_before(int line) const {
  do --line;
  while (line >= 0 && (!lines_[line]->role_.has_code || lines_[line]->role_.continues));
  return line;
}

int HouseSorter::end_of_statement(int line) const {
  do ++line;
  while (line < lines_.size() && lines_[line]->role_.continues);
  return line;
}

void HouseSorter::enter_houses_around(int line) {
  HousePtr house = line < lines_.size() ? get_uphouse(*lines_[line]) : nullptr;
  while (house && house != structure_house_) {
    const LinePtr header = house->header_.lock();
    open_.push_back({house});
    house = get_uphouse(*header);
  }
  open_.push_back({structure_house_});
  std::reverse(open_.begin(), open_.end());
  for (size_t i = 0; i + 1 < open_.size(); ++i)
    open_[i].last_line = open_[i + 1].house->header_.lock()->place();
}

// Code in this column ends all houses whose headers stand no further left. Of the blank and comment
// lines before it, those at the end of a house that are indented no deeper than its header stay
// with the house around it.
void HouseSorter::leave_houses(int column) {
  auto next = waiting_.begin();
  for (; open_.size() > 1 && open_.back().house->column_ >= column; open_.pop_back()) {
    const auto is_inside = [&](int line) {
      return lines_[line]->role_.column > open_.back().house->column_;
    };
    const auto end =
        std::find_if(waiting_.rbegin(), std::make_reverse_iterator(next), is_inside).base();
    for (; next < end; ++next) put(*next);
  }
  for (; next < waiting_.end(); ++next) put(*next);
  waiting_.clear();
}

// Into the innermost open house, behind the last line put there.
void HouseSorter::put(int line, bool is_header) {
  const LinePtr& moving = lines_[line];
  if (!is_header && std::exchange(moving->opens_house_, false)) {
    moving->house_->remember_columns();
    change_.closed += moving->house_;
  }
  OpenHouse& open = open_.back();
  if (get_uphouse(*moving) != open.house) moves_.move(moving, next_column(open, moving));
  open.last_line = line;
}

ColumnPtr HouseSorter::next_column(const OpenHouse& open, const LinePtr& line) const {
  const QList<ColumnPtr>& columns = open.house->list0();
  const bool is_first = open.last_line < 0;
  const ColumnPtr column =
      is_first ? columns.first()
               : std::static_pointer_cast<LineColumn>(lines_[open.last_line]->upitem());
  if (columns.size() == 1) return column;
  // A house that comes back has its columns as the user divided them, unless the line stands
  // further down now.
  const auto begins_with_line = [&line](const ColumnPtr& other) {
    return other->list0().isEmpty() && other->first_line_.lock() == line;
  };
  const auto below = columns.begin() + (is_first ? 0 : columns.indexOf(column) + 1);
  const auto own = std::find_if(below, columns.end(), begins_with_line);
  return own == columns.end() ? column : *own;
}

// The lines that continue a header are the first of its house, all others stay together.
void HouseSorter::put_statement(int first, int end) {
  const LinePtr& line = lines_[first];
  const bool is_header = line->role_.begins_header && lines_[end - 1]->role_.ends_with_colon;
  const HousePtr house_before = is_header ? get_uphouse(*line) : nullptr;
  put(first, is_header);
  if (is_header) open_house(line, house_before != open_.back().house);
  for (int i = first + 1; i < end; ++i) put(i);
}

void HouseSorter::open_house(const LinePtr& header, bool moved) {
  HousePtr& house = header->house_;
  if (!house) {
    house = std::make_shared<House>();
    house->insert(0, std::make_shared<LineColumn>());
    house->name_line_ = std::make_shared<CodeLine>(header->source_, CodeLine::Kind::Name);
    house->name_line_->up_ = house;
    house->header_ = header;
  }
  const bool is_new = !std::exchange(header->opens_house_, true) || !house->upitem();
  const int depth = int(open_.size()) - 1;
  const OpenHouse& around = open_.back();
  const bool has_moved = is_new || moved || house->depth_ != depth || around.has_moved;
  const int column = header->role_.column;
  const bool reaches_elsewhere = has_moved || house->column_ != column || around.reaches_elsewhere;
  house->depth_ = depth;
  house->column_ = column;
  if (is_new) change_.opened += house;
  if (has_moved) homeless_ += house;
  open_.push_back({house, has_moved, reaches_elsewhere});
}
