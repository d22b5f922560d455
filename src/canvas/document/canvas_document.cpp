#include "canvas/document/canvas_document.h"

#include "base/line_diff.h"
#include "base/text_difference.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/house_sorter.h"
#include "canvas/document/line_indentation.h"

namespace {

constexpr QStringView line_end_texts[] = {u"", u"\n", u"\r\n", u"\r"};

// Calls `take` for each line of a text. Only what Python counts as a line end splits, and one at
// the very end starts no further line.
template <typename Take>
void for_each_line(QStringView text, Take take) {
  const auto is_end = [](QChar c) { return c == u'\n' || c == u'\r'; };
  while (!text.isEmpty()) {
    const qsizetype length = std::find_if(text.begin(), text.end(), is_end) - text.begin();
    const QStringView rest = text.sliced(length);
    const LineEnd end = rest.isEmpty()             ? LineEnd::None
                        : rest.startsWith(u"\r\n") ? LineEnd::CrLf
                        : rest.startsWith(u'\n')   ? LineEnd::Lf
                                                   : LineEnd::Cr;
    take(text.first(length), end);
    text = rest.sliced(line_end_texts[int(end)].size());
  }
}

QStringView without_mark(QStringView text) {
  return text.sliced(text.startsWith(QChar::ByteOrderMark));
}

// By which a line is known again after a formatter has been there.
QStringList without_style(QStringList lines) {
  for (QString& line : lines) {
    line.removeIf([](QChar c) { return c.isSpace(); });
    line.replace('\'', '"');
  }
  return lines;
}

}  // namespace

void CanvasDocument::create_canvas_scene_content_from_py(const QString& text) {
  const QString name = structure_house_ ? structure_house_->name_line_->source_ : QString();
  structure_house_ = std::make_shared<House>();
  structure_house_->insert(0, std::make_shared<LineColumn>());
  structure_house_->name_line_ = std::make_shared<CodeLine>(name, CodeLine::Kind::Name);
  structure_house_->name_line_->up_ = structure_house_;
  structure_house_->name_line_->number_ = 0;
  grid_.emplace(structure_house_);

  lines_.clear();
  for_each_line(without_mark(text), [this](QStringView line, LineEnd) {
    lines_ += std::make_shared<CodeLine>(line.toString());
    lines_.last()->number_ = int(lines_.size());
  });
  take_line_ends(text);

  changed_name_lines_.clear();
  typed_lines_.clear();
  tokens_ = {};
  first_misnumbered_ = INT_MAX;
  lines_grown_ = 0;
  to_tokenize_ = to_sort_ = {0, int(lines_.size())};
  follow_tokens();
  sort_houses();
  tidy_houses();
  tidy(structure_house_);
  change_ = {};
  edits_ = {};
}

QString CanvasDocument::text() const {
  const QString lines = text(0, int(item_line_list_as_codelineno().size()));
  return has_byte_order_mark_ ? QChar(QChar::ByteOrderMark) + lines : lines;
}

QString CanvasDocument::text(int first, int end) const {
  const QList<LinePtr>& lines = item_line_list_as_codelineno();
  qsizetype length = 0;
  for (int i = first; i < end; ++i) length += lines[i]->source_.size() + 2;
  QString text(length, Qt::Uninitialized);
  QChar* at = text.data();
  // Appending to the text would take longer than all else.
  const auto add = [&at](QStringView part) { at = std::copy(part.begin(), part.end(), at); };
  for (int i = first; i < end; ++i) {
    add(lines[i]->source_);
    add(line_end_texts[int(line_end_at(i))]);
  }
  text.truncate(at - text.constData());
  return text;
}

