#pragma once

#include "canvas/document/canvas_document.h"

// Whole lines on their way to another place of a file, and how Python wants them there.

// The lines that are in the file, in its order. Functions and classes can bring all that belongs to
// them, also their decorators, which would otherwise decorate what follows.
enum class Functions { AsLines, Whole };
QList<LinePtr> lines_of_file(const CanvasDocument& document, const QList<LinePtr>& lines,
                             Functions functions);

// The blank lines that keep a function from its neighbours: those above it, or below the first one.
// None for lines that are not all of one function, as lines_of_file() gives it.
QList<LinePtr> blank_lines_beside(const CanvasDocument& document, const QList<LinePtr>& function);

// The lines of a text that goes between two parts of a line, which the lexer enters in `state`.
// White space becomes blanks, as Python knows few others, but not in strings and comments.
QStringList lines_of_text(const QString& text, QStringView before = {}, QStringView behind = {},
                          LexerState state = {});

// With these texts, for a file that does not have them yet.
QList<LinePtr> new_lines(const QStringList& sources);

// Where a block of lines begins. Python refuses blocks that mix tabs and blanks, so their white
// space is like that of the lines around them.
struct BlockPlace {
  int indent = 0;
  QString white_space;
  bool uses_tabs = false;    // for what goes beyond it
  bool can_be_left = false;  // by the later lines, as those whose place they take could
};
// Between the lines of a file, `at` of which stand above; those in `moving` don't count. Of the
// indentations that Python allows there it is the one next to `wanted`. None inside a string. Lines
// below that stand deeper belong to what comes when that `opens_block`.
std::optional<BlockPlace> place_in_file(const CanvasDocument& document, int at, int wanted,
                                        const QList<LinePtr>& moving = {},
                                        bool opens_block = false);
// Below a line that ends behind `text`.
std::optional<BlockPlace> place_below(const CanvasDocument& document, const LinePtr& line,
                                      QStringView text);

// Of a line as soon as it has text. While it is empty it may have less.
QString white_space_for_text(const CanvasDocument& document, const CodeLine& line);

class LineBlock {
 public:
  explicit LineBlock(const QStringList& sources, LexerState start = {});
  explicit LineBlock(const QList<LinePtr>& lines);

  // Whether the white space of a line belongs to a string, which must stay the same.
  bool is_text(qsizetype line) const { return lines_[line].is_text; }

  // For each line; none where the white space stays as it is.
  using Indents = QList<std::optional<int>>;
  Indents indents_at(const std::optional<BlockPlace>& place) const;
  bool opens_block() const { return lines_[statement_].opens_block; }
  // Of a new line below the block.
  std::optional<int> indent_below(const Indents& indents) const;

 private:
  struct Line {
    int indent = 0;
    bool is_empty = false;
    bool is_text = false;
    bool begins_statement = false;
    bool opens_block = false;  // the whole statement
  };

  void add(const QString& source, LexerState state);
  int own_indent() const;

  QList<Line> lines_;
  qsizetype statement_ = 0;  // the line on which the last one began
  bool text_stays_ = false;  // of the string that is open
  LexerState end_;
};

// Puts the lines into a column. Those that are in the file already are only indented.
void place_lines(CanvasDocument& document, const ColumnPtr& column, int index,
                 const QList<LinePtr>& lines, const LineBlock::Indents& indents,
                 const std::optional<BlockPlace>& place);
