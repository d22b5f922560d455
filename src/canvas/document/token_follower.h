#pragma once

#include "canvas/document/canvas_boxes.h"
#include "canvas/document/line_range.h"

// Keeps the lines of a file informed how the lexer enters them and what they are for the houses.
class TokenFollower {
 public:
  struct Change {
    LineRange tokens;  // lines that may have others
    LineRange roles;   // lines that are something else for the houses
    bool joins_statements = false;
  };
  // Goes down from the first changed line to where all is as before.
  Change follow(const QList<LinePtr>& lines, LineRange changed);

 private:
  std::optional<LexerState> read(const QList<LinePtr>& lines, LineRange changed,
                                 HeaderLines header_lines, LexerState CodeLine::*start,
                                 Change* change);

  bool ends_inside_string_ = false;
};
