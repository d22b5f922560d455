/*
 * Keeps a text as line objects that stand in two orders at once: a flat list in the order of the
 * file, and the columns of nested houses that header lines open. Edits change both and note what
 * they touched in to_tokenize_, to_sort_ and change_, while edits_ gathers the record for undo.
 * settle() then works through these notes: tokens first, houses by the new tokens, placeholders
 * and name lines last, and hands the collected change to the caller. The mark on a line says which
 * part of the pending change it belongs to, and take_change() sets it back.
 */
#include "canvas/document/canvas_document.h"

#include "base/python_text.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/house_sorter.h"
#include "canvas/document/line_indentation.h"

void CanvasDocument::create_canvas_scene_content_from_py(const QString& text) {
  // Read before the old structure house is replaced below, since the name is the one thing that
  // outlives new content.
  const QString name = structure_house_ ? structure_house_->name_line_->source_ : QString();
  structure_house_ = std::make_shared<House>();
  structure_house_->insert(0, std::make_shared<LineColumn>());
  structure_house_->name_line_ = std::make_shared<CodeLine>(name, CodeLine::Kind::Name);
  structure_house_->name_line_->up_ = structure_house_;
  structure_house_->name_line_->number_ = 0;
  grid_.emplace(structure_house_);

  QList<LinePtr> lines;
  for (const QString& source : file_lines(python_source(text), LineEnds::Drop))
    lines += std::make_shared<CodeLine>(source);
  lines_.begin_with(lines);
  // Comes after begin_with(), because the line ends are matched with the lines now in the list.
  take_line_ends(text);

  changed_name_lines_.clear();
  typed_lines_.clear();
  tokens_ = {};
  tabs_ = {};
  is_arranged_ = false;
  // The whole file is pending, so the two calls below run the same steps as settle() does after an
  // edit, over all lines.
  to_tokenize_ = to_sort_ = {0, int(lines.size())};
  follow_tokens();
  sort_houses();
  tidy_houses();
  // tidy_houses() reaches houses through change_ alone. The structure house has no header that
  // opens it, so it is tidied here directly and gets its placeholder when the file has no lines.
  tidy(structure_house_);
  // Building the content is not an edit: the next settle() must not report these lines, and undo
  // starts from this state.
  change_ = {};
  edits_ = {};
}

QString CanvasDocument::text() const {
  // The byte-order mark is added for the whole text alone; a part from text(first, end) comes
  // without it.
  const QString lines = text(0, int(item_line_list_as_codelineno().size()));
  return has_byte_order_mark() ? QChar(QChar::ByteOrderMark) + lines : lines;
}

QString CanvasDocument::text(int first, int end) const {
  return line_endings_.text(lines_.list(), first, end);
}

void CanvasDocument::set_name(const QString& name) {
  // Set directly, with no mark and no undo note, because this line is not part of the file.
  // set_text() refuses it for the same reason.
  structure_house_->name_line_->set_source(name, 0);
}

LinePtr CanvasDocument::get_item_line_by_lineno_in_pyfile(int number) const {
  // Line n stands at index n - 1. A number past the end gives a null line, as value() does not
  // fail there.
  return number == 0 ? structure_house_->name_line_ : lines_.list().value(number - 1);
}

// Walks down from the grid, one index per level: {2, 0, 5} is the sixth member of the first member
// of the grid's third member. An empty address gives null, and the walk stops at the first step
// that gives null.
BoxPtr CanvasDocument::get_item_by_rectcategory(const QList<int>& address) const {
  BoxPtr box = address.isEmpty() ? nullptr : BoxPtr(canvas_whole_grid());
  for (auto index = address.begin(); box && index != address.end(); ++index)
    box = box->member_at(*index);
  return box;
}

QList<LinePtr> CanvasDocument::get_all_item_lines_from_canvas_scene(bool with_name_lines) const {
  if (!with_name_lines) return lines_.list();
  QList<LinePtr> lines;
  for (const LinePtr& line : lines_.list()) {
    lines += line;
    // Name lines are not in lines_, so they are put in here. The result therefore can't be indexed
    // by line number.
    if (const HousePtr house = line->house()) lines += house->name_line();
  }
  return lines;
}

