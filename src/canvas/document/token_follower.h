#pragma once

#include "canvas/document/canvas_boxes.h"
#include "canvas/document/line_range.h"

// Keeps the lines of a file informed how the lexer enters them and what they are for the houses.
class TokenFollower {
 public:
  enum class Reading { Python, Conversation };
  struct Change {
    LineRange tokens;  // lines that may have others
    LineRange roles;   // lines that are something else for the houses
    bool joins_statements = false;
  };
  // Goes down from the first changed line to where all is as before.
  Change follow(const QList<LinePtr>& lines, LineRange changed, Reading reading);

 private:
  Change follow_python(const QList<LinePtr>& lines, LineRange changed);
  static Change follow_conversation(const QList<LinePtr>& lines, LineRange changed);
  std::optional<LexerState> read(const QList<LinePtr>& lines, LineRange changed,
                                 HeaderLines header_lines, LexerState CodeLine::*start,
                                 Change* change);

  bool ends_inside_string_ = false;
};
