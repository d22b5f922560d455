#include "canvas/completion/repeated_end.h"

#include "canvas/document/canvas_boxes.h"

namespace {

// Whether a text has all these signs, one after the other.
bool has_signs_in_order(QStringView text, QStringView signs) {
  auto at = text.begin();
  return std::ranges::all_of(signs, [&](QChar sign) {
    at = std::find(at, text.end(), sign);
    return !sign.isLetterOrNumber() && at++ != text.end();
  });
}

}  // namespace

QString kept_behind_suggestion(const CodeLine& line, int cursor, const QString& suggestion) {
  const QString old = line.text_find().toString();
  const QString behind = old.sliced(cursor);
  if (behind.isEmpty()) return {};
  LexerState start = line.lexer_state();
  ++start.brackets;  // or a ")" too much would not show
  const LexerState end = line_shape(old, start).end;
  // The agent's ")" may close a bracket of its own.
  const auto ends_well = [&](const QString& rest) {
    return line_shape(old.first(cursor) + suggestion + rest, start).end == end;
  };
  for (qsizetype size = behind.size(); size > 0; --size) {
    const QString rest = behind.sliced(size);
    if (suggestion.endsWith(QStringView(behind).first(size)) && ends_well(rest)) return rest;
  }
  const bool is_within =
      has_signs_in_order(suggestion, behind) && !ends_well(behind) && ends_well({});
  return is_within ? QString() : behind;
}
