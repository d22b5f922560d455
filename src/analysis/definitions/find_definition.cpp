#include "analysis/definitions/find_definition.h"

#include <QRegularExpression>

#include "analysis/definitions/module_lookup.h"
#include "analysis/definitions/scope_search.h"
#include "analysis/python/code_line_words.h"
#include "analysis/python/python_lexer.h"
#include "base/python_text.h"

namespace {

using Place = std::optional<DefinitionPlace>;

// The line without what keeps tokenize_code_line() from seeing the code at a column, each character
// of which stays at its place.
QString code_around(QString line, qsizetype column) {
  for (const PythonToken& token : tokenize_line(line, {}).tokens) {
    if (token.kind != TokenKind::String) continue;
    const qsizetype size = token.end - token.start;
    const bool is_there = token.start < column && column < token.end;
    if (!is_there) line.replace(token.start, size, QString(size, ' '));  // it may hold quotes
    if (!is_there || line[token.start].toLower() != 'f') continue;
    const qsizetype start = line.lastIndexOf('{', column - 1) + 1;
    const qsizetype end = line.indexOf('}', column);
    if (start > token.start && end > 0 && end < token.end)
      line = QString(start, ' ') + line.sliced(start, end - start);
    break;
  }
  static const QRegularExpression other_operators("[@{}&|^~;*/%<>=!]");
  return line.replace(other_operators, " ");
}

// The word that touches the column, with what stands in front of it: "super" for `super()`.
struct PointedWord {
  CodeWord word;
  qsizetype end = 0;
};
std::optional<PointedWord> word_at(const QString& line, qsizetype column) {
  static const QRegularExpression name("\\w+", QRegularExpression::UseUnicodePropertiesOption);
  for (const QRegularExpressionMatch& match : name.globalMatch(line)) {
    if (match.capturedEnd() < column) continue;
    const QList<CodeWord> words = tokenize_code_line(code_around(line, column), column);
    // All words of the line when none stands there, as within a string.
    if (match.capturedStart() > column || words.size() != 1 || words[0].word != match.captured())
      return std::nullopt;
    static const QRegularExpression base_class(R"(\bsuper\([^()]*\)\s*\.\s*$)");
    const bool is_inherited = base_class.match(line.first(match.capturedStart())).hasMatch();
    return PointedWord{{words[0].word, is_inherited ? QStringList{"super"} : words[0].owners},
                       match.capturedEnd()};
  }
  return std::nullopt;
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

// Whether the line gives the name that ends there its meaning.
bool is_defined(const QString& line, qsizetype end_of_name) {
  static const QRegularExpression definition(R"(\b(?:def|class|for|as)\s+\w+$)",
                                             QRegularExpression::UseUnicodePropertiesOption);
  if (definition.match(line.first(end_of_name)).hasMatch()) return true;
  int brackets = 0;
  for (const PythonToken& token : tokenize_line(line, {}).tokens) {
    const QStringView text = QStringView(line).sliced(token.start, token.end - token.start);
    if (text == u"=" && brackets == 0 && token.start >= end_of_name) return true;
    if (text == u"(" || text == u"[" || text == u"{") ++brackets;
    if (text == u")" || text == u"]" || text == u"}") --brackets;
  }
  return false;
}

}  // namespace

DefinitionResult find_definition(const SoughtName& sought) {
  const Result<SourceDefinitionsPtr> source = definitions_in_file(sought.file_path);
  if (!source) return Error{source.error()};
  return search_everywhere({sought.parent_list + QStringList{sought.name}, sought.line_no},
                           sought.file_path, *source, sought.folder_path);
}

DefinitionResult find_pointed_definition(const PointedName& pointed) {
  const QString line =
      python_source(pointed.text).section('\n', pointed.line_no - 1, pointed.line_no - 1);
  const std::optional<PointedWord> word = word_at(line, pointed.column);
  if (!word) return Place();
  if (const std::optional<QString> module = module_at(line, word->end, pointed))
    return module->isEmpty() ? Place() : DefinitionPlace{*module, 1};
  // Nobody can tell the owner of what stands behind a call or subscript.
  if (word->word.owners.contains(QString())) return Place();

  const Result<SourceDefinitionsPtr> source = definitions_in_text(pointed.file_path, pointed.text);
  if (!source) return Error{source.error()};
  const UsedName use{word->word.owners + QStringList{word->word.word}, pointed.line_no,
                     !is_defined(line, word->end)};
  return search_everywhere(use, pointed.file_path, *source, pointed.folder_path);
}
