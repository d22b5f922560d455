#include "canvas/document/line_names.h"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

#include "base/source_text.h"
#include "canvas/document/canvas_document.h"

namespace {

struct Token {
  TokenKind kind;
  QStringView text;
  qsizetype depth;  // brackets around it; the parameters of a lambda count as in brackets
};
// Begins outside the brackets that stand in it.
using Tokens = std::span<const Token>;

template <typename... Texts>
bool is_one_of(QStringView text, Texts... texts) {
  return ((text == texts) || ...);
}

void find_depths(std::vector<Token>& tokens) {
  QString open;  // the first letters of what is open
  for (Token& token : tokens) {
    if (is_one_of(token.text, u")", u"]", u"}")) {
      while (open.endsWith(u'l')) open.chop(1);
      open.chop(1);
    }
    token.depth = open.size();
    if (token.text == u":" && open.endsWith(u'l')) {
      open.chop(1);
    } else if (is_one_of(token.text, u"(", u"[", u"{", u"lambda")) {
      open += token.text.front();
    }
  }
}

std::vector<Token> tokens_from(const QList<LinePtr>& lines, qsizetype first) {
  std::vector<Token> tokens;
  for (qsizetype i = first; i < lines.size(); ++i) {
    const CodeLine& line = *lines[i];
    if (i > first && !line.lexer_state().is_open()) break;
    for (const auto& [kind, start, end] : tokenize_line(line.source(), line.lexer_state()).tokens) {
      if (kind == TokenKind::Comment) continue;
      // The text of a string may look like code.
      const bool is_string = kind == TokenKind::String;
      tokens.push_back(
          {kind, is_string ? u"''" : QStringView(line.source()).sliced(start, end - start), 0});
    }
  }
  find_depths(tokens);
  return tokens;
}

// The place of the first such token outside inner brackets, the size when there is none.
size_t find(Tokens tokens, QStringView text) {
  const auto found = std::find_if(tokens.begin(), tokens.end(), [&](const Token& token) {
    return token.text == text && token.depth == tokens.front().depth;
  });
  return found - tokens.begin();
}

Tokens behind(Tokens tokens, size_t place) {
  return tokens.subspan(std::min(place + 1, tokens.size()));
}

std::vector<Tokens> split_at_commas(Tokens tokens) {
  std::vector<Tokens> parts;
  while (!tokens.empty()) {
    const size_t comma = find(tokens, u",");
    if (comma > 0) parts.push_back(tokens.first(comma));
    tokens = behind(tokens, comma);
  }
  return parts;
}

// What stands in the bracket at the beginning, which may still be open.
Tokens inside_bracket(Tokens tokens) {
  const Tokens rest = behind(tokens, 0);
  const auto end = std::find_if(rest.begin(), rest.end(), [&](const Token& token) {
    return token.depth == tokens.front().depth;
  });
  return rest.first(end - rest.begin());
}

Tokens without_brackets(Tokens tokens) {
  if (tokens.empty() || !is_one_of(tokens.front().text, u"(", u"[")) return tokens;
  const Tokens inside = inside_bracket(tokens);
  return inside.size() + 2 >= tokens.size() ? inside : tokens;
}

QString joined(Tokens tokens) {
  QString text;
  for (const Token& token : tokens) text += token.text;
  return text;
}

QStringList owners_in(Tokens tokens) {
  QStringList owners;
  for (const Token& token : tokens) {
    if (token.depth > tokens.front().depth || token.text == u".") continue;
    if (token.kind == TokenKind::Name) {
      std::reverse(owners.begin(), owners.end());
      owners += token.text.toString();
    } else {
      owners.clear();  // a call or subscript
    }
  }
  return owners;
}

bool begins_block(Tokens statement) {
  static constexpr std::array keywords = {u"if",   u"elif",   u"else",    u"while", u"for",  u"try",
                                          u"with", u"except", u"finally", u"def",   u"class"};
  const QStringView word = statement.front().text;
  if (std::find(keywords.begin(), keywords.end(), word) != keywords.end()) return true;
  const size_t colon = find(statement, u":");
  return is_one_of(word, u"match", u"case") && colon > 1 && colon < statement.size();
}

class NameReader {
 public:
  explicit NameReader(int line_number) : line_number_(line_number) {}

  LineNames read(Tokens line) {
    for (size_t i = 1; i < line.size(); ++i) {
      if (line[i].text == u":=") add_variable(line[i - 1]);
    }
    while (!line.empty()) {
      const size_t end = find(line, u";");
      read_statement(line.first(end));
      line = behind(line, end);
    }
    return names_;
  }

