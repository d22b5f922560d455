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
  const QString text = line.text_find().toString();
  const LexerState start = with_bracket(line.lexer_state());
  return kept_behind(text.sliced(cursor), text.first(cursor), suggestion, start,
                     line_shape(text, start).end);
}

QString kept_behind(const QString& behind, const QString& before, const QString& text,
                    LexerState start, LexerState end) {
  // The agent's ")" may close a bracket of its own.
  const auto ends_well = [&](const QString& rest) {
    return line_shape(before + text + rest, start).end == end;
  };
  for (qsizetype size = behind.size(); size > 0; --size) {
    const bool is_repeated = text.endsWith(QStringView(behind).first(size));
    if (is_repeated && ends_well(behind.sliced(size))) return behind.sliced(size);
  }
  const bool is_within = has_signs_in_order(text, behind) && !ends_well(behind) && ends_well({});
  return is_within ? QString() : behind;
}

LexerState with_bracket(LexerState state) {
  ++state.brackets;
  return state;
}
