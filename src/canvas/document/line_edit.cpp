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

using ColumnStarts = QList<LinesState::ColumnStart>;

// Those of `starts` that `others` does not have.
ColumnStarts without(ColumnStarts starts, const ColumnStarts& others) {
  // A house that is away keeps its columns.
  starts.removeIf([&others](const LinesState::ColumnStart& start) {
    return !start.house->upitem() || others.contains(start);
  });
  return starts;
}

}  // namespace

bool LineEdit::is_empty() const {
  return before.add_items == after.add_items && before.replace_content_of_lines.isEmpty();
}

void take_out(CanvasDocument& document, const QList<LinePtr>& lines) {
  using HouseLines = CanvasDocument::HouseLines;
  const QSet<LinePtr> going(lines.begin(), lines.end());
  QSet<LinePtr> gone;
  for (const LinePtr& line : lines) {
    if (gone.contains(line)) continue;
    const HousePtr house = line->house();
    const QList<LinePtr> inner = house ? lines_in_file_order(*house) : QList<LinePtr>();
    // A house that goes as a whole comes back as it was.
    const bool all_go = std::all_of(inner.begin(), inner.end(), [&going](const LinePtr& other) {
      return going.contains(other);
    });
    document.take_line(line, all_go ? HouseLines::Go : HouseLines::Stay);
    if (all_go) gone += QSet(inner.begin(), inner.end());
  }
}

void put_back(CanvasDocument& document, const QList<LinesState::Place>& places) {
  // From the top, so that each number is right when its turn comes.
  QList<LinesState::Place> sorted = places;
  std::ranges::sort(sorted, {}, &LinesState::Place::number);
  for (const auto& [line, number] : sorted) document.insert_line(number - 1, line);
}

void set_contents(CanvasDocument& document, const QList<LinesState::Content>& contents) {
  for (const auto& [line, source] : contents) {
    const qsizetype text_start = indentation_length(source);
    document.set_text(line, source.sliced(text_start));
    document.set_white_space(line, source.first(text_start));
  }
}

void divide_columns(CanvasDocument& document, const LinesState& state) {
  const auto column_of = [](const LinesState::ColumnStart& start) {
    const auto column = std::dynamic_pointer_cast<LineColumn>(start.line->upitem());
    return column && column->upitem() == start.house ? column : nullptr;
  };
  for (const auto& start : state.column_starts)
    if (column_of(start)) document.begin_column(start.line);
  for (const auto& start : state.joined_columns) {
    const ColumnPtr column = column_of(start);
    if (column && column->list0().first() == start.line) document.join_column(column);
  }
}

void EditTracker::note_taken(const LinePtr& line, int number) {
  if (!added_.remove(line)) taken_ += {line, number};
}

ColumnStarts EditTracker::starts_in(const CanvasDocument& document) {
  ColumnStarts starts;
  QList<HousePtr> houses = document.get_all_flow_house_from_canvas_scene();
  houses += document.structure_house();
  for (const HousePtr& house : std::as_const(houses)) {
    for (int i = 1; i < house->list0().size(); ++i)
      starts += {house, house->list0()[i]->list0().first()};
  }
  return starts;
}

LineEdit EditTracker::take(const CanvasDocument& document) {
  LineEdit edit;
  LinesState& before = edit.before;
  LinesState& after = edit.after;

  QSet<LinePtr> new_lines = std::exchange(added_, {});
  for (const LinePtr& line : std::as_const(new_lines))
    after.add_items += {line, line->codelineno_with_comment()};
  before.add_items = std::exchange(taken_, {});
  for (LinesState* state : {&before, &after})
    std::ranges::sort(state->add_items, {}, &LinesState::Place::number);
  before.del_items = lines_of(after.add_items);
  after.del_items = lines_of(before.add_items);

  for (const LinePtr& line : std::as_const(after.del_items)) new_lines.remove(line);
  const QHash<LinePtr, QString> old_sources = std::exchange(old_sources_, {});
  for (const auto& [line, source] : old_sources.asKeyValueRange()) {
    if (source == line->source() || new_lines.contains(line)) continue;
    before.replace_content_of_lines += {line, source};
    after.replace_content_of_lines += {line, line->source()};
  }

  const ColumnStarts old_starts = std::exchange(column_starts_, starts_in(document));
  before.column_starts = after.joined_columns = without(old_starts, column_starts_);
  before.joined_columns = after.column_starts = without(column_starts_, old_starts);
  return edit;
}
