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

  void add(const PythonToken& token) { add(token, has_fields(text_of(token))); }
  void add(const PythonToken& token, bool has_fields) {
    if (token.kind == TokenKind::String && has_fields)
      read_text(token.start, token.end);
    else
      tokens += token;
  }

  QList<PythonToken> tokens;

 private:
  QStringView text_of(const PythonToken& token) const {
    return line_.sliced(token.start, token.end - token.start);
  }

  void read_text(int position, int end) {
    for (; position < end; ++position) {
      if (line_[position] != '{') continue;
      const bool is_escaped = position + 1 < end && line_[position + 1] == '{';
      position = is_escaped ? position + 1 : read_field(position, end);
    }
  }

  // Gives the place of its closing brace.
  int read_field(int start, int end) {
    int braces = 0;
    int close = start;
    for (; close < end; ++close) {
      if (line_[close] == '{') ++braces;
      if (line_[close] == '}' && --braces == 0) break;
    }
    tokens += {TokenKind::Operator, start, ++start};
    int brackets = 0;
    for (PythonToken token : tokenize_line(line_.sliced(start, close - start), {}).tokens) {
      token.start += start;
      token.end += start;
      const QStringView text = text_of(token);
      if (brackets == 0 && (text == u":" || text == u"!")) {
        read_text(token.end, close);  // a format, which can have fields of its own
        break;
      }
      if (text == u"(" || text == u"[" || text == u"{") ++brackets;
      if (text == u")" || text == u"]" || text == u"}") --brackets;
      add(token);
    }
    if (close < end) tokens += {TokenKind::Operator, close, close + 1};
    return close;
  }

  QStringView line_;
};

}  // namespace

QList<PythonToken> code_tokens(QStringView line, LexerState start) {
  FieldReader reader(line);
  for (const PythonToken& token : tokenize_line(line, start).tokens) {
    const bool is_continued = start.quote && token.start == 0;
    is_continued ? reader.add(token, start.has_fields) : reader.add(token);
  }
  return reader.tokens;
}

bool is_argument_name(QStringView line, LexerState start, const QList<PythonToken>& tokens,
                      qsizetype index) {
  const auto text = [&](qsizetype at) {
    const PythonToken token = tokens.value(at);  // empty beside the line
    return line.sliced(token.start, token.end - token.start);
  };
  const QStringView before = text(index - 1);
  const bool is_first = before.isEmpty() || before == u"(" || before == u",";
  if (!is_first || text(index + 1) != u"=") return false;
  int brackets = start.brackets;
  for (qsizetype i = 0; i < index; ++i) {
    if (text(i) == u"(" || text(i) == u"[" || text(i) == u"{") ++brackets;
    if (text(i) == u")" || text(i) == u"]" || text(i) == u"}") --brackets;
  }
  return brackets > 0;
}
