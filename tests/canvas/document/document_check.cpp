#include "document_check.h"

#include "canvas/document/canvas_tree.h"
#include "canvas/document/structure_lines.h"

namespace {

// Columns of a line, its number and what it holds; of other boxes only what stands in their lists.
QString describe(const Box* box) {
  const auto* line = dynamic_cast<const CodeLine*>(box);
  if (!line) return box ? "another box" : "nothing";
  const LexerState state = line->lexer_state();
  return QString(
             "line %1, kind %2, '%3' indented by %4 (%5 brackets, quote %6, triple %7, \\ %8), "
             "talk_line %9")
      .arg(line->codelineno_with_comment())
      .arg(int(line->kind()))
      .arg(line->text_find())
      .arg(line->indent())
      .arg(state.brackets)
      .arg(int(state.quote))
      .arg(state.triple)
      .arg(state.backslash)
      .arg(int(line->talk_line()));
}

bool is_same_line(const CodeLine& line, const CodeLine& other) {
  const bool is_same = line.codelineno_with_comment() == other.codelineno_with_comment() &&
                       line.kind() == other.kind() && line.text_find() == other.text_find() &&
                       line.indent() == other.indent();
  // Only lines of the file have been through the lexer.
  return is_same &&
         (line.kind() != CodeLine::Kind::Ordinary ||
          (line.talk_line() == other.talk_line() && line.lexer_state() == other.lexer_state() &&
           line.white_space() == other.white_space()));
}

// Compares two boxes with all that stands in them; a fault comes with its address.
QString difference(const Box& box, const Box& expected) {
  const auto* line = dynamic_cast<const CodeLine*>(&box);
  if (line && !is_same_line(*line, static_cast<const CodeLine&>(expected)))
    return describe(line) + " instead of " + describe(&expected);
  for (int i = dynamic_cast<const House*>(&box) ? -1 : 0;; ++i) {
    const BoxPtr member = box.member_at(i);
    const BoxPtr other = expected.member_at(i);
    QString fault;
    if (!member != !other) {
      fault = describe(member.get()) + " instead of " + describe(other.get());
    } else if (!member) {
      return {};
    } else if (member->upitem().get() != &box) {
      fault = describe(member.get()) + " does not know where it stands";
    } else {
      fault = difference(*member, *other);
    }
    if (!fault.isEmpty()) return QString::number(i) + ' ' + fault;
  }
}

}  // namespace

QString fault_of(const CanvasDocument& document) {
  if (document.item_line_list_as_codelineno() != lines_in_file_order(*document.structure_house()))
    return "the houses hold the lines in another order than the file";
  CanvasDocument loaded(document.text(), document.reading());
  apply_structure(loaded, structure_output(document, {}));
  loaded.settle();
  return difference(*document.canvas_whole_grid(), *loaded.canvas_whole_grid());
}
