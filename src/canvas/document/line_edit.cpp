#include "canvas/document/line_edit.h"

#include "canvas/document/canvas_document.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_indentation.h"

namespace {

QList<LinePtr> lines_of(const QList<LinesState::Place>& places) {
  QList<LinePtr> lines;
  for (const auto& place : places) lines += place.line;
  return lines;
}

// Those of a list that another one does not have.
template <typename List>
List without(List list, const List& others) {
  list.removeIf([&others](const auto& entry) { return others.contains(entry); });
  return list;
}

// A place depends on all others.
Arrangement without(const Arrangement& arrangement, const Arrangement& other) {
  const bool is_same_grid = arrangement.houses == other.houses;
  return {without(arrangement.columns, other.columns),
          is_same_grid ? HouseGrid::PlacedHouses() : arrangement.houses};
}

bool has_column(const QList<Arrangement::Column>& columns, const Arrangement::Column& column) {
  return std::ranges::any_of(columns, [&column](const Arrangement::Column& other) {
    return column.house == other.house && column.first_line == other.first_line;
  });
}

ColumnPtr column_of(const Arrangement::Column& column) {
  if (!column.first_line) return column.house->list0().first();
  const auto found = std::dynamic_pointer_cast<LineColumn>(column.first_line->upitem());
  return found && found->upitem() == column.house ? found : nullptr;
}

}  // namespace

bool LineEdit::is_empty() const {
  return before.add_items == after.add_items && before.replace_content_of_lines.isEmpty();
}

void put_back(CanvasDocument& document, const QList<LinesState::Place>& places) {
  QList<LinesState::Place> sorted = places;
  sorted.removeIf([](const LinesState::Place& place) { return place.line->place() >= 0; });
  std::ranges::sort(sorted, {}, &LinesState::Place::number);
  QList<FileLines::Block> blocks;
  for (const auto& [line, number] : std::as_const(sorted)) {
    const int end = blocks.isEmpty() ? -1 : blocks.last().place + int(blocks.last().lines.size());
    if (number - 1 > end || blocks.isEmpty()) blocks += FileLines::Block{number - 1, {}};
    blocks.last().lines += line;
  }
  document.insert_lines(blocks, CanvasDocument::HouseLines::Stay);
}

void set_contents(CanvasDocument& document, const QList<LinesState::Content>& contents) {
  for (const auto& [line, source] : contents) {
    const qsizetype text_start = indentation_length(source);
    document.set_text(line, source.sliced(text_start));
    document.set_white_space(line, source.first(text_start));
  }
}

Arrangement arrangement_of(const CanvasDocument& document) {
  Arrangement arrangement;
  if (!document.is_arranged()) return arrangement;
  QList<HousePtr> houses = document.get_all_flow_house_from_canvas_scene();
  houses.removeIf([](const HousePtr& house) { return !house->upitem(); });  // not settled yet
  houses += document.structure_house();
  for (const HousePtr& house : std::as_const(houses)) {
    for (const ColumnPtr& column : house->list0()) {
      const bool is_first = column == house->list0().first();
      if (!is_first || column->shift() != 0)
        arrangement.columns +=
            {house, is_first ? nullptr : column->list0().first(), column->shift()};
    }
  }
  houses.removeLast();  // the structure house never moves
  if (std::ranges::any_of(houses, &House::placed_by_hand)) {
    for (const HousePtr& house : std::as_const(houses)) {
      const QList<int> address = rectcategory(*house);
      arrangement.houses +=
          {{address[0], address[1], address[2], address[3], 0, house->placed_by_hand()}, house};
    }
  }
  return arrangement;
}

void arrange(CanvasDocument& document, const Arrangement& old, const LinesState& state) {
  // What the user has divided since the edit stays so.
  QList<Arrangement::Column> columns = old.columns;
  columns.removeIf([&state](const Arrangement::Column& column) {
    return has_column(state.no_longer_arranged.columns, column) ||
           has_column(state.arranged.columns, column);
  });
  columns += state.arranged.columns;
  for (const auto& column : std::as_const(columns))
    if (column.first_line && column_of(column)) document.begin_column(column.first_line);
  // A house that is open again brings its own.
  const QList<Arrangement::Column> old_columns = old.columns + state.no_longer_arranged.columns;
  const auto is_known = [&old_columns](const HousePtr& house) {
    return std::ranges::any_of(old_columns,
                               [&house](const auto& column) { return column.house == house; });
  };
  for (const auto& column : arrangement_of(document).columns) {
    if (has_column(columns, column) || !is_known(column.house)) continue;
    if (column.first_line)
      document.join_column(column_of(column));
    else
      document.shift_column(column_of(column), 0);
  }
  for (const auto& column : std::as_const(columns))
    if (const ColumnPtr found = column_of(column)) document.shift_column(found, column.shift);

  if (old.houses != state.no_longer_arranged.houses || old.houses == state.arranged.houses) return;
  HouseGrid::PlacedHouses houses = state.arranged.houses;
  if (houses.isEmpty()) return document.place_as_usual();
  houses.removeIf([](const auto& house) { return !house.second->upitem(); });  // closed
  document.place_by_hand(houses);
}

void EditTracker::note_added(const QList<LinePtr>& lines) {
  for (const LinePtr& line : lines) {
    added_ += line;
    if (line->codelineno_with_comment() < 0) new_lines_ += line;
  }
}

void EditTracker::note_taken(const LinePtr& line, int number) {
  if (!added_.remove(line)) taken_ += {line, number};
}

LineEdit EditTracker::take(const CanvasDocument& document) {
  LineEdit edit;
  LinesState& before = edit.before;
  LinesState& after = edit.after;

  const QSet<LinePtr> added = std::exchange(added_, {});
  for (const LinePtr& line : added) after.add_items += {line, line->codelineno_with_comment()};
  before.add_items = std::exchange(taken_, {});
  for (LinesState* state : {&before, &after})
    std::ranges::sort(state->add_items, {}, &LinesState::Place::number);
  before.del_items = lines_of(after.add_items);
  after.del_items = lines_of(before.add_items);

  const QSet<LinePtr> new_lines = std::exchange(new_lines_, {});
  const QHash<LinePtr, QString> old_sources = std::exchange(old_sources_, {});
  for (const auto& [line, source] : old_sources.asKeyValueRange()) {
    if (source == line->source() || new_lines.contains(line)) continue;
    before.replace_content_of_lines += {line, source};
  }
  std::ranges::sort(before.replace_content_of_lines, {}, [](const LinesState::Content& content) {
    return content.line->codelineno_with_comment();
  });
  for (const auto& [line, source] : std::as_const(before.replace_content_of_lines))
    after.replace_content_of_lines += {line, line->source()};

  const Arrangement old = std::exchange(arrangement_, arrangement_of(document));
  before.arranged = after.no_longer_arranged = without(old, arrangement_);
  after.arranged = before.no_longer_arranged = without(arrangement_, old);
  return edit;
}