QList<HousePtr> CanvasDocument::get_all_flow_house_from_canvas_scene() const {
  QList<HousePtr> houses;
  // Headers come in file order, so an outer house stands before the houses inside it.
  for (const LinePtr& line : lines_.list()) {
    if (const HousePtr house = line->house()) houses += house;
  }
  return houses;
}

// Takes the text without its indentation, which the line keeps. A placeholder becomes a real line
// of the file on the way.
void CanvasDocument::set_text(const LinePtr& line, QString text) {
  if (line == structure_house_->name_line_) return;
  // One line object is one line of the file.
  text.replace(u'\n', u' ').replace(u'\r', u' ');
  // Compared after the line breaks are replaced, so that a text that comes to the same leaves no
  // mark and no undo note.
  if (text == line->text_find()) return;
  if (line->kind_ == CodeLine::Kind::Placeholder) {
    const auto column = std::static_pointer_cast<LineColumn>(line->upitem());
    const int at = column ? lines_above(column, 0) : -1;
    if (at < 0) return;
    const auto house = std::static_pointer_cast<House>(column->upitem());
    // Must run while the house still points to its placeholder, as indent_placeholder() does
    // nothing otherwise. It gives the line the blanks that are put in front of the text below.
    indent_placeholder(*house, uses_tabs_at(at));
    // Cleared before insert(), which drops the placeholder of the house it fills and would take
    // this very line out of its column.
    house->placeholder_ = nullptr;
    insert({{column, {at, {line}}}});
  }
  // Typed blanks count as text for now. With 4 blanks of indentation and the text "  x" the source
  // begins with 6 blanks, but text_start_ stays 4 until end_typing() moves it to 6.
  if (indentation_length(text) > 0) typed_lines_ += line;
  change_source(line, line->white_space().toString() + text, line->text_start_);
}

void CanvasDocument::set_indent(const LinePtr& line, int indent) {
  // A name line has no place in the file, so its header is asked for the place where the tabs are
  // looked up.
  const LinePtr in_file = line->kind_ == CodeLine::Kind::Name ? line->line_mapping() : line;
  if (!in_file) return;
  // Tabs matter when the indentation grows; for a smaller one the existing white space is cut down
  // without asking the lines around.
  const bool use_tabs = indent > line->indent_ &&
                        (line->white_space().contains(u'\t') || uses_tabs_at(in_file->place()));
  set_white_space(line, with_indent_width(line->white_space(), std::max(indent, 0), use_tabs));
}

void CanvasDocument::set_white_space(const LinePtr& line, const QString& white_space) {
  if (white_space == line->white_space()) return;
  change_source(line, white_space + line->text_find().toString(), white_space.size());
}

void CanvasDocument::change_source(const LinePtr& line, const QString& source, int text_start) {
  const bool is_name = line->kind_ == CodeLine::Kind::Name;
  // Has to come before set_source(), which overwrites what undo needs. For a name line this is
  // done later, when its text reaches the header in copy_headers_from_name_lines().
  if (!is_name) edits_.note_old_source(line);
  line->set_source(source, text_start);
  if (is_name) {
    changed_name_lines_ += line;
  } else {
    mark_changed(line);
  }
}

void CanvasDocument::mark_changed(const LinePtr& line) {
  const int at = line->place();
  // A line outside the file has nothing to be tokenized or reported; it is looked at when it is
  // inserted.
  if (at < 0) return;
  // Done even for a line that is marked already, since its text may have changed again after the
  // last settle().
  to_tokenize_.add(at, at + 1);
  if (at < tabs_.place) tabs_ = {};
  // An added line is reported as added, and a changed one is in the list already, so neither gets
  // another entry.
  if (line->mark_ != CodeLine::Mark::None) return;
  line->mark_ = CodeLine::Mark::Changed;
  change_.changed += line;
}

bool CanvasDocument::insert_lines(const ColumnPtr& column, int index, const QList<LinePtr>& lines) {
  // An index below 0 means the top of the column and one past its end means the end. The result is
  // -1 for a column that has left the file.
  const int place = lines_above(column, std::clamp(index, 0, int(column->list0().size())));
  return place >= 0 && insert({{column, {place, lines}}});
}