LineEnd CanvasDocument::line_end_at(int index) const {
  const auto own_end = [this](const CodeLine& line) {
    return line.line_end_ == LineEnd::None ? line_end_ : line.line_end_;
  };
  const QList<LinePtr>& lines = item_line_list_as_codelineno();
  const bool is_empty = lines[index]->source_.isEmpty();
  if (!is_empty && !ends_with_line_end_ && index == lines.size() - 1) return LineEnd::None;
  const LineEnd end = own_end(*lines[index]);
  // Together they would be read as one line end.
  const bool follows_cr = is_empty && index > 0 && own_end(*lines[index - 1]) == LineEnd::Cr;
  return follows_cr && end == LineEnd::Lf ? LineEnd::CrLf : end;
}

void CanvasDocument::set_name(const QString& name) {
  structure_house_->name_line_->set_source(name, 0);
}

LinePtr CanvasDocument::get_item_line_by_lineno_in_pyfile(int number) const {
  return number == 0 ? structure_house_->name_line_ : lines_.value(number - 1);
}

BoxPtr CanvasDocument::get_item_by_rectcategory(const QList<int>& address) const {
  BoxPtr box = address.isEmpty() ? nullptr : BoxPtr(canvas_whole_grid());
  for (auto index = address.begin(); box && index != address.end(); ++index)
    box = box->member_at(*index);
  return box;
}

QList<LinePtr> CanvasDocument::get_all_item_lines_from_canvas_scene(bool with_name_lines) const {
  if (!with_name_lines) return lines_;
  QList<LinePtr> lines;
  for (const LinePtr& line : lines_) {
    lines += line;
    if (const HousePtr house = line->house()) lines += house->name_line();
  }
  return lines;
}

QList<HousePtr> CanvasDocument::get_all_flow_house_from_canvas_scene() const {
  QList<HousePtr> houses;
  for (const LinePtr& line : lines_) {
    if (const HousePtr house = line->house()) houses += house;
  }
  return houses;
}

void CanvasDocument::set_text(const LinePtr& line, QString text) {
  if (line == structure_house_->name_line_) return;
  // One line object is one line of the file.
  text.replace(u'\n', u' ').replace(u'\r', u' ');
  if (text == line->text_find()) return;
  if (line->kind_ == CodeLine::Kind::Placeholder) {
    const auto column = std::static_pointer_cast<LineColumn>(line->upitem());
    if (!column || place_in_file(column, 0) < 0) return;
    const auto house = std::static_pointer_cast<House>(column->upitem());
    const int at = place_in_file(column, 0);
    indent_placeholder(*house, uses_tabs_above(at));
    house->placeholder_ = nullptr;
    line->kind_ = CodeLine::Kind::Ordinary;
    splice(at, 0, {line});
  }
  if (indentation_length(text) > 0) typed_lines_ += line;
  change_source(line, line->white_space().toString() + text, line->text_start_);
}

void CanvasDocument::set_indent(const LinePtr& line, int indent) {
  const LinePtr in_file = line->kind_ == CodeLine::Kind::Name ? line->line_mapping() : line;
  if (!in_file) return;
  const bool use_tabs = indent > line->indent_ && (line->white_space().contains(u'\t') ||
                                                   uses_tabs_above(index_of(*in_file)));
  set_white_space(line, with_indent_width(line->white_space(), std::max(indent, 0), use_tabs));
}

void CanvasDocument::set_white_space(const LinePtr& line, const QString& white_space) {
  if (white_space == line->white_space()) return;
  change_source(line, white_space + line->text_find().toString(), white_space.size());
}

void CanvasDocument::change_source(const LinePtr& line, const QString& source, int text_start) {
  const bool is_name = line->kind_ == CodeLine::Kind::Name;
  if (!is_name) edits_.note_old_source(line);
  line->set_source(source, text_start);
  if (is_name) {
    changed_name_lines_ += line;
  } else {
    mark_changed(line);
  }
}

void CanvasDocument::mark_changed(const LinePtr& line) {
  const int at = index_of(*line);
  if (at < 0) return;
  to_tokenize_.add(at, at + 1);
  if (line->mark_ != CodeLine::Mark::None) return;
  line->mark_ = CodeLine::Mark::Changed;
  change_.changed += line;
}

