#include "canvas/editing/highlighted_text.h"

#include <QKeyEvent>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_columns.h"
#include "canvas/editing/scene_pointer.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/layout/box_search.h"
#include "canvas/scene_view.h"

namespace {

using Cursor = HighlightedText::Cursor;

bool is_cursor_key(int key) { return key >= Qt::Key_Home && key <= Qt::Key_PageDown; }

// As the canvas shows them.
QList<LinePtr> lines_between(const LinePtr& first, const LinePtr& last) {
  QList<LinePtr> lines;
  for (LinePtr line = first; line; line = neighbour_on_canvas(*lines.last(), 1)) {
    if (const auto column = std::dynamic_pointer_cast<LineColumn>(line->upitem())) {
      const int start = column->index_of(*line);
      const bool is_last = column == last->upitem();
      lines += column->list0().mid(start, is_last ? column->index_of(*last) + 1 - start : -1);
    } else {
      lines += line;
    }
    if (lines.last() == last) break;
  }
  return lines;
}

bool has_text(const CodeLine& line) {
  return line.kind() != CodeLine::Kind::Placeholder && line.codelineno_with_comment() != 0;
}

// A place as counted from the end of the text, or back. Blanks that were typed in front of it
// become indentation when the line is left.
int from_end(const CodeLine& line, int index) {
  return std::max(int(line.text_find().size()) - index, 0);
}

// The canvas shows functions without the blank lines between them, which belong to the text.
QList<LinePtr> with_blank_lines_between(const QList<LinePtr>& lines, const QList<LinePtr>& file) {
  QList<LinePtr> all;
  for (const LinePtr& line : lines) {
    const int start = all.isEmpty() ? line->place() : all.last()->place() + 1;
    int end = start;
    while (end < line->place() && file[end]->text_find().isEmpty()) ++end;
    if (end == line->place()) all += file.mid(start, end - start);
    all += line;
  }
  return all;
}

void set_selection(CanvasCodeLineItem& item, int from, int to) {
  QTextCursor cursor = item.textCursor();
  cursor.setPosition(from);
  cursor.setPosition(to, QTextCursor::KeepAnchor);
  item.setTextCursor(cursor);
}

}  // namespace

HighlightedText::HighlightedText(CanvasScene& scene) : scene_(scene) {
  change_timer_.setSingleShot(true);
  change_timer_.callOnTimeout([this] { tell_change(); });
}

void HighlightedText::look_for_change() {
  const CanvasCodeLineItem* item = scene_.edit().in_edit_text_item;
  if (!is_empty() || !told_.isEmpty() || (item && item->textCursor().hasSelection()))
    change_timer_.start(0);
}

void HighlightedText::tell_change() {
  if (scene_.pointer().moving_state) return;  // the mouse is still marking
  const QList<Range> marked = all_ranges();
  if (marked == told_) return;
  told_ = marked;
  scene_.main_window().word_helpers().marked_text_changed(scene_);
}

bool HighlightedText::contains(const Cursor& place) const {
  const auto holds = [&place](const Range& range) {
    return range.line == place.line && range.start <= place.index && place.index <= range.end;
  };
  const std::optional<Range> selection = selection_in_line();
  return std::ranges::any_of(ranges_, holds) || (selection && holds(*selection));
}

std::optional<HighlightedText::Range> HighlightedText::selection_in_line() const {
  const CanvasCodeLineItem* item = scene_.edit().in_edit_text_item;
  const LinePtr line = item ? scene_.upitem(*item) : nullptr;
  if (!line || !item->textCursor().hasSelection()) return {};
  const int start = item->get_pos_of_self(line).second;
  const QTextCursor cursor = item->textCursor();
  return Range{line, start + cursor.selectionStart(), start + cursor.selectionEnd()};
}

QList<HighlightedText::Range> HighlightedText::all_ranges() const {
  const std::optional<Range> selection = is_empty() ? selection_in_line() : std::nullopt;
  return selection ? QList{*selection} : ranges_;
}

void HighlightedText::select(Cursor from, const Cursor& to) {
  LineItems& items = scene_.line_items();
  const int behind = from_end(*from.line, from.index);
  if (items.code_item_at(to.line, to.index).first != scene_.edit().in_edit_text_item)
    scene_.edit().enter(to);
  CanvasCodeLineItem* item = scene_.edit().in_edit_text_item;
  from.line = present_line(from.line);
  if (!item || !from.line) return clear();
  from.index = from_end(*from.line, behind);
  const LinePtr line = scene_.upitem(*item);
  const int index = items.code_item_at(line, to.index).second;
  const auto [from_item, from_index] = items.code_item_at(from.line, from.index);
  set_selection(*item, from_item == item ? from_index : index, index);
  from_item == item ? clear() : mark(from, {line, to.index});
}

