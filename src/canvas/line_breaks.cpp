#include "canvas/line_breaks.h"

#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/items/code_line_item.h"

namespace {

using Kind = SceneUndo::Kind;

LinePtr line_in_file(const LinePtr& line) {
  const LinePtr header = line->line_mapping();
  return header ? header : line;
}

// In the same column.
LinePtr neighbour(const CodeLine& line, int direction) {
  const BoxPtr column = line.upitem();
  const int index = column->index_of(line) + direction;
  return index < 0 ? nullptr : std::static_pointer_cast<CodeLine>(column->member_at(index));
}

}  // namespace

void LineBreaks::split(const Cursor& place) {
  CanvasDocument& document = scene_.document();
  const LinePtr line = line_in_file(place.line);
  const QString text = place.line->text_find().toString();
  if (place.index == 0 && !text.isEmpty()) return open_line_above(line);
  const HousePtr house = line->house();
  const LinePtr first_inside = house ? house->list0().first()->list0().first() : nullptr;
  if (first_inside && first_inside->kind() == CodeLine::Kind::Placeholder &&
      place.index == text.size())
    return scene_.edit().enter({first_inside, 0});

  const auto not_blank = [](QChar c) { return c != u' ' && c != u'\t'; };
  const auto rest = std::find_if(text.begin() + place.index, text.end(), not_blank);
  const auto below =
      std::make_shared<CodeLine>(line->white_space().toString() + text.sliced(rest - text.begin()));
  scene_.undo().record(Kind::change_items_all_scope, [&] {
    const int indent = indent_below(*line, QStringView(text).first(place.index));
    document.set_text(line, text.first(place.index));
    document.insert_line(line->codelineno_with_comment(), below);
    document.set_indent(below, indent);
  });
  scene_.edit().enter({below, 0});
}

void LineBreaks::open_line_above(const LinePtr& line) {
  scene_.undo().record(Kind::change_items_all_scope, [&] {
    const auto column = std::static_pointer_cast<LineColumn>(line->upitem());
    scene_.document().insert_line(column, column->index_of(*line),
                                  std::make_shared<CodeLine>(line->white_space().toString()));
  });
}

// Of the line that follows when `text` is all that stands in this one.
int LineBreaks::indent_below(const CodeLine& line, QStringView text) const {
  const LineShape shape = line_shape(line.white_space().toString() + text.toString(), line.lexer_state());
  if (shape.end.is_open()) return line.indent();
  const CanvasDocument& document = scene_.document();
  const CodeLine* start = &line;
  while (start->lexer_state().is_open() && start->codelineno_with_comment() > 1)
    start = document.get_item_line_by_lineno_in_pyfile(start->codelineno_with_comment() - 1).get();
  return start->indent() + (shape.ends_with_colon ? 4 : 0);
}

void LineBreaks::remove_left_of(CanvasCodeLineItem& item) {
  const LinePtr line = scene_.upitem(item);
  if (!line || line->kind() == CodeLine::Kind::Placeholder) return;
  if (const int start = item.get_pos_of_self(line).second; start > 0) {
    const QList<CanvasItem*> items = scene_.items_of(line);
    const CanvasItem* picture = items[items.indexOf(&item) - 1];
    return remove_picture(line, start - int(picture->toPlainText(false).size()), start);
  }
  const auto column = std::static_pointer_cast<LineColumn>(line->upitem());
  const HousePtr house = get_uphouse(*line);
  const bool is_empty = line->text_find().isEmpty();
  const bool leaves_house = is_empty && house->indent() >= 0 && last_line_of(*house) == line;
  if (line->indent() > column->indent())
    return outdent(line, std::max(line->indent() - 4, column->indent()));
  if (leaves_house) return outdent(line, line->indent() - 4);

  const LinePtr above = neighbour(*line, -1);
  if (above && !above->house()) return join(above, line);
  const LinePtr before = neighbour_on_canvas(*line, -1);
  const bool is_only_line = scene_.document().item_line_list_as_codelineno().size() == 1;
  if (is_empty && before && !is_only_line) take_out_empty(line, {before, -1});
}

void LineBreaks::remove_right_of(CanvasCodeLineItem& item) {
  const LinePtr line = scene_.upitem(item);
  if (!line) return;
  const int end = item.get_pos_of_self(line).second + int(item.real_text().size());
  const QList<CanvasItem*> items = scene_.items_of(line);
  if (const CanvasItem* picture = items.value(items.indexOf(&item) + 1))
    return remove_picture(line, end, end + int(picture->toPlainText(false).size()));
  const bool is_name = line->kind() == CodeLine::Kind::Name;
  const LinePtr below =
      is_name || line->house() ? neighbour_on_canvas(*line, 1) : neighbour(*line, 1);
  if (!below || below->kind() != CodeLine::Kind::Ordinary) return;
  if (below->text_find().isEmpty()) return take_out_empty(below, {line, end});
  if (!is_name && !line->house() && !below->house()) join(line, below);
}

void LineBreaks::outdent(const LinePtr& line, int indent) {
  scene_.undo().record(Kind::tab_indent, [&] { scene_.document().set_indent(line, indent); });
}

void LineBreaks::remove_picture(const LinePtr& line, int start, int end) {
  scene_.undo().record(Kind::del_items, [&] {
    QString text = line->text_find().toString();
    scene_.document().set_text(line, text.remove(start, end - start));
  });
  scene_.edit().enter({line, start});
}

void LineBreaks::join(const LinePtr& above, const LinePtr& below) {
  const int joint = int(above->text_find().size());
  const bool above_is_empty = joint == 0;  // then the lower one keeps its indentation and marks
  scene_.undo().record(Kind::change_items_all_scope, [&] {
    CanvasDocument& document = scene_.document();
    if (!above_is_empty)
      document.set_text(above, above->text_find().toString() + below->text_find().toString());
    document.take_line(above_is_empty ? above : below);
  });
  scene_.edit().enter({above_is_empty ? below : above, joint});
}

void LineBreaks::take_out_empty(const LinePtr& line, const Cursor& next) {
  scene_.undo().record(Kind::change_items_all_scope, [&] { scene_.document().take_line(line); });
  scene_.edit().enter(next);
}
