#include "assist/questions/token_marks.h"

namespace {

const QStringList mutating_methods{"clear", "insert",  "append", "remove", "extend",
                                   "pop",   "reverse", "sort",   "add",    "discard"};

bool assigns(const QString& token) {
  static const QStringList comparisons{"==", "!=", "<=", ">=", ":="};
  return token.endsWith('=') && !comparisons.contains(token);
}

// The name, or the "]" of a place in it, that an assignment changes.
MarkedToken* assigned_token(QList<MarkedToken>& tokens, qsizetype sign) {
  static const QString limits = "><!=(){}[,:;";
  for (qsizetype i = sign - 1; i >= 0; --i) {
    if (tokens[i].kind == TokenKind::Name || tokens[i].text == "]") return &tokens[i];
    if (limits.contains(tokens[i].text.back())) break;
  }
  return nullptr;
}

}  // namespace

QList<MarkedToken> mark_name_tokens(const QString& line, const QStringList& own_names,
                                    const QStringList& unuse_names0) {
  QList<MarkedToken> tokens;
  for (const PythonToken& token : tokenize_line(line, {}).tokens)
    tokens += {token.kind, line.sliced(token.start, token.end - token.start)};
  QStringList names_left = unuse_names0;
  bool call_seen = false;
  const auto mark = [](MarkedToken& token, NameMark wanted) {
    if (token.mark == NameMark::Plain) token.mark = wanted;
  };
  for (qsizetype i = 0; i < tokens.size(); ++i) {
    const QString& text = tokens[i].text;
    if (names_left.removeOne(text)) {
      tokens[i].mark = NameMark::Unused;
    } else if (text == "(" && i > 0) {
      const QString& name = tokens[i - 1].text;
      if (name.contains('_') && !name.contains("__") && own_names.contains(name))
        tokens[i - 1].mark = NameMark::OwnCall;
      call_seen = true;
    } else if (text == "." && i > 0 && i + 1 < tokens.size()) {
      if (mutating_methods.contains(tokens[i + 1].text)) mark(tokens[i - 1], NameMark::Changed);
    } else if (assigns(text) && !call_seen) {
      if (MarkedToken* name = assigned_token(tokens, i)) mark(*name, NameMark::Changed);
    }
  }
  return tokens;
}