// The places are those in the finished file. With 10 lines and blocks of 3 lines at 2 and 1 line
// at 8, the second has old place 8 - 3 = 5: it joins the column below old line index 4 and arrives
// at 5 + 3 = 8.
bool CanvasDocument::insert_lines(const QList<FileLines::Block>& blocks, HouseLines others) {
  QList<Arrival> arrivals;
  int inserted = 0;
  for (const auto& [wanted, lines] : blocks) {
    // Clamped to the present list, so a place beyond the end appends the block.
    const int old_place = std::clamp(wanted - inserted, 0, int(lines_.list().size()));
    const LinePtr above = old_place > 0 ? lines_.list()[old_place - 1] : nullptr;
    const ColumnPtr column = above ? column_below(*above) : structure_house_->list0().first();
    arrivals.append({column, {old_place + inserted, lines}});
    inserted += int(lines.size());
  }
  return insert(arrivals, others);
}

bool CanvasDocument::insert(const QList<Arrival>& arrivals, HouseLines others) {
  // The lines that still need a place. Taking one removes it from the set, so a line that is
  // listed twice, or that is in the file already, is passed over.
  QSet<LinePtr> waiting;
  for (const Arrival& arrival : arrivals) {
    for (const LinePtr& line : arrival.block.lines)
      if (line->place() < 0) waiting += line;
  }
  QList<FileLines::Block> blocks;
  QList<LinePtr> added;
  ColumnMoves moves;
  // Corrects the places of later blocks, which were counted with the listed lines. A header listed
  // alone that brings 4 house lines adds 4, so a block meant for 20 goes to 24; a line passed over
  // subtracts 1.
  int more_than_listed = 0;
  for (const auto& [column, block] : arrivals) {
    drop_placeholder(*std::static_pointer_cast<House>(column->upitem()));
    QList<LinePtr> coming;
    for (auto line = block.lines.begin(); line != block.lines.end(); ++line) {
      if (!waiting.remove(*line)) continue;
      leave_old_column(*line);
      (*line)->kind_ = CodeLine::Kind::Ordinary;
      moves.move(*line, column);
      coming += *line;
      if (const HousePtr house = (*line)->house())
        coming += come_with_house(*house, {line + 1, block.lines.end()}, waiting, others);
    }
    if (!coming.isEmpty()) blocks += {block.place + more_than_listed, coming};
    more_than_listed += int(coming.size() - block.lines.size());
    added += coming;
  }
  if (blocks.isEmpty()) return false;
  for (const LinePtr& line : std::as_const(added)) line->mark_ = CodeLine::Mark::Added;
  edits_.note_added(added);
  change_.added += added;
  lines_.insert(blocks);
  change_.columns += moves.finish();
  // The range runs from the first block to the end of the last, old lines between them included.
  // With 3 lines at 2 and 1 at 8 it is 2 to 9, so 7 - 4 = 3 old lines give way to 7.
  const int first = blocks.first().place;
  const int end = blocks.last().place + int(blocks.last().lines.size());
  lines_moved(first, end - first - int(added.size()), end - first);
  return true;
}

// It may still stand in a house that has left the file.
void CanvasDocument::leave_old_column(const LinePtr& line) {
  // A newly made line has no column yet and needs nothing here.
  if (const auto column = std::static_pointer_cast<LineColumn>(line->upitem()))
    column->remove(column->index_of(*line));
}

// The lines that come in with their house, behind its header. Those that wait for another place
// leave the house.
QList<LinePtr> CanvasDocument::come_with_house(const House& house, std::span<const LinePtr> next,
                                               QSet<LinePtr>& waiting, HouseLines others) {
  QList<LinePtr> lines = lines_in_file_order(house);
  const auto size = size_t(lines.size());
  // When the block goes on with exactly the lines of the house, they return with its columns
  // untouched. The size is tested first because first() needs that many elements.
  if (next.size() >= size && std::ranges::equal(lines, next.first(size))) {
    for (const LinePtr& line : std::as_const(lines)) waiting.remove(line);
    return lines;
  }
  // Lines listed elsewhere stay in `waiting`; insert() takes them out of this house when it
  // reaches them.
  lines.removeIf([&waiting](const LinePtr& line) { return waiting.contains(line); });
  if (others == HouseLines::Go) return lines;
  // With Stay the remaining lines don't come in, so they must leave the house too, or it would
  // hold lines that are not in the file.
  for (const LinePtr& line : std::as_const(lines)) leave_old_column(line);
  return {};
}