void HighlightedText::mark(const Cursor& from, const Cursor& to) {
  if (!is_on_canvas(from.line) || !is_on_canvas(to.line)) return clear();
  const auto place = [](const Cursor& cursor) {
    return std::pair(rectcategory(*cursor.line), cursor.index);
  };
  const auto [start, end] = std::minmax(
      from, to, [&place](const Cursor& a, const Cursor& b) { return place(a) < place(b); });
  QList<Range> ranges;
  for (const LinePtr& line : lines_between(start.line, end.line)) {
    if (!has_text(*line)) continue;
    const int size = int(line->text_find().size());
    ranges += {line, line == start.line ? std::min(start.index, size) : 0,
               line == end.line ? std::min(end.index, size) : size};
  }
  if (CanvasCodeLineItem* item = scene_.edit().in_edit_text_item)
    item->put_cursor_at_index(item->textCursor().position());
  scene_.selection().clear();
  from_ = from;
  if (ranges == ranges_) return;
  ranges_ = ranges;
  look_for_change();
  scene_.update();
}

std::optional<Cursor> HighlightedText::anchor() const {
  if (!is_empty()) return from_;
  std::optional<Cursor> cursor = scene_.edit().text_cursor();
  if (cursor) {
    const QTextCursor selection = scene_.edit().in_edit_text_item->textCursor();
    cursor->index += selection.anchor() - selection.position();
  }
  return cursor;
}

void HighlightedText::clear() {
  look_for_change();
  if (is_empty()) return;
  ranges_.clear();
  scene_.update();
}

// A header stands on the canvas twice. A mark that ends with its second line holds it already.
QList<HighlightedText::Range> HighlightedText::ranges_in_file() const {
  QList<Range> ranges = all_ranges();
  for (Range& range : ranges) {  // another program may have made a line shorter
    const int size = int(range.line->text_find().size());
    range = {range.line, std::min(range.start, size), std::min(range.end, size)};
  }
  const LinePtr other = ranges.isEmpty() ? nullptr : get_another_name_line(*ranges.last().line);
  if (other && std::ranges::find(ranges, other, &Range::line) != ranges.end()) ranges.removeLast();
  // The canvas goes on with functions that stand above in the file. At their start nothing is
  // marked.
  const auto place = [](const Range& range) { return line_in_file(range.line)->place(); };
  if (ranges.size() > 1 && ranges.last().end == 0 && place(ranges.last()) < place(ranges.first()))
    ranges.removeLast();
  return ranges;
}

// With the houses of headers that are marked where their houses are not.
QList<LinePtr> HighlightedText::lines_in_file(const QList<Range>& ranges) const {
  QSet<LinePtr> names;
  for (const Range& range : ranges)
    if (range.line->kind() == CodeLine::Kind::Name) names += range.line;
  const bool is_in_line = all_ranges().size() == 1;
  QList<LinePtr> lines;
  for (const Range& range : ranges) {
    lines += line_in_file(range.line);
    const HousePtr house = is_in_line ? nullptr : range.line->house();
    const bool is_whole = range.start == 0 && range.end == range.line->text_find().size();
    if (house && is_whole && !names.contains(house->name_line()))
      lines += lines_in_file_order(*house);
  }
  std::ranges::sort(lines, {}, &CodeLine::place);
  lines.erase(std::unique(lines.begin(), lines.end()), lines.end());
  return with_blank_lines_between(lines, scene_.document().item_line_list_as_codelineno());
}

QString HighlightedText::text() const {
  const QList<Range> ranges = ranges_in_file();
  if (ranges.isEmpty()) return {};
  const int start = ranges.first().start;
  const int end = ranges.last().end;
  const LinePtr first = line_in_file(ranges.first().line);
  const LinePtr last = line_in_file(ranges.last().line);
  const QList<LinePtr> lines = lines_in_file(ranges);
  QStringList texts;
  for (const LinePtr& line : lines) {
    QString source = line->source();
    const qsizetype indentation = line->white_space().size();
    if (line == last) source.truncate(end > 0 ? indentation + end : 0);
    if (line == first && (start > 0 || lines.size() == 1)) source.remove(0, indentation + start);
    texts += source;
  }
  return texts.join('\n');
}