bool CanvasDocument::insert_line(const ColumnPtr& column, int index, const LinePtr& line) {
  index = std::clamp(index, 0, int(column->list0().size()));
  const int at = place_in_file(column, index);
  if (at < 0 || index_of(*line) >= 0) return false;
  // It may still stand in a house that has left the file.
  if (const auto old = std::static_pointer_cast<LineColumn>(line->upitem()))
    old->remove(old->index_of(*line));
  column->insert(index, line);
  change_.columns += column;
  line->kind_ = CodeLine::Kind::Ordinary;
  QList<LinePtr> lines = {line};
  if (const HousePtr house = line->house()) lines += lines_in_file_order(*house);
  splice(at, 0, lines);
  return true;
}

bool CanvasDocument::insert_line(int at, const LinePtr& line) {
  at = std::clamp(at, 0, int(lines_.size()));
  if (at == 0) return insert_line(structure_house_->list0().first(), 0, line);
  const LinePtr& above = lines_[at - 1];
  if (const HousePtr house = above->house()) return insert_line(house->list0().first(), 0, line);
  const auto column = std::static_pointer_cast<LineColumn>(above->upitem());
  return insert_line(column, column->index_of(*above) + 1, line);
}

QList<LinePtr> CanvasDocument::create_item_lines_in_column(const QString& text,
                                                           const ColumnPtr& column,
                                                           const LinePtr& after, int left_indent) {
  if (place_in_file(column, 0) < 0 || (after && after->upitem() != column)) return {};
  int index = after ? column->index_of(*after) + 1 : 0;
  // Not into the header that the top of the column continues.
  while (!after && index < column->list0().size() && column->list0()[index]->role_.continues)
    ++index;
  const int shift = column->indent() - left_indent;
  QList<LinePtr> lines;
  for_each_line(text, [&](QStringView source, LineEnd) {
    const QStringView code = source.sliced(indentation_length(source));
    const int indent = code.isEmpty() ? 0 : std::max(indent_width(source) + shift, 0);
    const bool use_tabs = uses_tabs_above(place_in_file(column, index));
    lines += std::make_shared<CodeLine>(with_indent_width(u"", indent, use_tabs) + code.toString());
    insert_line(column, index++, lines.last());
  });
  return lines;
}

void CanvasDocument::take_line(const LinePtr& line, HouseLines house_lines) {
  const int at = index_of(*line);
  if (at < 0) return;
  if (line->house() && house_lines == HouseLines::Stay) release_house_lines(line);
  const HousePtr house = line->house();
  const int end = house ? index_of(*last_line_of(*house)) + 1 : at + 1;
  for (int i = at; i < end; ++i) {
    const LinePtr& gone = lines_[i];
    edits_.note_taken(gone, gone->number_);
    if (gone->mark_ == CodeLine::Mark::Added) {
      change_.added.removeOne(gone);
    } else {
      change_.removed += gone;
    }
    gone->mark_ = CodeLine::Mark::None;
    if (const HousePtr inner = gone->house()) {
      grid_->remove(inner);
      change_.closed += inner;
    }
  }
  const auto column = std::static_pointer_cast<LineColumn>(line->upitem());
  line->last_place_ = {column, rectcategory(*line)};
  column->remove(column->index_of(*line));
  change_.columns += column;
  splice(at, end - at, {});
}

void CanvasDocument::release_house_lines(const LinePtr& header) {
  const HousePtr house = header->house_;
  const auto around = std::static_pointer_cast<LineColumn>(header->upitem());
  int index = around->index_of(*header) + 1;
  house->remember_columns();
  to_sort_.add(index_of(*header), index_of(*last_line_of(*house)) + 1);
  for (const ColumnPtr& column : house->list0()) {
    while (!column->list0().isEmpty()) {
      const LinePtr line = column->list0().first();
      column->remove(0);
      if (line->kind_ == CodeLine::Kind::Ordinary) around->insert(index++, line);
    }
  }
  house->placeholder_ = nullptr;
  header->opens_house_ = false;
  grid_->remove(house);
  change_.closed += house;
}