QList<LinePtr> CanvasDocument::create_item_lines_in_column(const QString& text,
                                                           const ColumnPtr& column,
                                                           const LinePtr& after, int left_indent) {
  if (lines_above(column, 0) < 0 || (after && after->upitem() != column)) return {};
  int index = after ? column->index_of(*after) + 1 : 0;
  // Not into the header that the top of the column continues.
  while (!after && index < column->list0().size() && column->list0()[index]->role_.continues)
    ++index;
  // Moves the text as a block. In a column indented by 8 with `left_indent` 4, an indent of 4
  // becomes 8 and one of 8 becomes 12. A result below 0 becomes 0, and lines without code get no
  // indentation at all.
  const int shift = column->indent() - left_indent;
  const bool use_tabs = uses_tabs_at(lines_above(column, index));
  QList<LinePtr> lines;
  for (const QStringView source : file_lines(with_line_feeds(text), LineEnds::Drop)) {
    const QStringView code = source.sliced(indentation_length(source));
    const int indent = code.isEmpty() ? 0 : std::max(indent_width(source) + shift, 0);
    lines += std::make_shared<CodeLine>(with_indent_width(u"", indent, use_tabs) + code.toString());
  }
  insert_lines(column, index, lines);
  return lines;
}

void CanvasDocument::take_line(const LinePtr& line, HouseLines house_lines) {
  if (line->place() < 0) return;
  if (line->house() && house_lines == HouseLines::Stay) {
    ColumnMoves moves;
    // The house is given up first, so that take_whole() takes the header alone.
    release_house_lines(line, moves);
    change_.columns += moves.finish();
  }
  take_whole({line});
}

// Takes scattered lines in one go. Working in file order, it sees a header before the lines of its
// house and can decide about them together.
void CanvasDocument::take_lines(const QList<LinePtr>& lines) {
  QList<LinePtr> sorted = lines;
  sorted.removeIf([](const LinePtr& line) { return line->place() < 0; });
  std::ranges::sort(sorted, {}, &CodeLine::place);
  const QSet<LinePtr> going(sorted.begin(), sorted.end());
  QList<LinePtr> whole;
  ColumnMoves moves;
  int gone_before = 0;  // this place
  for (const LinePtr& line : std::as_const(sorted)) {
    // Passes over lines that go with a house already taken, and also a line that is listed twice.
    if (line->place() < gone_before) continue;
    whole += line;
    gone_before = line->place() + 1;
    const HousePtr house = line->house();
    if (!house) continue;
    const int end = last_line_of(*house)->place() + 1;
    const auto from = lines_.list().begin() + gone_before;
    const auto to = lines_.list().begin() + end;
    const auto stays = [&going](const LinePtr& inner) { return !going.contains(inner); };
    if (std::find_if(from, to, stays) == to)
      gone_before = end;
    else
      release_house_lines(line, moves);
  }
  // Before take_whole(), which records the column and address of the lines as they stand then.
  change_.columns += moves.finish();
  if (!whole.isEmpty()) take_whole(whole);
}

// In the order of the file.
void CanvasDocument::take_whole(const QList<LinePtr>& lines) {
  const int first = lines.first()->place();
  QList<LinePtr> leaving;
  ColumnMoves moves;
  for (const LinePtr& line : lines) {
    const HousePtr house = line->house();
    const int end = (house ? last_line_of(*house) : line)->place() + 1;
    leaving += lines_.list().sliced(line->place(), end - line->place());
    // Recorded for the listed lines alone. Lines inside a house that goes keep their columns
    // there, so the house can come back as it was.
    line->last_place_ = {line->upitem(), rectcategory(*line)};
    moves.move(line, nullptr);
  }
  const int end = leaving.last()->place() + 1;
  for (const LinePtr& line : std::as_const(leaving)) {
    edits_.note_taken(line, line->number());
    // Tells the next sort that it can't rely on the same statements being there.
    if (line->begins_statement()) same_statements_ = false;
    // A line that was added since the last settle() is not reported as removed. Its entry in
    // change_.added is dropped by take_change(), which no longer finds the Added mark.
    if (line->mark_ != CodeLine::Mark::Added) change_.removed += line;
    line->mark_ = CodeLine::Mark::Leaving;
    if (const HousePtr house = line->house()) {
      grid_->remove(house);
      change_.closed += house;
    }
  }
  change_.columns += moves.finish();
  // Lines between `first` and `end` may stay, so the Leaving mark picks out those that go. The
  // marks are cleared only afterwards.
  lines_.remove(first, end,
                [](const LinePtr& line) { return line->mark_ == CodeLine::Mark::Leaving; });
  for (const LinePtr& line : std::as_const(leaving)) line->mark_ = CodeLine::Mark::None;
  lines_moved(first, end - first, end - first - int(leaving.size()));
}