std::optional<HighlightedText::Gap> HighlightedText::take_out() {
  const QList<Range> ranges = ranges_in_file();
  if (ranges.isEmpty()) return {};
  QList<LinePtr> lines = lines_in_file(ranges);
  clear();
  CanvasDocument& document = scene_.document();
  const auto [shown, start, _] = ranges.first();
  const LinePtr first = line_in_file(shown);
  const LinePtr last = line_in_file(ranges.last().line);
  const QString before = first->text_find().first(start).toString();
  const QString behind = last->text_find().sliced(ranges.last().end).toString();

  Gap gap{{shown, start}, first->lexer_state(), {}};
  const auto block = std::ranges::find_if_not(
      lines, [](const LinePtr& line) { return line->text_find().isEmpty(); });
  if (block != lines.end())
    gap.place = place_below(document, *block, *block == first ? before : QString());
  if (gap.place) gap.place->can_be_left = true;

  // Between them can be a house that stands elsewhere on the canvas and is not marked.
  const bool is_together = lines.first() == first && lines.last() == last &&
                           last->place() - first->place() == lines.size() - 1;
  const bool is_whole_lines = first != last && start == 0 && ranges.last().end == 0;
  if (is_together && is_whole_lines) {
    lines.removeLast();
    gap.cursor = {last, 0};
  } else {
    lines.removeOne(first);
    document.set_text(first, is_together ? before + behind : before);
  }
  if (!is_together && !is_blank(behind)) {
    lines.removeOne(last);
    document.set_text(last, behind);
  }
  document.take_lines(lines);
  return gap;
}

bool HighlightedText::key(QKeyEvent* event) {
  if (event->key() == Qt::Key_Escape) return end_by_key();
  if (event->matches(QKeySequence::SelectAll)) {
    const auto& grid = scene_.document().canvas_whole_grid();
    const LinePtr last = outermost_line(grid, -1);
    mark({outermost_line(grid, 1), 0}, {last, int(last->text_find().size())});
    return true;
  }
  if (!is_cursor_key(event->key())) return false;
  if (event->modifiers() & Qt::ShiftModifier) return mark_by_key(*event);
  if (is_empty()) return false;
  const Range first = ranges_.first();
  const Range last = ranges_.last();
  clear();
  const bool is_word_step = event->modifiers() & Qt::ControlModifier;
  if (is_word_step) return false;
  if (event->key() == Qt::Key_Left) {
    scene_.edit().enter({first.line, first.start});
  } else if (event->key() == Qt::Key_Right) {
    scene_.edit().enter({last.line, last.end});
  } else {
    return false;
  }
  return true;
}

// The text cursor goes where the key leads it without Shift.
bool HighlightedText::mark_by_key(const QKeyEvent& event) {
  const auto old_place = scene_.edit().text_cursor();
  if (!old_place) return false;
  Cursor from = *anchor();
  const int behind = from_end(*from.line, from.index);
  clear();
  CanvasCodeLineItem& item = *scene_.edit().in_edit_text_item;
  item.put_cursor_at_index(item.textCursor().position());
  QKeyEvent plain(event.type(), event.key(), event.modifiers() & ~Qt::ShiftModifier);
  scene_.keyPressEvent(&plain);
  auto place = scene_.edit().text_cursor();
  if (!place) return true;
  if (event.key() == Qt::Key_Up || event.key() == Qt::Key_Down) {
    const int border = event.key() == Qt::Key_Up ? 0 : int(place->line->text_find().size());
    const bool is_last = place->line == old_place->line;
    if (is_last) place->index = border;
  }
  from.index = from_end(*from.line, behind);
  select(from, *place);
  return true;
}

// One thing after the other. What a comparison has selected ends with it.
bool HighlightedText::end_by_key() {
  const bool has_selected =
      !scene_.selection().selected_item_lines.isEmpty() && !scene_.selection().is_difference;
  if (scene_.pointer().moving_state || !scene_.placer().items_followed.isEmpty() ||
      scene_.columns().is_moving()) {
    scene_.cancel_action();
  } else if (!is_empty() || has_selected) {
    clear();
    scene_.selection().clear();
    scene_.update();
  } else {
    return false;
  }
  return true;
}

std::optional<QRect> marked_room_on_screen(const CanvasScene& scene) {
  const QRectF visible = scene.view_in_use().visible_scene_rect();
  QRectF room;
  for (const auto& [line, start, end] : scene.highlighted_text().all_ranges()) {
    if (row_of(*line).intersects(visible)) room |= box_of(*line, start, end, 0) & visible;
  }
  if (room.isEmpty()) return {};
  return QRect(scene.scene_point_to_screen_point(room.left(), room.top()),
               scene.scene_point_to_screen_point(room.right(), room.bottom()));
}
