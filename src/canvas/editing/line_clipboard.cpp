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
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"

namespace {

using Kind = SceneUndo::Kind;

constexpr const char* lines_format = "application/x-dromble-lines";

QString copy_lines(const QList<LinePtr>& lines) {
  QString text;
  for (const LinePtr& line : lines) text += line->source() + '\n';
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

}  // namespace

bool LineClipboard::is_marked() const {
  return scene_.inhighlight() || scene_.highlighted_text().selection_in_line();
}

QList<LinePtr> LineClipboard::chosen_lines(Functions functions) const {
  const CanvasDocument& document = scene_.document();
  const auto selected = lines_of_file(document, scene_.selection().selected_item_lines, functions);
  if (!selected.isEmpty()) return selected;
  const auto cursor = scene_.edit().text_cursor();
  return lines_of_file(document, {cursor ? cursor->line : scene_.posline}, functions);
}

QString LineClipboard::copy(Functions functions) {
  if (!is_marked()) return copy_lines(chosen_lines(functions));
  using Houses = HighlightedText::Houses;
  const QString text =
      scene_.highlighted_text().text(functions == Functions::Whole ? Houses::Bring : Houses::Leave);
  if (!text.isEmpty()) add_text_to_clipboard(text);
  return text;
}

QString LineClipboard::copy_words_flag_fun() { return copy(Functions::AsLines); }
QString LineClipboard::copy_with_content_of_house() { return copy(Functions::Whole); }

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

// Functions go as a whole: a header alone would leave its lines behind.
void LineClipboard::cut_itemss() {
  const QString text = copy_with_content_of_house();
  if (text.isEmpty()) return;
  if (is_marked()) {
    delete_marked();
  } else {
    const QList<LinePtr> lines = chosen_lines(Functions::Whole);
    const int first = lines.first()->codelineno_with_comment();
    const int last = lines.last()->codelineno_with_comment();
    const CanvasDocument& document = scene_.document();
    const LinePtr above = document.get_item_line_by_lineno_in_pyfile(first - 1);
    const LinePtr below = document.get_item_line_by_lineno_in_pyfile(last + 1);
    delete_lines(lines);
    gap_ = {};
    if (last - first + 1 == lines.size()) gap_ = {text, above, below, scene_.edit().text_cursor()};
  }
  end_selection();
}

void LineClipboard::delete_act() {
  const LineSelection& selection = scene_.selection();
  const Functions functions = selection.is_difference ? Functions::AsLines : Functions::Whole;
  if (is_marked())
    delete_marked();
  else
    delete_lines(lines_of_file(scene_.document(), selection.selected_item_lines, functions));
  end_selection();
}

void LineClipboard::end_selection() {
  scene_.selection().clear();
  scene_.highlighted_text().clear();
  scene_.update();
}

std::optional<LineClipboard::Cursor> LineClipboard::take_out_marked() {
  if (scene_.inhighlight()) return scene_.highlighted_text().take_out();
  const auto range = scene_.highlighted_text().selection_in_line();
  if (!range) return {};
  const LinePtr line = line_in_file(range->line);
  QString text = line->text_find().toString();
  scene_.document().set_text(line, text.remove(range->start, range->end - range->start));
  return Cursor{range->line, range->start};
}

void LineClipboard::delete_marked() {
  std::optional<Cursor> place;
  scene_.undo().record(Kind::change_items_all_scope, [&] { place = take_out_marked(); });
  if (place) scene_.edit().enter(*place);
  scene_.suggestion().ask_soon();
}

void LineClipboard::delete_lines(const QList<LinePtr>& lines) {
  if (lines.isEmpty()) return;
  CanvasDocument& document = scene_.document();
  const auto cursor = scene_.edit().text_cursor();
  const int number = lines.first()->codelineno_with_comment();
  const HousePtr house = get_uphouse(*lines.first());
  const LinePtr above = neighbour_on_canvas(*lines.first(), -1);
  scene_.undo().record(Kind::change_items_all_scope, [&] { document.take_lines(lines); });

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
}

bool LineClipboard::is_at_gap(const QString& text) const {
  if (!gap_.cursor || gap_.text != text || is_marked()) return false;
  const CanvasDocument& document = scene_.document();
  const int number = gap_.above->codelineno_with_comment();
  return scene_.edit().text_cursor() == gap_.cursor &&
         document.get_item_line_by_lineno_in_pyfile(number) == gap_.above &&
         document.get_item_line_by_lineno_in_pyfile(number + 1) == gap_.below;
}

void LineClipboard::fill_gap() {
  CanvasDocument& document = scene_.document();
  LinePlacer& placer = scene_.placer();
  QStringList sources = gap_.text.split('\n');
  sources.removeLast();
  before_paste_.clear();
  placer.inserted_lines = placer.copy_edited_lines = new_lines(sources);
  const LinePtr last = placer.inserted_lines.last();
  const bool is_below = gap_.cursor->line == gap_.below;
  scene_.undo().record(Kind::change_items_all_scope, [&] {
    if (!is_below) {
      document.insert_lines({{gap_.above->codelineno_with_comment(), placer.inserted_lines}});
      return;
    }
    const auto column = std::static_pointer_cast<LineColumn>(gap_.below->upitem());
    document.insert_lines(column, column->index_of(*gap_.below), placer.inserted_lines);
  });
  scene_.edit().enter(is_below ? *gap_.cursor : Cursor{last, -1});
  gap_.above = last;
  gap_.cursor = scene_.edit().text_cursor();
}

void LineClipboard::paste_into_edit(const QString& text) {
  if (is_at_gap(text)) return fill_gap();
  if (scene_.kind() == CanvasKind::AiArea) return paste_text(text);
  Cursor end;
  qsizetype left_behind = 0;
  bool ends_in_new_line = false;
  scene_.undo().record(Kind::change_items_all_scope, [&] {
    std::optional<Cursor> place = take_out_marked();
    const bool goes_above = !place && clipboard_has_lines();
    if (!place) place = scene_.edit().text_cursor();
    if (!place) return;
    const LinePtr line = line_in_file(place->line);
    const QString old = line->text_find().toString();
    const int index = goes_above ? 0 : place->index;
    Paste paste{line, old.first(index), old.sliced(index), {}};
    paste.lines = lines_of_text(text, paste.before, paste.behind, line->lexer_state());
    // Nothing else is in the file: an empty line below would be one too many.
    const bool is_alone = scene_.document().item_line_list_as_codelineno() == QList{line};
    if (is_alone && old.isEmpty() && paste.lines.size() > 1 && paste.lines.last().isEmpty())
      paste.lines.removeLast();
    before_paste_ = {{line, line->source()}};
    end.line = this->paste(paste);
    ends_in_new_line = end.line != line;
    if (!ends_in_new_line)
      end.line = place->line;  // or the cursor would go from a name to its header
    left_behind = goes_above ? old.size() - place->index : paste.behind.size();
  });
  if (!end.line) return;
  end.index = int(end.line->text_find().size() - left_behind);
  ends_in_new_line ? scene_.edit().enter_new_line(end) : scene_.edit().enter(end);
  scene_.suggestion().ask_soon();
}

// As it is: no block of Python has to take it in.
void LineClipboard::paste_text(const QString& text) {
  Cursor end;
  scene_.undo().record(Kind::change_items_all_scope, [&] {
    std::optional<Cursor> place = take_out_marked();
    const bool goes_above = !place && clipboard_has_lines();
    if (!place) place = scene_.edit().text_cursor();
    if (!place) return;
    LinePtr& line = place->line;
    const QString old = line->source();
    const qsizetype at = goes_above ? 0 : line->white_space().size() + place->index;
    const auto behind = goes_above ? line->text_find().size() - place->index : old.size() - at;
    QStringList sources = with_line_feeds(text).split('\n');
    sources.first().prepend(old.first(at));
    sources.last() += old.sliced(at);

    CanvasDocument& document = scene_.document();
    const auto column = std::static_pointer_cast<LineColumn>(line->upitem());
    const bool is_in_file = line->kind() != CodeLine::Kind::Placeholder;
    if (is_in_file) set_contents(document, {{line, sources.takeFirst()}});
    const QList<LinePtr> lines = new_lines(sources);
    document.insert_lines(column, column->index_of(*line) + is_in_file, lines);
    if (!lines.isEmpty()) line = lines.last();
    end = {line, std::max(0, int(line->text_find().size() - behind))};
  });
  if (end.line) scene_.edit().enter(end);
}

// Gives back the line in which the text ends.
LinePtr LineClipboard::paste(Paste& paste) {
  // A string keeps other white space than that of Python.
  const bool is_string = paste.line->lexer_state().quote;
  const auto has_no_text = [is_string](const QString& text) {
    return is_string ? indentation_length(text) == text.size() : is_blank(text);
  };
  const bool is_at_start = has_no_text(paste.before);
  const bool is_in_line = paste.lines.size() == 1 && !has_no_text(paste.before + paste.behind);
  if (paste.line->kind() == CodeLine::Kind::Placeholder) {
    paste_into_placeholder(paste);
  } else if (is_in_line) {
    const bool begins_code = is_at_start && !is_string;
    const QString& text = paste.lines.first();
    scene_.document().set_text(
        paste.line, paste.before + (begins_code ? strip_left(text) : text) + paste.behind);
    scene_.placer().copy_edited_lines = {paste.line};
  } else if (is_at_start) {
    paste_above(paste);
  } else {
    paste_below(paste);
  }
  return scene_.placer().copy_edited_lines.last();
}

// The file has no line there yet.
void LineClipboard::paste_into_placeholder(const Paste& paste) {
  QStringList sources = paste.lines;
  if (sources.size() > 1 && sources.last().isEmpty()) sources.removeLast();
  CanvasDocument& document = scene_.document();
  LinePlacer& placer = scene_.placer();
  const auto column = std::static_pointer_cast<LineColumn>(paste.line->upitem());
  const auto place = place_in_file(document, document.lines_above(column, 0), paste.line->indent());
  placer.inserted_lines = placer.copy_edited_lines = new_lines(sources);
  place_lines(document, column, 0, placer.inserted_lines, LineBlock(sources).indents_at(place),
              place);
}

// The line keeps what it is, and whole lines go above it.
void LineClipboard::paste_above(const Paste& paste) {
  CanvasDocument& document = scene_.document();
  LinePlacer& placer = scene_.placer();
  const LinePtr& line = paste.line;
  const auto place =
      place_in_file(document, line->place(), line->indent() + indent_width(paste.before));
  QStringList sources = paste.lines;
  placer.inserted_lines = new_lines(sources.first(sources.size() - 1));
  placer.copy_edited_lines = placer.inserted_lines + QList{line};
  if (sources.last().isEmpty()) {
    sources.removeLast();
  } else {
    sources.last() += paste.behind;
    set_contents(document, {{line, sources.last()}});
  }
  const auto column = std::static_pointer_cast<LineColumn>(line->upitem());
  place_lines(document, column, column->index_of(*line),
              placer.copy_edited_lines.first(sources.size()),
              LineBlock(sources, line->lexer_state()).indents_at(place), place);
}

void LineClipboard::paste_below(Paste& paste) {
  CanvasDocument& document = scene_.document();
  LinePlacer& placer = scene_.placer();
  const LinePtr& line = paste.line;
  const auto place = place_below(document, line, paste.before);
  if (place && is_blank(paste.lines.last())) paste.behind = strip_left(paste.behind);
  QStringList sources = paste.lines;
  sources.first().prepend(paste.before);
  document.set_text(line, sources.first());
  const bool begins_line = sources.last().isEmpty();
  sources.last() += paste.behind;
  const LineBlock block(begins_line ? sources.first(sources.size() - 1) : sources,
                        line->lexer_state());
  LineBlock::Indents indents = block.indents_at(place);
  if (begins_line) indents += place ? block.indent_below(indents) : std::nullopt;

  placer.inserted_lines = new_lines(sources.sliced(1));
  placer.copy_edited_lines = QList{line} + placer.inserted_lines;
  const ColumnPtr column = column_below(*line);
  place_lines(document, column, line->house() ? 0 : column->index_of(*line) + 1,
              placer.inserted_lines, indents.sliced(1), place);
}

void LineClipboard::take_back_paste() {
  scene_.document().take_lines(scene_.placer().inserted_lines);
  set_contents(scene_.document(), std::exchange(before_paste_, {}));
}