void CanvasDocument::take_text(const QString& text) {
  QStringList old_sources;
  for (const LinePtr& line : std::as_const(lines_)) old_sources += line->source_;
  QStringList sources;
  for_each_line(without_mark(text),
                [&sources](QStringView line, LineEnd) { sources += line.toString(); });
  const auto [same, old_end, end] = difference_of_sequences(old_sources, sources);
  const LineMatcher matcher(without_style(old_sources.sliced(same, old_end - same)),
                            without_style(sources.sliced(same, end - same)));
  LinesState change;
  qsizetype at = same;
  qsizetype old_at = same;
  for (const EqualRun& run : matcher.runs()) {
    const qsizetype run_start = same + run.second;
    const qsizetype old_run_start = same + run.first;
    for (; at < run_start && old_at < old_run_start; ++at, ++old_at)
      change.replace_content_of_lines += {lines_[old_at], sources[at]};
    change.del_items += lines_.sliced(old_at, old_run_start - old_at);
    for (; at < run_start; ++at)
      change.add_items += {std::make_shared<CodeLine>(sources[at]), int(at) + 1};
    for (old_at = old_run_start; old_at < old_run_start + run.size; ++at, ++old_at)
      if (old_sources[old_at] != sources[at])
        change.replace_content_of_lines += {lines_[old_at], sources[at]};
  }
  take_out(*this, change.del_items);
  put_back(*this, change.add_items);
  set_contents(*this, change.replace_content_of_lines);
  take_line_ends(text);
}

void CanvasDocument::take_line_ends(const QString& text) {
  has_byte_order_mark_ = text.startsWith(QChar::ByteOrderMark);
  QList<LineEnd> ends;
  for_each_line(without_mark(text), [&ends](QStringView, LineEnd end) { ends += end; });
  for (qsizetype i = 0; i < std::min(ends.size(), lines_.size()); ++i)
    lines_[i]->line_end_ = ends[i];
  ends_with_line_end_ = ends.isEmpty() || ends.last() != LineEnd::None;
  line_end_ = ends.isEmpty() || ends[0] == LineEnd::None ? LineEnd::Lf : ends[0];
}

void CanvasDocument::begin_column(const LinePtr& line) {
  const auto column = std::dynamic_pointer_cast<LineColumn>(line->upitem());
  const int first = column ? column->index_of(*line) : 0;
  if (first == 0) return;
  const auto house = std::static_pointer_cast<House>(column->upitem());
  const auto new_column = std::make_shared<LineColumn>();
  house->insert(house->index_of(*column) + 1, new_column);
  move_lines(column, first, new_column);
  edits_.note_columns(*this);
}

void CanvasDocument::join_column(const ColumnPtr& column) {
  const auto house = std::static_pointer_cast<House>(column->upitem());
  const int index = house ? house->index_of(*column) : 0;
  if (index == 0) return;
  move_lines(column, 0, house->list0()[index - 1]);
  house->remove(index);
  edits_.note_columns(*this);
}

// The lines from `first` on, to the end of another column.
void CanvasDocument::move_lines(const ColumnPtr& from, int first, const ColumnPtr& to) {
  const QList<LinePtr> moving = from->list0_.sliced(first);
  from->list0_.resize(first);
  for (const LinePtr& line : moving) to->insert(to->list0().size(), line);
  change_.columns += {from, to};
}

void CanvasDocument::place_by_hand(const HouseGrid::PlacedHouses& houses) {
  grid_->place_by_hand(houses);
  for (const auto& [place, house] : houses) change_.moved += house;
}

void CanvasDocument::changed_add_item(const BoxPtr& box) {
  if (const auto line = std::dynamic_pointer_cast<CodeLine>(box)) {
    changed_add_item(line->upitem());
  } else if (const auto column = std::dynamic_pointer_cast<LineColumn>(box)) {
    change_.columns += column;
  } else if (const auto house = std::dynamic_pointer_cast<House>(box)) {
    change_.columns += house->list0();
  }
}

