#include "canvas/editing/suggested_lines.h"

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/completion/repeated_end.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/indent_lines.h"
#include "canvas/document/line_block.h"
#include "canvas/document/line_indentation.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/found_line.h"

namespace {

// Takes out what can't stand in a block with this indentation, from the first such line on.
QStringList take_lines_outside(QStringList& lines, int indent) {
  while (lines.size() > 1 && is_blank(lines.last())) lines.removeLast();
  const auto outside = std::find_if(lines.begin() + 1, lines.end(), [indent](const QString& line) {
    return is_blank(line) || indent_width(line) < indent;
  });
  const QStringList taken(outside, lines.end());
  lines.erase(outside, lines.end());
  return taken;
}

LineBlock::Indents written_indents(const QStringList& lines, LexerState state) {
  LineBlock::Indents indents;
  for (const QString& line : lines) {
    const bool stays = state.quote || line.isEmpty();
    indents += stays ? std::nullopt : std::optional(indent_width(line));
    state = line_shape(line, state).end;
  }
  return indents;
}

// The lines that the file gets: the first one in place of that in edit.
struct Insertion {
  QStringList lines;
  qsizetype old_end = 0;      // characters of the last one that stood behind the text cursor
  bool is_block = false;      // the further ones are for the block of a function
  QStringList homeless = {};  // those that can't stand there
};

Insertion join(const CodeLine& line, int cursor, const QString& suggestion) {
  const LexerState start = line.lexer_state();
  const QString old = line.text_find().toString();
  const QString before = old.first(cursor);
  const QString behind = old.sliced(cursor);
  Insertion result{lines_of_text(suggestion, before, behind, start)};
  QStringList& lines = result.lines;

  const LineShape first = line_shape(before + lines.first(), start);
  const HousePtr house = line.house();
  const bool has_body = house && get_end_lineno_of_house(*house) > line.codelineno_with_comment();
  result.is_block = has_body && !first.end.is_open() && !line_shape(old, start).end.is_open();
  QString rest = rest_behind_suggestion(line, cursor, lines.first(1)).value_or(behind);
  qsizetype place = 0;  // of the rest
  if (result.is_block) {
    const int indent = std::min(line.indent() + 4, house->list0().first()->indent());
    result.homeless = take_lines_outside(lines, indent);
    if (first.ends_with_colon && line_shape(rest, {}).has_code) rest.prepend('#');
  } else if (lines.size() > 1) {
    const auto last_rest = rest_behind_suggestion(line, cursor, lines);
    // The first line can have it already. Where the brackets go on, the last one may need it more.
    if (rest == behind || (first.end.is_open() && last_rest)) {
      rest = last_rest.value_or(behind);
      place = lines.size() - 1;
    }
  }
  lines.first().prepend(before);
  lines[place] += rest;
  if (place == lines.size() - 1) result.old_end = rest.size();
  return result;
}

// Behind whose function lines with this indentation can stand.
LinePtr header_above(LinePtr header, int indent) {
  while (header->indent() > indent) {
    const LinePtr outer = get_uphouse(*header)->name_line()->line_mapping();
    if (!outer) break;
    header = outer;
  }
  return header;
}

// Gives back the new lines.
QList<LinePtr> put_in(CanvasDocument& document, const LinePtr& line, const Insertion& insertion) {
  const ColumnPtr column = column_below(*line);
  const bool is_in_file = line->place() >= 0;  // an empty house has a line that is not
  const int index = line->house() || !is_in_file ? 0 : column->index_of(*line) + 1;
  const auto place = place_in_file(document, document.lines_above(column, index), column->indent());

  const QString white_space = white_space_for_text(document, *line);
  LexerState state = line->lexer_state();
  QStringList sources = insertion.lines;
  if (!is_in_file) {
    if (!sources.first().isEmpty()) sources.first().prepend(white_space);
  } else {
    const QString first = sources.takeFirst();
    document.set_text(line, first);
    if (!first.isEmpty())
      document.set_white_space(line, white_space);
    else if (!state.quote)
      document.set_white_space(line, {});
    state = line_shape(first, state).end;
  }
  const QList<LinePtr> lines = new_lines(sources);
  if (!lines.isEmpty())
    place_lines(
        document, column, index, lines,
        insertion.is_block ? LineBlock(sources).indents_at(place) : written_indents(sources, state),
        place.value_or(BlockPlace()));
  return lines;
}

}  // namespace

void insert_suggestion(CanvasScene& scene, const QString& text) {
  scene.undo().record_typing();
  const auto cursor = scene.edit().text_cursor();
  if (!cursor) return;
  const LinePtr line = line_in_file(cursor->line);
  const Insertion insertion = join(*line, cursor->index, text);
  QList<LinePtr> lines;
  scene.undo().record_more(SceneUndo::Kind::change_items_all_scope,
                           [&] { lines = put_in(scene.document(), line, insertion); }, {cursor});
  const LinePtr last = lines.isEmpty() ? cursor->line : lines.last();
  // The name above a house that is none any more keeps its old text.
  const LineCursor end{last, int(line_in_file(last)->text_find().size() - insertion.old_end)};
  lines.isEmpty() ? scene.edit().enter(end) : scene.edit().enter_new_line(end);
  if (insertion.homeless.isEmpty()) return;
  const int indent = indent_width(gongyou_space_before_lines(insertion.homeless));
  scene.main_window().voice_input().keep_text(insertion.homeless.join('\n'),
                                              found_line(scene, header_above(line, indent)));
}