// The lines of a house stay behind when its header goes.
void CanvasDocument::release_house_lines(const LinePtr& header, ColumnMoves& moves) {
  const HousePtr house = header->house_;
  const auto around = std::static_pointer_cast<LineColumn>(header->upitem());
  // Called while the lines are still in their columns, which the moves below empty.
  house->remember_columns();
  to_sort_.add(header->place(), last_line_of(*house)->place() + 1);
  // Otherwise the placeholder would be moved out with the real lines.
  drop_placeholder(*house);
  for (const ColumnPtr& column : house->list0())
    for (const LinePtr& line : column->list0()) moves.move(line, around);
  header->opens_house_ = false;
  grid_->remove(house);
  change_.closed += house;
}

void CanvasDocument::take_line_ends(const QString& text) {
  line_endings_ = LineEndings(text, lines_.list());
}

void CanvasDocument::begin_column(const LinePtr& line) {
  const auto column = std::dynamic_pointer_cast<LineColumn>(line->upitem());
  const int first = column ? column->index_of(*line) : 0;
  // Nothing to divide when the line is already at the top of its column, or in no column. For
  // index 2 of 5 lines, the first two stay and the other three go into the new column.
  if (first == 0) return;
  const auto house = std::static_pointer_cast<House>(column->upitem());
  const auto new_column = std::make_shared<LineColumn>();
  house->insert(house->index_of(*column) + 1, new_column);
  move_lines(column, first, new_column);
  is_arranged_ = true;
  edits_.note_arrangement(*this);
}

void CanvasDocument::join_column(const ColumnPtr& column) {
  const auto house = std::static_pointer_cast<House>(column->upitem());
  const int index = house ? house->index_of(*column) : 0;
  // The leftmost column has no neighbour to join, and a column without a house has none either.
  if (index == 0) return;
  move_lines(column, 0, house->list0()[index - 1]);
  house->remove(index);
  is_arranged_ = true;
  edits_.note_arrangement(*this);
}

// The lines from `first` on, to the end of another column.
void CanvasDocument::move_lines(const ColumnPtr& from, int first, const ColumnPtr& to) {
  // Copied out first, because the resize below drops them from the old column.
  const QList<LinePtr> moving = from->list0_.sliced(first);
  from->list0_.resize(first);
  from->may_be_narrower = true;
  from->members_changed(first, int(moving.size()), 0);
  for (const LinePtr& line : moving) to->insert(to->list0().size(), line);
  change_.columns += {from, to};
}

void CanvasDocument::place_by_hand(const HouseGrid::PlacedHouses& houses) {
  grid_->place_by_hand(houses);
  for (const auto& [place, house] : houses) change_.moved += house;
  // An empty list places nothing and so doesn't count as an arrangement.
  if (houses.isEmpty()) return;
  is_arranged_ = true;
  edits_.note_arrangement(*this);
}

void CanvasDocument::place_as_usual() {
  if (!is_arranged_) return;
  QList<HousePtr> houses = get_all_flow_house_from_canvas_scene();
  houses.removeIf([](const HousePtr& house) { return !house->placed_by_hand_; });
  // All of them leave the grid before the first is added again, so that none is placed while
  // another still has its place by hand.
  for (const HousePtr& house : std::as_const(houses)) {
    grid_->remove(house);
    house->placed_by_hand_ = false;
  }
  for (const HousePtr& house : std::as_const(houses)) grid_->add(house, lines_.list());
  change_.moved += houses;
}

