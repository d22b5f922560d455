#include "analysis/definitions/find_definition.h"

#include <QRegularExpression>

#include "analysis/definitions/module_lookup.h"
#include "analysis/definitions/scope_search.h"
#include "analysis/python/code_tokens.h"
#include "base/python_text.h"
#include "base/source_text.h"

namespace {

using Place = std::optional<DefinitionPlace>;

// A line of a source, with what the lines above leave open.
struct SourceLine {
  QString text;
  LexerState state = {};

  SourceLine(const QString& source, int number) {
    for (const QStringView line : QStringView(source).tokenize(u'\n')) {
      if (--number == 0) {
        text = line.toString();
        break;
      }
      state = line_shape(line, state_before(line, state)).end;
    }
    state = state_before(text, state);
  }
};

// A name with what stands in front of it: "super" for `super()`, and an empty text for any other
// call or subscript, of which nobody can tell the name.
struct PointedWord {
  QStringList names;
  qsizetype start = 0;
  qsizetype end = 0;
  bool is_argument = false;  // or a parameter with a value
};
std::optional<PointedWord> word_at(const SourceLine& line, qsizetype column) {
  const auto is_at_column = [column](const PythonToken& token) {
    return token.start <= column && column <= token.end;
  };
  QList<PythonToken> tokens = code_tokens(line.text, line.state);
  if (!tokens.isEmpty() && tokens.last().kind == TokenKind::Comment && is_at_column(tokens.last()))
    tokens = tokenize_line(QString(line.text).replace('#', ' '), {}).tokens;
  const auto text = [&](qsizetype index) {
    const PythonToken token = tokens.value(index);  // empty beside the line
    return line.text.sliced(token.start, token.end - token.start);
  };
  const auto found = std::ranges::find_if(tokens, [&](const PythonToken& token) {
    return token.kind == TokenKind::Name && is_at_column(token);
  });
  qsizetype index = found - tokens.begin();
  if (found == tokens.end() || is_python_keyword(text(index))) return std::nullopt;
  PointedWord word{{text(index)}, found->start, found->end};
  word.is_argument = is_argument_name(line.text, line.state, tokens, index);
  for (; text(index - 1) == "."; index -= 2) {
    if (index < 2 || tokens[index - 2].kind != TokenKind::Name) {
      static const QRegularExpression base_class(R"(\bsuper\([^()]*\)\s*$)");
      const bool is_inherited =
          base_class.match(line.text.first(tokens[index - 1].start)).hasMatch();
      word.names.prepend(is_inherited ? "super" : "");
      break;
    }
    word.names.prepend(text(index - 2));
  }
  return word;
}

// The file of a module whose name ends there in an import. An empty text when there is none.
std::optional<QString> module_at(const QString& line, qsizetype end_of_name,
                                 const PointedName& pointed) {
  static const QRegularExpression import(
      R"(^\s*(?:from\s+(\.*)|import\s(?:[\w.\s]+,)*\s*)([\w.]+)$)",
      QRegularExpression::UseUnicodePropertiesOption);
  const QRegularExpressionMatch match = import.match(line.first(end_of_name));
  if (!match.hasMatch()) return std::nullopt;
  return find_imported_file(match.captured(2), int(match.capturedLength(1)), pointed.file_path,
                            pointed.folder_path)
      .value_or(QString());
}

}  // namespace

DefinitionResult find_definition(const SoughtName& sought) {
  const Result<SourceDefinitionsPtr> source = definitions_in_file(sought.file_path);
  if (!source) return Error{source.error()};
  const int column = int((*source)->line(sought.line_no).indexOf(sought.name));
  return search_everywhere({sought.parent_list + QStringList{sought.name}, sought.line_no, column},
                           sought.file_path, *source, sought.folder_path);
}

DefinitionResult find_pointed_definition(const PointedName& pointed) {
  const SourceLine line(python_source(pointed.text), pointed.line_no);
  const std::optional<PointedWord> word = word_at(line, pointed.column);
  if (!word) return Place();
  if (const std::optional<QString> module = module_at(line.text, word->end, pointed))
    return module->isEmpty() ? Place() : DefinitionPlace{*module, 1};
  // Nobody can tell the owner of what stands behind a call or subscript.
  if (word->names.contains(QString())) return Place();

  const Result<SourceDefinitionsPtr> source = definitions_in_text(pointed.file_path, pointed.text);
  if (!source) return Error{source.error()};
  // Python can't read the line yet, so nobody knows the function.
  if (word->is_argument && !(*source)->records.has_name_at({pointed.line_no, int(word->start)}))
    return Place();
  return search_everywhere({word->names, pointed.line_no, int(word->start)}, pointed.file_path,
                           *source, pointed.folder_path);
}
