#include "canvas/editing/line_breaks.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/items/code_line_item.h"

namespace {

ColumnPtr column_of(const CodeLine& line) {
  return std::static_pointer_cast<LineColumn>(line.upitem());
}

// In the same column.
LinePtr neighbour(const CodeLine& line, int direction) {
  const ColumnPtr column = column_of(line);
  return column->list0().value(column->index_of(line) + direction);
}

// A header can go on in the first lines of its house.
LinePtr continued_header(const CodeLine& line) {
  const HousePtr house = line.house();
  const LinePtr first = house ? house->list0().first()->list0().first() : nullptr;
  return first && first->lexer_state().is_open() ? first : nullptr;
}

// Where the statement of a line begins.
LinePtr statement_of(const CanvasDocument& document, LinePtr line) {
  while (line->lexer_state().is_open() && line->codelineno_with_comment() > 1)
    line = document.get_item_line_by_lineno_in_pyfile(line->codelineno_with_comment() - 1);
  return line;
}

// The code that already stands in the block of a statement, whose other lines must be indented just
// like it.
LinePtr block_below(const CanvasDocument& document, const CodeLine& statement, int number) {
  while (const LinePtr line = document.get_item_line_by_lineno_in_pyfile(++number)) {
    const bool has_code = !line->text_find().isEmpty() && !line->text_find().startsWith(u'#');
    if (has_code) return line->indent() > statement.indent() ? line : nullptr;
  }
  return nullptr;
}

// Enter leaves no blanks behind where they mean nothing.
QString white_space_if_empty(const CodeLine& line) {
  return line.lexer_state().quote ? line.white_space().toString() : QString();
}

}  // namespace

LineBreaks::Cursor LineBreaks::split(const Cursor& place) {
  if (place.line->kind() == CodeLine::Kind::Placeholder) return fill_placeholder(*place.line);
  const LinePtr line = line_in_file(place.line);
  if (place.index == 0 && !line->text_find().isEmpty()) {
    open_line_above(line);
    return {line, 0};  // where the new one is seen, not in the name line
  }
  const HousePtr house = line->house();
  const LinePtr first_inside = house ? house->list0().first()->list0().first() : nullptr;
  if (first_inside && first_inside->kind() == CodeLine::Kind::Placeholder &&
      place.index == line->text_find().size())
    return {first_inside, 0};
  return {split_text(line, place.index), 0};
}

// The empty line that it stands for, and another one.
LineBreaks::Cursor LineBreaks::fill_placeholder(const CodeLine& placeholder) {
  const ColumnPtr column = column_of(placeholder);
  const auto below = std::make_shared<CodeLine>(placeholder.source());
  scene_.document().insert_lines(column, 0, {std::make_shared<CodeLine>(QString()), below});
  return {below, 0};
}

void LineBreaks::open_line_above(const LinePtr& line) {
  const ColumnPtr column = column_of(*line);
  scene_.document().insert_line(column, column->index_of(*line),
                                std::make_shared<CodeLine>(white_space_if_empty(*line)));
}

LinePtr LineBreaks::split_text(const LinePtr& line, int index) {
  CanvasDocument& document = scene_.document();
  const QString text = line->text_find().toString();
  const QString above = text.first(index);
  const auto not_blank = [](QChar c) { return c != u' ' && c != u'\t'; };
  const auto rest = std::find_if(text.begin() + index, text.end(), not_blank) - text.begin();

  const int number = line->codelineno_with_comment();
  LineShape shape = line_shape(line->white_space().toString() + above, line->lexer_state());
  if (scene_.kind() == CanvasKind::AiArea) shape.ends_with_colon = false;  // ends no header
  const LinePtr statement = shape.end.is_open() ? line : statement_of(document, line);
  const LinePtr block = shape.ends_with_colon ? block_below(document, *statement, number) : nullptr;
  const QString white_space = (block ? block : statement)->white_space().toString();
  const auto below = std::make_shared<CodeLine>(white_space + text.sliced(rest));
  document.set_text(line, above);
  if (above.isEmpty()) document.set_white_space(line, white_space_if_empty(*line));
  document.insert_line(number, below);
  scene_.pictures().follow_text(*line, rest, below, 0);
  if (shape.ends_with_colon && !block) document.set_indent(below, statement->indent() + 4);
  return below;
}

