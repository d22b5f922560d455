#include "canvas/document/token_follower.h"

TokenFollower::Change TokenFollower::follow(const QList<LinePtr>& lines, LineRange changed,
                                            Reading reading) {
  if (!changed.is_set()) return {};
  return reading == Reading::Python ? follow_python(lines, changed)
                                    : follow_conversation(lines, changed);
}

// Each piece of code begins anew, and no line opens a house.
TokenFollower::Change TokenFollower::follow_conversation(const QList<LinePtr>& lines,
                                                         LineRange changed) {
  const auto state_below = [](const CodeLine& line) {
    return line.talk_line_ == TalkLine::Code ? line_shape(line.source_, line.start_).end
                                             : LexerState();
  };
  Change change;
  for (int i = changed.first; i < lines.size(); ++i) {
    CodeLine& line = *lines[i];
    const CodeLine* above = i > 0 ? lines[i - 1].get() : nullptr;
    const TalkLine talk_line =
        talk_line_of(line.source_, above ? above->talk_line_ : TalkLine::None);
    const LexerState start = talk_line == TalkLine::Code
                                 ? state_before(line.source_, state_below(*above))
                                 : LexerState();
    if (i >= changed.end && line.talk_line_ == talk_line && line.start_ == start) break;
    line.talk_line_ = talk_line;
    line.start_ = start;
    line.role_ = {.has_code = true};
    change.tokens.add(i, i + 1);
  }
  return change;
}

// A text that ends inside a string is read once more, with header lines ending strings as well.
// While that lasts, the plain reading goes on beside it, to tell when the string is closed.
TokenFollower::Change TokenFollower::follow_python(const QList<LinePtr>& lines, LineRange changed) {
  Change change;
  const bool ended_inside_string = ends_inside_string_;
  const std::optional<LexerState> end =
      read(lines, changed, HeaderLines::EndBrackets, &CodeLine::plain_start_,
           ended_inside_string ? nullptr : &change);
  if (end) ends_inside_string_ = end->quote && end->triple;
  if (!ends_inside_string_ && !ended_inside_string) return change;
  const bool same_reading = ends_inside_string_ == ended_inside_string;
  read(lines, same_reading ? changed : LineRange{0, int(lines.size())},
       ends_inside_string_ ? HeaderLines::EndBracketsAndStrings : HeaderLines::EndBrackets,
       &CodeLine::start_, &change);
  return change;
}

// Gives the state at the end of the file if it gets there. Without `change` the lines only note the
// state in `start`.
std::optional<LexerState> TokenFollower::read(const QList<LinePtr>& lines, LineRange changed,
                                              HeaderLines header_lines, LexerState CodeLine::*start,
                                              Change* change) {
  LexerState state;
  if (changed.first > 0) {
    const CodeLine& above = *lines[changed.first - 1];
    state = line_shape(above.source_, above.*start).end;
  }
  for (int i = changed.first; i < lines.size(); ++i) {
    CodeLine& line = *lines[i];
    state = state_before(line.source_, state, header_lines);
    if (i >= changed.end && line.*start == state) return std::nullopt;
    line.*start = state;
    const LineShape shape = line_shape(line.source_, state);
    if (change) {
      line.start_ = state;
      change->tokens.add(i, i + 1);
      const CodeLine::Role role = line.role(shape);
      if (role != line.role_) change->roles.add(i, i + 1);
      change->joins_statements |= role.continues && line.begins_statement();
      line.role_ = role;
    }
    state = shape.end;
  }
  return state;
}