 private:
  void read_statement(Tokens statement) {
    if (statement.empty()) return;
    const QStringView word = statement.front().text;
    const Tokens rest = behind(statement, 0);
    if (word == u"async") {
      read_statement(rest);
    } else if (word == u"import") {
      read_imports(rest, {});
    } else if (word == u"from") {
      const size_t import = find(rest, u"import");
      read_imports(without_brackets(behind(rest, import)), joined(rest.first(import)));
    } else if (word == u"type" && rest.size() > 1 && is_one_of(rest[1].text, u"=", u"[") &&
               !is_python_keyword(rest[0].text)) {
      add_variable(rest[0]);
    } else if (begins_block(statement)) {
      const size_t colon = find(rest, u":");
      read_header(word, rest.first(colon));
      read_statement(behind(rest, colon));
    } else {
      read_assignment(statement);
    }
  }

  void read_imports(Tokens imports, const QString& module) {
    for (const Tokens part : split_at_commas(imports)) {
      const size_t as = find(part, u"as");
      const QString name = joined(part.first(as));
      const QString alias = joined(behind(part, as));
      names_.import_creat += {name, alias.isEmpty() ? part.front().text.toString() : alias,
                              module.isEmpty() ? name : module};
    }
  }

  void read_header(QStringView word, Tokens header) {
    if (header.empty()) return;
    if (word == u"def") {
      read_function(header);
    } else if (word == u"class") {
      names_.class_creat += {header.front().text.toString(), line_number_};
    } else if (word == u"for") {
      read_target(header.first(find(header, u"in")));
    } else if (is_one_of(word, u"with", u"except")) {
      for (const Tokens part : split_at_commas(without_brackets(header)))
        read_target(behind(part, find(part, u"as")));
    } else if (word == u"case") {
      read_pattern(header.first(find(header, u"if")));
    }
  }

  void read_function(Tokens header) {
    QStringList parameters;
    for (const Tokens part : split_at_commas(inside_bracket(header.subspan(find(header, u"("))))) {
      const Token& name = part[part.size() > 1 && is_one_of(part[0].text, u"*", u"**") ? 1 : 0];
      if (name.kind == TokenKind::Name) parameters += name.text.toString();
    }
    names_.func_creat += {header.front().text.toString(), line_number_, parameters};
  }

  void read_pattern(Tokens pattern) {
    for (size_t i = 0; i < pattern.size(); ++i) {
      const QStringView name = pattern[i].text;
      const bool is_attribute = i > 0 && pattern[i - 1].text == u".";
      const bool is_other =
          i + 1 < pattern.size() && is_one_of(pattern[i + 1].text, u".", u"(", u"=");
      if (!is_attribute && !is_other && name != u"_" && !is_python_keyword(name))
        add_variable(pattern[i]);
    }
  }

  void read_assignment(Tokens statement) {
    if (const size_t colon = find(statement, u":"); colon < statement.size())
      return read_target(statement.first(colon));
    // An attribute must exist before it can be changed in this way.
    if (statement.size() > 1 && statement[1].text.endsWith(u'=') &&
        !is_one_of(statement[1].text, u"=", u"==", u"!=", u"<=", u">=", u":="))
      return add_variable(statement.front());
    for (size_t end = find(statement, u"="); end < statement.size(); end = find(statement, u"=")) {
      read_target(statement.first(end));
      statement = behind(statement, end);
    }
  }

  void read_target(Tokens target) {
    constexpr qsizetype deepest = 200;  // brackets that Python allows
    if (!target.empty() && target.front().depth > deepest) return;
    if (!target.empty() && target.front().text == u"*") target = behind(target, 0);
    const std::vector<Tokens> parts = split_at_commas(without_brackets(target));
    if (parts.size() != 1 || parts[0].size() < target.size()) {
      for (const Tokens part : parts) read_target(part);
    } else if (target.size() == 1) {
      add_variable(target.front());
    } else if (target.size() > 2 && target[target.size() - 2].text == u"." &&
               target.back().depth == target.front().depth) {
      names_.defind_args += {target.back().text.toString(), DefinedName::Kind::Attr,
                             owners_in(target.first(target.size() - 2))};
    }
  }

  void add_variable(const Token& token) {
    if (token.kind == TokenKind::Name)
      names_.defind_args += {token.text.toString(), DefinedName::Kind::Var, {}};
  }

  int line_number_;
  LineNames names_;
};

}  // namespace

LineNames names_of_line(const CanvasDocument& document, const CodeLine& line) {
  if (const LinePtr header = line.line_mapping()) return names_of_line(document, *header);
  const QList<LinePtr>& lines = document.item_line_list_as_codelineno();
  const int number = line.codelineno_with_comment();
  if (lines.value(number - 1).get() != &line || line.lexer_state().is_open()) return {};
  return NameReader(number).read(tokens_from(lines, number - 1));
}
