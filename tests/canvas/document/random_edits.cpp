/*
 * Makes random edits to a document and steps back and forth through them. change() runs one kind
 * of edit from its table; edit() also settles the document and keeps the LineEdit it takes from
 * it. made_ splits edits_ into those done and those undone, so undo restores the state before the
 * last one done and redo the state after the first one undone. The choices draw from one seeded
 * generator, so an added or reordered draw changes what a seed yields from there on.
 */
#include "random_edits.h"

#include "canvas/document/canvas_tree.h"

// Serves undo with the state before an edit and redo with the state after it. The old arrangement
// is read first, while the lines are still in place. The document is settled before arrange()
// works on it and once more after that.
void restore(CanvasDocument& document, const LinesState& state) {
  const Arrangement old = arrangement_of(document);
  document.take_lines(state.del_items);
  put_back(document, state.add_items);
  set_contents(document, state.replace_content_of_lines);
  document.settle();
  arrange(document, old, state);
  document.settle();
}

// Leaves the final settling and the taking of the edit to the caller.
QString RandomEdits::change() {
  struct Edit {
    const char* name;
    void (RandomEdits::*make)();
  };
  static constexpr Edit edits[] = {{"type", &RandomEdits::type},
                                   {"insert a line", &RandomEdits::insert_line},
                                   {"delete a line", &RandomEdits::delete_line},
                                   {"join lines", &RandomEdits::join_lines},
                                   {"split a line", &RandomEdits::split_line},
                                   {"indent lines", &RandomEdits::indent_lines},
                                   {"move a line", &RandomEdits::move_line},
                                   {"delete lines", &RandomEdits::delete_lines},
                                   {"move lines", &RandomEdits::move_lines}};
  const Edit& edit = edits[below(std::size(edits))];
  (this->*edit.make)();
  return edit.name;
}

QString RandomEdits::edit() {
  const QString name = change();
  document_.settle();
  // Drops the undone edits, which no longer fit the document. With five edits, two of them undone,
  // made_ is 3: the list is cut to three, made_ becomes 4 and the new edit is the fourth.
  edits_.resize(made_++);
  edits_ += document_.take_edit();
  return name;
}

void RandomEdits::undo_all() {
  while (made_ > 0) undo();
}

void RandomEdits::redo_all() {
  while (made_ < edits_.size()) redo();
}

void RandomEdits::restore(const LinesState& state) {
  ::restore(document_, state);
  // Restoring changes the document as an edit does, so what it recorded is taken and dropped;
  // otherwise the next edit() would get it too.
  document_.take_edit();
}

LinePtr RandomEdits::any_line() {
  // In an empty document below(0) gives 0 and value(0) a null line, so callers have to check.
  const QList<LinePtr>& lines = document_.item_line_list_as_codelineno();
  return lines.value(below(lines.size()));
}

QString RandomEdits::any_code() {
  // The open bracket, the lone triple quotes and the backslash at the end also change how the
  // lines after them are read.
  static const QStringList codes = {"",
                                    "x = 1",
                                    "# why",
                                    "def f(x):",
                                    "class C:",
                                    "if x:",
                                    "foo(",
                                    ")",
                                    "\"\"\"",
                                    "'''",
                                    "async def g():",
                                    "x = \\",
                                    "@cached",
                                    "def h(a,",
                                    "b):",
                                    "return 'a'",
                                    "  y",
                                    "# é 😀 中",
                                    "else:",
                                    "def one(): return 1"};
  return codes[below(codes.size())];
}

// Letter by letter, with the houses waiting until the line is left; sometimes in the name line.
void RandomEdits::type() {
  LinePtr line = any_line();
  if (!line) return;
  if (line->house() && below(2)) line = line->house()->name_line();
  const QString code = any_code();
  // Length 0 comes first and empties the line. Lengths count UTF-16 units, so for one step an
  // emoji is only half there.
  for (qsizetype length = 0; length <= code.size(); ++length) {
    document_.set_text(line, code.first(length));
    document_.settle(CanvasDocument::Houses::Keep);
  }
}

void RandomEdits::insert_line() {
  const int count = document_.item_line_list_as_codelineno().size();
  // Indents by 0, 4, 8 or 12 spaces. The place may equal count, which is the end of the document.
  const QString source = QString(4 * below(4), ' ') + any_code();
  document_.insert_line(below(count + 1), std::make_shared<CodeLine>(source));
}

void RandomEdits::delete_line() {
  using HouseLines = CanvasDocument::HouseLines;
  if (const LinePtr line = any_line())
    document_.take_line(line, below(2) ? HouseLines::Go : HouseLines::Stay);
}

void RandomEdits::join_lines() {
  const LinePtr line = any_line();
  if (!line) return;
  const LinePtr below_it =
      document_.get_item_line_by_lineno_in_pyfile(line->codelineno_with_comment() + 1);
  if (!below_it) return;
  // Nothing is put between the two texts, and the lower indentation is lost: "if x:" above "x = 1"
  // becomes "if x:x = 1".
  document_.set_text(line, line->text_find().toString() + below_it->text_find().toString());
  document_.take_line(below_it, CanvasDocument::HouseLines::Stay);
}

void RandomEdits::split_line() {
  const LinePtr line = any_line();
  if (!line) return;
  // A copy, since the rest is still needed after set_text() has changed the line.
  const QString text = line->text_find().toString();
  const int at = below(text.size() + 1);
  document_.set_text(line, text.first(at));
  document_.insert_line(
      line->codelineno_with_comment(),
      std::make_shared<CodeLine>(line->white_space().toString() + text.sliced(at)));
}

void RandomEdits::indent_lines() {
  const QList<LinePtr> lines = document_.item_line_list_as_codelineno();
  const int first = below(lines.size());
  const int step = below(2) ? 4 : -4;
  // Takes one to five lines, fewer near the end and none in an empty document. For a line without
  // indentation a step of -4 asks for -4.
  for (const LinePtr& line : lines.mid(first, 1 + below(5)))
    document_.set_indent(line, line->indent() + step);
}

void RandomEdits::move_line() {
  const LinePtr line = any_line();
  if (!line) return;
  document_.take_line(line);
  // The lines are counted after the taking, so the highest place is the end of what is left.
  document_.insert_line(below(document_.item_line_list_as_codelineno().size() + 1), line);
}

// From different places, as they were chosen.
QList<LinePtr> RandomEdits::any_lines() {
  QList<LinePtr> lines;
  // Draws one to five times and skips repeats, so the list can be shorter than the number of
  // draws.
  for (int i = below(5); i >= 0; --i) {
    const LinePtr line = any_line();
    if (line && !lines.contains(line)) lines += line;
  }
  return lines;
}

void RandomEdits::delete_lines() { document_.take_lines(any_lines()); }

void RandomEdits::move_lines() {
  const QList<LinePtr> lines = any_lines();
  document_.take_lines(lines);
  QList<FileLines::Block> blocks;
  int place = 0;
  // Each block is a moved line with a new one below it, so place goes on by 2 after it and by 1 to
  // 4 before the next. If the draws are 0 and 2, the blocks stand at 1 and 6. In a short document
  // the places can lie past the end.
  for (const LinePtr& line : lines) {
    place += 1 + below(4);
    blocks += FileLines::Block{place, {line, std::make_shared<CodeLine>(any_code())}};
    place += 2;
  }
  document_.insert_lines(blocks);
}
