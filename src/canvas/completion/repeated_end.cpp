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

std::optional<QString> rest_behind_suggestion(const CodeLine& line, int cursor,
                                              const QStringList& suggestion) {
  const QString old = line.text_find().toString();
  const QString behind = old.sliced(cursor);
  LexerState state = line.lexer_state();
  ++state.brackets;  // or a ")" too much would not show
  const LexerState end = line_shape(old, state).end;
  QString last = old.first(cursor) + suggestion.first();
  for (const QString& below : suggestion.sliced(1)) {
    state = line_shape(last, state).end;
    last = below;
  }
  // The agent's ")" may close a bracket of its own.
  const auto ends_well = [&](const QString& rest) {
    return line_shape(last + rest, state).end == end;
  };
  const QString text = suggestion.join('\n');
  for (qsizetype size = behind.size(); size >= 0; --size) {
    const bool is_repeated = text.endsWith(QStringView(behind).first(size));
    if (is_repeated && ends_well(behind.sliced(size))) return behind.sliced(size);
  }
  if (has_signs_in_order(text, behind) && ends_well({})) return QString();
  return {};
}
