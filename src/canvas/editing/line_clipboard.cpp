#include "canvas/editing/line_clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_indentation.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/line_places.h"

namespace {

using Kind = SceneUndo::Kind;

constexpr const char* lines_format = "application/x-dromble-lines";

QString text_of(const QList<LinePtr>& lines) {
  QString text;
  for (const LinePtr& line : lines) text += line->source() + '\n';
  return text;
}

QString copy_lines(const QList<LinePtr>& lines) {
  const QString text = text_of(lines);
  if (text.isEmpty()) return text;
  auto* data = new QMimeData;
  data->setText(text);
  data->setData(lines_format, "1");
  QGuiApplication::clipboard()->setMimeData(data);
  return text;
}

bool clipboard_has_lines() {
  const QMimeData* data = QGuiApplication::clipboard()->mimeData();
  return data && data->hasFormat(lines_format);
}

// A string keeps other white space than that of Python.
bool has_no_text(QStringView part, LexerState state) {
  return state.quote ? indentation_length(part) == part.size() : is_blank(part);
}

}  // namespace

bool LineClipboard::is_marked() const { return !scene_.highlighted_text().all_ranges().isEmpty(); }

// A header alone would leave its lines behind, which only a comparison wants.
QList<LinePtr> LineClipboard::selected_lines(Functions of_pressed_line) const {
  const LineSelection& selection = scene_.selection();
  const Functions of_others = selection.is_difference ? Functions::AsLines : Functions::Whole;
  return lines_of_file(scene_.document(), selection.selected_item_lines,
                       selection.has_only_pressed_line() ? of_pressed_line : of_others);
}

QList<LinePtr> LineClipboard::chosen_lines(Functions functions) const {
  const QList<LinePtr> selected = selected_lines(functions);
  if (!selected.isEmpty()) return selected;
  const auto cursor = scene_.edit().text_cursor();
  return lines_of_file(scene_.document(), {cursor ? cursor->line : scene_.posline}, functions);
}

QString LineClipboard::copy(Functions functions) {
  if (!is_marked()) return copy_lines(chosen_lines(functions));
  const QString text = scene_.highlighted_text().text();
  if (!text.isEmpty()) add_text_to_clipboard(text);
  return text;
}

QString LineClipboard::copy_content_of_house() {
  const HousePtr house = scene_.function_at_posline();
  if (!house) return {};
  const LinePtr header = house->name_line()->line_mapping();
  return copy_lines(header ? lines_of_file(scene_.document(), {header}, Functions::Whole)
                           : lines_in_file_order(*house));
}

void LineClipboard::add_text_to_clipboard(const QString& text) {
  QGuiApplication::clipboard()->setText(text);
}

void LineClipboard::cut_itemss() {
  if (copy_with_content_of_house().isEmpty()) return;
  is_marked() ? delete_marked() : delete_lines(chosen_lines(Functions::Whole));
  end_selection();
}

void LineClipboard::delete_act() {
  is_marked() ? delete_marked() : delete_lines(selected_lines());
  end_selection();
}

void LineClipboard::end_selection() {
  scene_.selection().clear();
  scene_.highlighted_text().clear();
  scene_.update();
}

void LineClipboard::delete_marked() {
  HighlightedText& marked = scene_.highlighted_text();
  const QString text = marked.text();
  const HighlightedText::Range last = marked.all_ranges().last();
  std::optional<Gap> gap;
  qsizetype column = 0;
  const LineEdit edit = scene_.undo().record(Kind::change_items_all_scope, [&] {
    gap = marked.take_out();
    if (gap) column = line_in_file(gap->cursor.line)->white_space().size() + gap->cursor.index;
  });
  if (!gap) return;
  scene_.edit().enter_column(gap->cursor.line, int(column));
  deleted_ = {text, edit, scene_.edit().text_cursor(), {last.line, last.end}};
  scene_.suggestion().ask_soon();
}

void LineClipboard::delete_lines(const QList<LinePtr>& lines) {
  if (lines.isEmpty()) return;
  CanvasDocument& document = scene_.document();
  scene_.undo().record_typing();
  const auto cursor = scene_.edit().text_cursor();
  const int number = lines.first()->codelineno_with_comment();
  const HousePtr house = get_uphouse(*lines.first());
  const LinePtr above = neighbour_on_canvas(*lines.first(), -1);
  const bool has_cursor = cursor && lines.contains(line_in_file(cursor->line));
  const LineEdit edit =
      scene_.undo().record_more(Kind::change_items_all_scope, [&] { document.take_lines(lines); },
                                {has_cursor ? cursor : std::nullopt});

  // The place stays in use: the line that stands there now, else the one before it.
  LinePtr next = document.get_item_line_by_lineno_in_pyfile(number);
  const LinePtr first = house->list0().first()->list0().value(0);
  if (first && first->kind() == CodeLine::Kind::Placeholder)
    next = first;
  else if (!next || get_uphouse(*next) != house)
    next = above;
  if (scene_.in_compare_content() && !cursor)
    scene_.posline = next;
  else if (!cursor || !is_on_canvas(cursor->line))
    scene_.edit().enter({next, next == above ? -1 : 0});
  const auto place = scene_.edit().text_cursor();
  const bool is_below = place && place->line->codelineno_with_comment() == number;
  deleted_ = {text_of(lines), edit, place, is_below ? *place : Cursor{lines.first(), 0}};
}