void CanvasDocument::shift_column(const ColumnPtr& column, double shift) {
  // exchange() returns the old shift, so setting the same value again records nothing.
  if (std::exchange(column->shift_, shift) == shift) return;
  is_arranged_ = true;
  edits_.note_arrangement(*this);
}

void CanvasDocument::changed_add_item(const BoxPtr& box) {
  if (const auto line = std::dynamic_pointer_cast<CodeLine>(box)) {
    // Repeats the call with the box above the line: a column is noted itself, a house notes all
    // its columns, and no box above ends it without effect.
    changed_add_item(line->upitem());
  } else if (const auto column = std::dynamic_pointer_cast<LineColumn>(box)) {
    change_.columns += column;
  } else if (const auto house = std::dynamic_pointer_cast<House>(box)) {
    change_.columns += house->list0();
  }
}

int CanvasDocument::lines_above(const ColumnPtr& column, int index) const {
  const auto house = std::static_pointer_cast<House>(column->upitem());
  const LinePtr header = house ? house->header_.lock() : nullptr;
  // The structure house has no header and keeps -1, so its top is place 0. For a house with its
  // header at 7, the top is 8.
  const int above_all = header ? header->place() : -1;
  if (above_all < 0 && house != structure_house_) return -1;
  for (int i = house->index_of(*column); i >= 0; --i) {
    const QList<LinePtr>& lines = house->list0()[i]->list0();
    // Columns further left come earlier in the file, so they are searched from their last line
    // upwards.
    if (i < house->index_of(*column)) index = lines.size();
    while (index > 0) {
      const LinePtr& above = lines[--index];
      if (above->kind_ != CodeLine::Kind::Ordinary) continue;
      // A line that opens a house has that whole house between itself and the next line of its
      // column.
      return (above->house() ? last_line_of(*above->house()) : above)->place() + 1;
    }
  }
  return above_all + 1;
}

// As the next indented line above, or else below. The lines of an open bracket don't count, and
// there can be many: whoever asks for one after the other starts from the last answer.
bool CanvasDocument::uses_tabs_at(int at) {
  const auto is_indented = [](const LinePtr& line) {
    return line->text_start_ > 0 && !line->text_find().isEmpty() && !line->role_.continues;
  };
  if (tabs_.place > at) tabs_ = {};
  const auto place = lines_.list().cbegin() + at;
  const auto last_answer = std::make_reverse_iterator(lines_.list().cbegin() + tabs_.place);
  const auto above = std::find_if(std::make_reverse_iterator(place), last_answer, is_indented);
  if (above != last_answer) {
    tabs_.uses_tabs = (*above)->white_space().contains(u'\t');
  } else if (tabs_.place == 0) {
    const auto below = std::find_if(place, lines_.list().cend(), is_indented);
    tabs_.uses_tabs = below != lines_.list().cend() && (*below)->white_space().contains(u'\t');
  }
  tabs_.place = at;
  return tabs_.uses_tabs;
}

// After `removed` lines from `first` on have given way to `added` ones.
void CanvasDocument::lines_moved(int first, int removed, int added) {
  // Both pending ranges are places in the list, so they have to follow every change of it before
  // the next settle().
  to_tokenize_.splice(first, removed, added);
  to_sort_.splice(first, removed, added);
  tabs_ = {};
}

// The order matters: name lines and typed blanks change sources and so come before the tokens, the
// tokens decide what is to be sorted, and sorting opens the houses whose name lines are filled
// last. With Keep, the typed lines and the range to sort wait for a later call with Sort.
DocumentChange CanvasDocument::settle(Houses houses) {
  copy_headers_from_name_lines();
  if (houses == Houses::Sort) end_typing();
  lines_.number();
  follow_tokens();
  if (houses == Houses::Sort) sort_houses();
  tidy_houses();
  copy_name_lines_from_headers();
  return take_change();
}

void CanvasDocument::copy_headers_from_name_lines() {
  for (const LinePtr& name_line : std::exchange(changed_name_lines_, {})) {
    const LinePtr header = name_line->line_mapping();
    // Also ends the work for a name line that was noted twice, as the sources are equal the second
    // time.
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
    // The source stays the same and only the start of the text moves. This runs after
    // copy_headers_from_name_lines(), so a header typed into through its name line has its new
    // source by now.
    if (text_start != line->text_start_) change_source(line, line->source_, text_start);
  }
}

