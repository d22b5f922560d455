#include "random_edits.h"

#include "canvas/document/canvas_tree.h"

QString RandomEdits::edit() {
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
                                   {"move a line", &RandomEdits::move_line}};
  const Edit& edit = edits[below(std::size(edits))];
  undo_ += QList<Undo>();
  (this->*edit.make)();
  document_.settle();
  return edit.name;
}

void RandomEdits::undo() {
  const QList<Undo> steps = undo_.takeLast();
  std::for_each(steps.rbegin(), steps.rend(), [](const Undo& step) { step(); });
  document_.settle();
}

LinePtr RandomEdits::any_line() {
  const QList<LinePtr>& lines = document_.item_line_list_as_codelineno();
  return lines.value(below(lines.size()));
}

QString RandomEdits::any_code() {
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

void RandomEdits::set_source(const LinePtr& line, const QString& white_space, const QString& text) {
  undo_.last() +=
      [this, line, white = line->white_space().toString(), old = line->text_find().toString()] {
        document_.set_text(line, old);
        document_.set_white_space(line, white);
      };
  document_.set_text(line, text);
  document_.set_white_space(line, white_space);
}

void RandomEdits::insert(int at, const LinePtr& line) {
  undo_.last() += [this, line] { document_.take_line(line, CanvasDocument::HouseLines::Stay); };
  document_.insert_line(at, line);
}

void RandomEdits::take(const LinePtr& line, CanvasDocument::HouseLines house_lines) {
  const int at = document_.item_line_list_as_codelineno().indexOf(line);
  undo_.last() += [this, line, at] { document_.insert_line(at, line); };
  document_.take_line(line, house_lines);
}

// Letter by letter, with the houses waiting until the line is left; sometimes in the name line.
void RandomEdits::type() {
  LinePtr line = any_line();
  if (!line) return;
  if (line->house() && below(2)) line = line->house()->name_line();
  undo_.last() +=
      [this, line, white = line->white_space().toString(), old = line->text_find().toString()] {
        document_.set_text(line, old);
        document_.set_white_space(line, white);
      };
  const QString code = any_code();
  for (qsizetype length = 0; length <= code.size(); ++length) {
    document_.set_text(line, code.first(length));
    document_.settle(CanvasDocument::Houses::Keep);
  }
}

void RandomEdits::insert_line() {
  const int count = document_.item_line_list_as_codelineno().size();
  insert(below(count + 1), std::make_shared<CodeLine>(QString(4 * below(4), ' ') + any_code()));
}

void RandomEdits::delete_line() {
  using HouseLines = CanvasDocument::HouseLines;
  if (const LinePtr line = any_line()) take(line, below(2) ? HouseLines::Go : HouseLines::Stay);
}

void RandomEdits::join_lines() {
  const LinePtr line = any_line();
  if (!line) return;
  const LinePtr below_it =
      document_.get_item_line_by_lineno_in_pyfile(line->codelineno_with_comment() + 1);
  if (!below_it) return;
  set_source(line, line->white_space().toString(),
             line->text_find().toString() + below_it->text_find().toString());
  take(below_it, CanvasDocument::HouseLines::Stay);
}

void RandomEdits::split_line() {
  const LinePtr line = any_line();
  if (!line) return;
  const QString text = line->text_find().toString();
  const int at = below(text.size() + 1);
  set_source(line, line->white_space().toString(), text.first(at));
  insert(line->codelineno_with_comment(),
         std::make_shared<CodeLine>(line->white_space().toString() + text.sliced(at)));
}

void RandomEdits::indent_lines() {
  const QList<LinePtr> lines = document_.item_line_list_as_codelineno();
  const int first = below(lines.size());
  const int step = below(2) ? 4 : -4;
  for (const LinePtr& line : lines.mid(first, 1 + below(5))) {
    undo_.last() += [this, line, white = line->white_space().toString()] {
      document_.set_white_space(line, white);
    };
    document_.set_indent(line, line->indent() + step);
  }
}

void RandomEdits::move_line() {
  using HouseLines = CanvasDocument::HouseLines;
  const LinePtr line = any_line();
  if (!line) return;
  const int at = line->codelineno_with_comment() - 1;
  const int end = line->house() ? get_end_lineno_of_house(*line->house()) : at + 1;
  const QList<LinePtr> lines = document_.item_line_list_as_codelineno().mid(at, end - at);
  // By then the house may hold other lines than those that came with it.
  undo_.last() += [this, lines, at] {
    for (const LinePtr& moved : lines) document_.take_line(moved, HouseLines::Stay);
    for (qsizetype i = 0; i < lines.size(); ++i) document_.insert_line(at + int(i), lines[i]);
  };
  document_.take_line(line, HouseLines::Go);
  document_.insert_line(below(document_.item_line_list_as_codelineno().size() + 1), line);
}