LineBreaks::Cursor LineBreaks::remove_left_of(const Cursor& place) {
  const LinePtr& line = place.line;
  if (place.index > 0) {
    const QList<CanvasItem*> items = scene_.items_of(line);
    const auto item = items.indexOf(scene_.line_items().code_item_at(line, place.index).first);
    if (item <= 0) return place;
    return remove_picture(line, place.index - int(items[item - 1]->toPlainText().size()),
                          place.index);
  }
  if (line->kind() == CodeLine::Kind::Placeholder) return leave_empty_house(place);
  const LinePtr above = neighbour(*line_in_file(line), -1);
  if (line->house()) {
    if (!above || above->house() || !above->text_find().isEmpty()) return refuse_header(place);
    scene_.document().take_line(above);
    return place;
  }

  const HousePtr house = get_uphouse(*line);
  const int column_indent = column_of(*line)->indent();
  const bool is_empty = line->text_find().isEmpty();
  const bool leaves_house = is_empty && house->indent() >= 0 && last_line_of(*house) == line;
  if (line->indent() > column_indent || leaves_house) {
    scene_.document().set_indent(line, line->indent() > column_indent
                                           ? std::max(line->indent() - 4, column_indent)
                                           : house->indent());
    return place;
  }
  if (above && !above->house()) return join(above, line);
  LinePtr before = neighbour_on_canvas(*line, -1);
  if (before && continued_header(*before) == line)
    return {before, join(line_in_file(before), line).index};
  if (!is_empty || !before || before->codelineno_with_comment() == 0) return place;
  // Whoever has gone on below a function by mistake wants to be back at its end.
  const bool is_header = before->house() && before->kind() == CodeLine::Kind::Ordinary;
  if (is_header) before = last_line_of(*before->house());
  scene_.document().take_line(line);
  return {before, -1};
}

LineBreaks::Cursor LineBreaks::remove_right_of(const Cursor& place) {
  const LinePtr& line = place.line;
  const QList<CanvasItem*> items = scene_.items_of(line);
  const auto item = items.indexOf(scene_.line_items().code_item_at(line, place.index).first);
  if (const CanvasItem* picture = items.value(item + 1))
    return remove_picture(line, place.index, place.index + int(picture->toPlainText().size()));
  if (const LinePtr rest = continued_header(*line)) {
    join(line_in_file(line), rest);
    return place;
  }
  const bool is_name = line->kind() == CodeLine::Kind::Name;
  const LinePtr below = is_name ? neighbour_on_canvas(*line, 1) : neighbour(*line, 1);
  if (!below || below->kind() != CodeLine::Kind::Ordinary) return place;
  if (line->text_find().isEmpty()) return join(line, below);
  if (line->house() && !below->text_find().isEmpty()) return place;  // it stands in another house
  if (below->house()) return refuse_header(place);
  if (!line->house()) return join(line, below);
  scene_.document().take_line(below);
  return place;
}

// Like any empty line at the end of a house; the header keeps its placeholder.
LineBreaks::Cursor LineBreaks::leave_empty_house(const Cursor& place) {
  const LinePtr header = get_uphouse(*place.line)->name_line()->line_mapping();
  if (!header) return place;  // the file is empty
  const auto below = std::make_shared<CodeLine>(header->white_space().toString());
  const ColumnPtr column = column_of(*header);
  scene_.document().insert_line(column, column->index_of(*header) + 1, below);
  return {below, 0};
}

LineBreaks::Cursor LineBreaks::remove_picture(const LinePtr& line, int start, int end) {
  QString text = line->text_find().toString();
  scene_.document().set_text(line, text.remove(start, end - start));
  return {line, start};
}

LineBreaks::Cursor LineBreaks::join(const LinePtr& above, const LinePtr& below) {
  const int joint = int(above->text_find().size());
  const bool above_is_empty = joint == 0;  // then the lower one keeps its indentation and marks
  CanvasDocument& document = scene_.document();
  if (!above_is_empty) {
    document.set_text(above, above->text_find().toString() + below->text_find().toString());
    scene_.pictures().follow_text(*below, 0, above, joint);
  }
  document.take_line(above_is_empty ? above : below);
  return {above_is_empty ? below : above, joint};
}

LineBreaks::Cursor LineBreaks::refuse_header(const Cursor& place) {
  constexpr int duration = 3000;
  scene_.main_window().show_message(
      scene_.canvas_widget(),
      ui_text("Function Definition Line! Please use 'delete'.", "这是函数定义行！请使用“删除”。"),
      duration);
  return place;
}