void CanvasDocument::follow_tokens() {
  // The tokens can change which lines continue a bracket, and uses_tabs_at() leaves those out.
  tabs_ = {};
  const auto [changed, other_roles, joins_statements] =
      tokens_.follow(lines_.list(), std::exchange(to_tokenize_, {}), reading_);
  change_.recoloured = changed;
  if (other_roles.is_set()) to_sort_.add(other_roles.first, other_roles.end);
  if (joins_statements) same_statements_ = false;
}

void CanvasDocument::sort_houses() {
  if (!to_sort_.is_set()) return;
  HouseSorter sorter(lines_.list(), structure_house_, change_);
  // Both notes are used up here. If there is nothing to sort, the early return leaves
  // same_statements_ as it is for a later sort.
  sorter.sort(std::exchange(to_sort_, {}), std::exchange(same_statements_, true));
  for (const HousePtr& house : std::as_const(change_.closed)) {
    const LinePtr header = house->header_.lock();
    // A house noted as closed may have been opened again by its header, and then it stays on the
    // grid.
    if (header && !header->opens_house_) grid_->remove(house);
  }
  // All houses that need a new place leave the grid before the first is added. Those placed by
  // hand are not removed, and the loop below adds them only if they are off the grid.
  for (const HousePtr& house : sorter.homeless()) {
    if (!house->placed_by_hand_) grid_->remove(house);
  }
  for (const HousePtr& house : sorter.homeless()) {
    if (!house->upitem()) grid_->add(house, lines_.list());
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
  // The placeholder is counted too: 2 or more means a real line stands beside it, 1 may be the
  // placeholder alone, which stays, and 0 means that one is needed.
  if (count > 1) drop_placeholder(*house);
  // From the right, so that a removal doesn't shift the columns still to be checked. One column is
  // kept even if empty, to hold the placeholder.
  for (int i = int(house->list0().size()) - 1; i >= 0 && house->list0().size() > 1; --i) {
    if (house->list0()[i]->list0().isEmpty()) house->remove(i);
  }
  if (count > 0) return;
  house->placeholder_ = std::make_shared<CodeLine>(QString(), CodeLine::Kind::Placeholder);
  house->list0().first()->insert(0, house->placeholder_);
  indent_placeholder(*house);
}

void CanvasDocument::drop_placeholder(House& house) {
  const LinePtr placeholder = std::exchange(house.placeholder_, nullptr);
  if (!placeholder) return;
  const auto column = std::static_pointer_cast<LineColumn>(placeholder->upitem());
  column->remove(column->index_of(*placeholder));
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
    // A line noted as changed may have been taken out since, or taken out and added again; its
    // mark is then no longer Changed.
    const HousePtr house = line->mark_ == CodeLine::Mark::Changed ? line->house() : nullptr;
    if (house) {
      copy(*house, *line);
      name_lines += house->name_line_;
    }
  }
  for (const HousePtr& house : std::as_const(change_.opened)) copy(*house, *house->header_.lock());
  // Appended after the loop, because adding to the list while it is read would invalidate the
  // iteration.
  change_.changed += name_lines;
}

DocumentChange CanvasDocument::take_change() {
  DocumentChange change = std::exchange(change_, {});
  // Name lines stay whatever their mark is. Ordinary lines that have left the file, or count as
  // added, are dropped.
  change.changed.removeIf([](const LinePtr& line) {
    return line->kind_ == CodeLine::Kind::Ordinary && line->mark_ != CodeLine::Mark::Changed;
  });
  // A line can have come, gone and come again.
  change.added.removeIf([](const LinePtr& line) {
    // Reading the mark also clears it, so a second entry for the same line finds None and goes.
    return std::exchange(line->mark_, CodeLine::Mark::None) != CodeLine::Mark::Added;
  });
  for (const LinePtr& line : std::as_const(change.changed)) line->mark_ = CodeLine::Mark::None;
  // unique() removes equal neighbours only, so the columns are sorted first. The order is that of
  // the pointers and says nothing about the canvas.
  std::sort(change.columns.begin(), change.columns.end());
  change.columns.erase(std::unique(change.columns.begin(), change.columns.end()),
                       change.columns.end());
  return change;
}