void LineClipboard::paste_into_edit(const QString& text) {
  scene_.undo().record_typing();
  before_paste_ = {};
  HighlightedText& marked = scene_.highlighted_text();
  const QString old_text = marked.text();
  const auto cursor = scene_.edit().text_cursor();
  if (deleted_ && deleted_->text == text && deleted_->cursor == cursor && !is_marked()) {
    const Deleted deleted = *deleted_;
    scene_.undo().take_back(deleted.edit);
    before_paste_ = deleted.edit.after;
    scene_.edit().enter(deleted.end);
  } else if (scene_.inhighlight() && text == old_text) {  // it is there already
    const HighlightedText::Range last = marked.ranges().last();
    marked.clear();
    scene_.edit().enter({last.line, last.end});
  } else {
    Cursor place;
    qsizetype behind = 0;
    LinePtr end;
    const auto edit_lines = [&] {
      const auto gap = marked.take_out();
      if (!gap && !cursor) return;
      place = gap ? gap->cursor : *cursor;
      behind = line_in_file(place.line)->text_find().size() - place.index;
      if (!gap && clipboard_has_lines()) place.index = 0;
      end = paste(text, is_blank(old_text) ? gap_at(place, text) : *gap);
    };
    const LineEdit edit = scene_.undo().record_more(Kind::change_items_all_scope, edit_lines,
                                                    {is_marked() ? std::nullopt : cursor});
    before_paste_ = edit.before;
    if (!end) return;
    const bool is_old_line = end == place.line;
    end = present_line(end);  // of a header that is none now the line that is left
    const Cursor next{end, std::max(int(end->text_find().size() - behind), 0)};
    is_old_line ? scene_.edit().enter(next) : scene_.edit().enter_new_line(next);
    scene_.suggestion().ask_soon();
  }
  scene_.placer().inserted_lines = before_paste_.del_items;
}

LineClipboard::Gap LineClipboard::gap_at(const Cursor& cursor, const QString& text) const {
  const CanvasDocument& document = scene_.document();
  const LinePtr line = line_in_file(cursor.line);
  const QString before = line->text_find().first(cursor.index).toString();
  Gap gap{cursor, line->lexer_state(), {}};
  if (!has_no_text(before, gap.state)) {
    gap.place = place_below(document, line, before);
  } else {
    const auto column = std::static_pointer_cast<LineColumn>(line->upitem());
    gap.place = place_in_file(document, document.lines_above(column, column->index_of(*line)),
                              line->indent() + indent_width(before), {},
                              LineBlock(lines_of_text(text)).opens_block());
  }
  return gap;
}

// Gives back the line in which the text ends.
LinePtr LineClipboard::paste(const QString& text, const Gap& gap) {
  const auto& [cursor, state, block_place] = gap;
  const bool is_code = scene_.kind() == CanvasKind::Code;  // a talk with an AI has no blocks
  const auto place = is_code ? block_place : std::nullopt;
  CanvasDocument& document = scene_.document();
  const LinePtr line = line_in_file(cursor.line);
  const QString old = line->text_find().toString();
  const QString before = old.first(cursor.index);
  QString behind = old.sliced(cursor.index);
  const bool is_at_start = has_no_text(before, state);
  const bool is_in_file = line->kind() != CodeLine::Kind::Placeholder;
  QStringList sources =
      is_code ? lines_of_text(text, before, behind, state) : with_line_feeds(text).split('\n');

  // An indentation that is there stays, as when somebody types.
  if (sources.size() == 1 && is_in_file && !(place && line->source().isEmpty())) {
    const QString& part = sources.first();
    document.set_text(line, before + (place && is_at_start ? strip_left(part) : part) + behind);
    return cursor.line;
  }

  const bool is_only_line =
      !is_in_file || (old.isEmpty() && document.item_line_list_as_codelineno() == QList{line});
  const bool has_end = sources.size() > 1 && sources.last().isEmpty();
  const bool ends_line = has_end && !is_only_line;
  if (place && is_blank(sources.last())) behind = strip_left(behind);
  // Of code that is alone, an empty line below would be one too many.
  if (has_end && (is_code || ends_line)) sources.removeLast();
  if (!ends_line) sources.last() += behind;

  const auto column = std::static_pointer_cast<LineColumn>(line->upitem());
  const int index = column->index_of(*line);
  if (is_at_start && (place || ends_line || !is_in_file)) {  // the line keeps what it is
    QList<LinePtr> lines = new_lines(sources);
    const LineBlock::Indents indents = LineBlock(sources, state).indents_at(place);
    if (is_in_file && !ends_line) {
      QString& last = sources.last();  // indented as all others are
      if (indents.last()) last.remove(0, indentation_length(last));
      lines.last() = line;
      set_contents(document, {{line, last}});
    }
    place_lines(document, column, index, lines, indents, place);
    return ends_line ? cursor.line : lines.last();
  }
  sources.first().prepend(before);
  const LineBlock block(sources, state);
  LineBlock::Indents indents = block.indents_at(place);
  if (ends_line) {
    sources += behind;
    indents += place ? block.indent_below(indents) : std::nullopt;
  }
  document.set_text(line, sources.takeFirst());
  const QList<LinePtr> lines = new_lines(sources);
  place_lines(document, column_below(*line), line->house() ? 0 : index + 1, lines,
              indents.sliced(1), place);
  return lines.last();
}

void LineClipboard::take_back_paste() {
  CanvasDocument& document = scene_.document();
  document.take_lines(before_paste_.del_items);
  put_back(document, before_paste_.add_items);
  set_contents(document, before_paste_.replace_content_of_lines);
}
