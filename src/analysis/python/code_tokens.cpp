#include "analysis/python/code_tokens.h"

namespace {

// Of a string with its quotes.
bool has_fields(QStringView string) {
  for (const QChar letter : string) {
    if (letter == '"' || letter == '\'') break;
    if (letter.toLower() == 'f') return true;
  }
  return false;
}

class FieldReader {
 public:
  explicit FieldReader(QStringView line) : line_(line) {}

  void add(const PythonToken& token) {
    if (token.kind == TokenKind::String && has_fields(text_of(token)))
      skip_text(token.start, token.end, false);
    else
      tokens += token;
  }
  void add_open_string(const PythonToken& token, bool has_fields) {
    if (has_fields)
      skip_text(token.start, token.end, false);
    else
      tokens += token;
  }

  QList<PythonToken> tokens;

 private:
  QStringView text_of(const PythonToken& token) const {
    return line_.sliced(token.start, token.end - token.start);
  }

  // Gives the end, or where the field closes whose format this is.
  int skip_text(int position, int end, bool is_format) {
    while (position < end) {
      const QChar letter = line_[position];
      if (is_format && letter == '}') return position;
      if (letter != '{')
        ++position;
      else if (!is_format && position + 1 < end && line_[position + 1] == '{')
        position += 2;
      else
        position = read_field(position, end);
    }
    return end;
  }

  // Gives the place behind it.
  int read_field(int start, int end) {
    tokens += {TokenKind::Operator, start, ++start};
    int brackets = 0;
    bool is_code = true;
    for (PythonToken token : tokenize_line(line_.sliced(start, end - start), {}).tokens) {
      token.start += start;
      token.end += start;
      const QStringView text = text_of(token);
      if (brackets == 0 && text == u":") token.start = skip_text(token.end, end, true);
      if (brackets == 0 && (text == u":" || text == u"}")) {
        tokens += {TokenKind::Operator, token.start, std::min(token.start + 1, end)};
        return token.start + 1;
      }
      if (text == u"(" || text == u"[" || text == u"{") ++brackets;
      if (text == u")" || text == u"]" || text == u"}") --brackets;
      is_code &= text != u"!";  // in front of a conversion
      if (is_code) add(token);
    }
    return end;
  }

  QStringView line_;
};

}  // namespace

QList<PythonToken> code_tokens(QStringView line, LexerState start, bool has_fields) {
  FieldReader reader(line);
  bool is_open = start.quote;
  for (const PythonToken& token : tokenize_line(line, start).tokens) {
    if (std::exchange(is_open, false))
      reader.add_open_string(token, has_fields);
    else
      reader.add(token);
  }
  return reader.tokens;
}

bool is_argument_name(QStringView line, LexerState start, const QList<PythonToken>& tokens,
                      qsizetype index) {
  const auto text = [&](qsizetype at) {
    const PythonToken token = tokens.value(at);  // empty beside the line
    return line.sliced(token.start, token.end - token.start);
  };
  if (text(index + 1) != u"=" || text(index - 1) == u"{") return false;  // f"{name=}" shows it
  int brackets = start.brackets;
  for (qsizetype i = 0; i < index; ++i) {
    if (text(i) == u"(" || text(i) == u"[" || text(i) == u"{") ++brackets;
    if (text(i) == u")" || text(i) == u"]" || text(i) == u"}") --brackets;
  }
  return brackets > 0;
}

std::optional<bool> begins_open_fields(QStringView line, LexerState start) {
  const QList<PythonToken> tokens = tokenize_line(line, start).tokens;
  if (tokens.isEmpty() || (start.quote && tokens.size() == 1)) return std::nullopt;
  return has_fields(line.sliced(tokens.last().start));
}
