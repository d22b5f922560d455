#include "canvas/document/compared_code.h"

#include "base/python_text.h"
#include "canvas/document/line_pairs.h"

namespace {

// One of the two texts, and how far it is compared.
struct Side {
  // With what stands right above its header, such as decorators.
  int beginning_of_function(int header) const {
    const auto belongs_to_header = [&](const PythonLine& line) {
      const QString text = line.text.trimmed();
      return line.indent == lines[header].indent && (text.startsWith('@') || text.startsWith('#'));
    };
    int first = header;
    while (first > done && belongs_to_header(lines[first - 1])) --first;
    return first;
  }
  // Of the function or class in which the next difference begins, or with which it does.
  int function_indent() const {
    return next > done ? lines[next - 1].indent : lines[next].function_indent;
  }
  // Where the code leaves a function or class with this indentation, or `end`.
  int end_of_function(int indent, int end) const {
    int line = next;
    while (line < end && lines[line].indent > indent) ++line;
    return line;
  }

  LineExchange part(int first, int end) const {
    LineExchange part{first, end, {}};
    for (int i = first; i < end; ++i) part.lines += lines[i].text;
    return part;
  }
  LineExchange without_blank_lines_around(int first, int end) const {
    while (end > first && !lines[end - 1].counts) --end;
    while (first < end && !lines[first].counts) ++first;
    return part(first, end);
  }

  void go_to(int place) { done = next = place; }

  const QList<PythonLine> lines;
  int done = 0;  // the next difference begins here
  int next = 0;  // the same place, or below the header that the difference begins with
};

class Comparison {
 public:
  Comparison(const QList<PythonLine>& old_lines, const QList<PythonLine>& new_lines)
      : old_{old_lines}, new_{new_lines} {}

  QList<CodeDifference> differences();

 private:
  // Lines that belong together.
  void compare_pair(int old_place, int new_place);
  void compare_until(int old_end, int new_end);
  void add_difference(int old_end, int new_end);

  Side old_;
  Side new_;
  QList<CodeDifference> differences_;
};

QList<CodeDifference> Comparison::differences() {
  for (const auto& [old_place, new_place] : line_pairs(old_.lines, new_.lines))
    compare_pair(old_place, new_place);
  compare_until(int(old_.lines.size()), int(new_.lines.size()));
  return differences_;
}

void Comparison::compare_pair(int old_place, int new_place) {
  const PythonLine& old_line = old_.lines[old_place];
  const PythonLine& new_line = new_.lines[new_place];
  if (means_the_same(old_line, new_line)) {
    compare_until(old_place, new_place);
    old_.go_to(old_place + 1);
    new_.go_to(new_place + 1);
  } else if (old_line.is_header && new_line.is_header) {
    // Whoever takes over a function doesn't expect the code above it to go.
    compare_until(old_.beginning_of_function(old_place), new_.beginning_of_function(new_place));
    old_.next = old_place + 1;
    new_.next = new_place + 1;
  }
}

void Comparison::compare_until(int old_end, int new_end) {
  // Whoever takes over the last line of a function doesn't expect the functions below it to go.
  while (old_.next < old_end) {
    const int function_indent = old_.function_indent();
    const int old_function_end = old_.end_of_function(function_indent, old_end);
    if (old_function_end == old_end) break;
    add_difference(old_function_end, new_.end_of_function(function_indent, new_end));
  }
  add_difference(old_end, new_end);
}

void Comparison::add_difference(int old_end, int new_end) {
  const LineExchange old_part = old_.part(old_.done, old_end);
  const LineExchange new_part = new_.part(new_.done, new_end);
  LineExchange shown = old_.without_blank_lines_around(old_.done, old_end);
  shown.lines = new_.without_blank_lines_around(new_.done, new_end).lines;
  old_.go_to(old_end);
  new_.go_to(new_end);
  if (shown.first == shown.end && shown.lines.isEmpty()) {
    const bool may_be_blank = !new_.lines.value(new_end).belongs_to_line_above();
    if (may_be_blank) return;
    shown.end = old_end;
  }
  if (new_part.lines != old_part.lines)
    differences_ += CodeDifference{{old_part.first, old_part.end, new_part.lines}, shown};
}

}  // namespace

QList<CodeDifference> compare_code(const QStringList& old_texts, const QString& text) {
  const QStringList new_texts = file_lines(python_source(text), LineEnds::Drop);
  const QList<PythonLine> old_lines = python_lines(old_texts);
  return Comparison(old_lines, python_lines(new_texts, old_lines)).differences();
}