// The place of a line in the file, from 0; -1 for what is not in it.
int CanvasDocument::index_of(const CodeLine& line) const {
  if (line.kind_ != CodeLine::Kind::Ordinary || line.up_.expired()) return -1;
  // Edits since the last numbering have moved it by a few lines at most, or by all that came in.
  const int old = line.number_ - 1;
  const int limit = int(lines_.size()) + std::abs(lines_grown_) + 1;
  for (int distance = 0; distance <= limit; ++distance) {
    for (const int i : {old - distance, old + distance, old + lines_grown_ - distance,
                        old + lines_grown_ + distance}) {
      if (i >= 0 && i < lines_.size() && lines_[i].get() == &line) return i;
    }
  }
  return -1;
}

// Where a line goes in the file that is put into a column: behind the line above it in the house,
// with all that this one holds. -1 for a column that has left the file.
int CanvasDocument::place_in_file(const ColumnPtr& column, int index) const {
  const auto house = std::static_pointer_cast<House>(column->upitem());
  const LinePtr header = house ? house->header_.lock() : nullptr;
  const int above_all = header ? index_of(*header) : -1;
  if (above_all < 0 && house != structure_house_) return -1;
  for (int i = house->index_of(*column); i >= 0; --i) {
    const QList<LinePtr>& lines = house->list0()[i]->list0();
    if (i < house->index_of(*column)) index = lines.size();
    while (index > 0) {
      const LinePtr& above = lines[--index];
      if (above->kind_ != CodeLine::Kind::Ordinary) continue;
      return index_of(above->house() ? *last_line_of(*above->house()) : *above) + 1;
    }
  }
  return above_all + 1;
}

bool CanvasDocument::uses_tabs_above(int at) const {
  for (int i = at - 1; i >= 0; --i) {
    const CodeLine& line = *lines_[i];
    if (line.text_start_ > 0 && !line.text_find().isEmpty() && !line.role_.continues)
      return line.white_space().contains(u'\t');
  }
  return false;
}

void CanvasDocument::splice(int at, int removed, const QList<LinePtr>& added) {
  const int count = int(added.size());
  edits_.note_added(added);
  lines_.remove(at, removed);
  lines_.insert(at, count, nullptr);
  std::copy(added.begin(), added.end(), lines_.begin() + at);
  for (int i = 0; i < count; ++i) {
    added[i]->number_ = at + i + 1;
    added[i]->mark_ = CodeLine::Mark::Added;
  }
  change_.added += added;
  to_tokenize_.splice(at, removed, count);
  to_sort_.splice(at, removed, count);
  first_misnumbered_ = std::min(first_misnumbered_, at);
  lines_grown_ += count - removed;
}

DocumentChange CanvasDocument::settle(Houses houses) {
  copy_headers_from_name_lines();
  if (houses == Houses::Sort) end_typing();
  renumber();
  follow_tokens();
  if (houses == Houses::Sort) sort_houses();
  tidy_houses();
  copy_name_lines_from_headers();
  return take_change();
}

void CanvasDocument::copy_headers_from_name_lines() {
  for (const LinePtr& name_line : std::exchange(changed_name_lines_, {})) {
    const LinePtr header = name_line->line_mapping();
    if (!header || header->source_ == name_line->source_) continue;
    edits_.note_old_source(header);
    header->set_source(name_line->source_, name_line->text_start_);
    mark_changed(header);
  }
}

// Blanks typed in front of a line are its indentation once it is left.
void CanvasDocument::end_typing() {
  for (const LinePtr& typed : std::exchange(typed_lines_, {})) {
    const LinePtr line = line_in_file(typed);
    const qsizetype text_start = indentation_length(line->source_);
    if (text_start != line->text_start_) change_source(line, line->source_, text_start);
  }
}

void CanvasDocument::renumber() {
  for (int i = first_misnumbered_; i < lines_.size(); ++i) lines_.at(i)->number_ = i + 1;
  first_misnumbered_ = INT_MAX;
  lines_grown_ = 0;
}

void CanvasDocument::follow_tokens() {
  const auto [changed, other_roles] = tokens_.follow(lines_, std::exchange(to_tokenize_, {}));
  change_.recoloured = changed;
  if (other_roles.is_set()) to_sort_.add(other_roles.first, other_roles.end);
}

void CanvasDocument::sort_houses() {
  if (!to_sort_.is_set()) return;
  HouseSorter sorter(lines_, structure_house_, change_);
  sorter.sort(std::exchange(to_sort_, {}));
  for (const HousePtr& house : std::as_const(change_.closed)) {
    const LinePtr header = house->header_.lock();
    if (header && !header->opens_house_) grid_->remove(house);
  }
  for (const HousePtr& house : sorter.homeless()) {
    if (!house->placed_by_hand_) grid_->remove(house);
  }
  for (const HousePtr& house : sorter.homeless()) {
    if (!house->upitem()) grid_->add(house, lines_);
  }
  change_.moved += sorter.homeless();
}

void CanvasDocument::tidy_houses() {
  for (const HousePtr& house : std::as_const(change_.opened)) tidy(house);
  for (const ColumnPtr& column : QList(change_.columns)) {
    if (const auto house = std::static_pointer_cast<House>(column->upitem())) tidy(house);
  }
}

// A house on the canvas has no empty columns, and a placeholder when it has nothing else.
void CanvasDocument::tidy(const HousePtr& house) {
  const LinePtr header = house->header_.lock();
  if (header && !header->opens_house_) return;
  qsizetype count = 0;
  for (const ColumnPtr& column : house->list0()) count += column->list0().size();
  if (house->placeholder_ && count > 1) {
    const auto column = std::static_pointer_cast<LineColumn>(house->placeholder_->upitem());
    column->remove(column->index_of(*house->placeholder_));
    house->placeholder_ = nullptr;
  }
  for (int i = int(house->list0().size()) - 1; i >= 0 && house->list0().size() > 1; --i) {
    if (house->list0()[i]->list0().isEmpty()) house->remove(i);
  }
  if (count > 0) return;
  house->placeholder_ = std::make_shared<CodeLine>(QString(), CodeLine::Kind::Placeholder);
  house->list0().first()->insert(0, house->placeholder_);
  indent_placeholder(*house);
}

// Like the body to come. Whether that needs tabs is seen when there is one.
void CanvasDocument::indent_placeholder(const House& house, bool use_tabs) {
  const LinePtr header = house.header_.lock();
  if (!house.placeholder_ || !header) return;
  const QString white_space =
      with_indent_width(header->white_space(), header->indent_ + 4, use_tabs);
  house.placeholder_->set_source(white_space, white_space.size());
}

void CanvasDocument::copy_name_lines_from_headers() {
  const auto copy = [this](const House& house, const CodeLine& header) {
    house.name_line_->set_source(header.source_, header.text_start_);
    indent_placeholder(house);
  };
  QList<LinePtr> name_lines;
  for (const LinePtr& line : std::as_const(change_.changed)) {
    const HousePtr house = line->mark_ == CodeLine::Mark::Changed ? line->house() : nullptr;
    if (house) {
      copy(*house, *line);
      name_lines += house->name_line_;
    }
  }
  for (const HousePtr& house : std::as_const(change_.opened)) copy(*house, *house->header_.lock());
  change_.changed += name_lines;
}

DocumentChange CanvasDocument::take_change() {
  DocumentChange change = std::exchange(change_, {});
  change.changed.removeIf([](const LinePtr& line) {
    return line->kind_ == CodeLine::Kind::Ordinary && line->mark_ != CodeLine::Mark::Changed;
  });
  for (const LinePtr& line : change.changed + change.added) line->mark_ = CodeLine::Mark::None;
  std::sort(change.columns.begin(), change.columns.end());
  change.columns.erase(std::unique(change.columns.begin(), change.columns.end()),
                       change.columns.end());
  return change;
}
