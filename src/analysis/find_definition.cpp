#include "analysis/find_definition.h"

#include <QRegularExpression>

#include "analysis/code_line_words.h"
#include "analysis/cross_file_definition_finder.h"
#include "analysis/local_definition_finder.h"
#include "analysis/python_lexer.h"
#include "analysis/scope_search.h"
#include "base/python_text.h"

namespace {

UsedName used_name(const SoughtName& sought) {
  const bool is_attribute = sought.typea == SoughtKind::Attr;
  return {sought.name, sought.line_no, sought.line_indent,
          is_attribute ? DefinedName::Kind::Attr : DefinedName::Kind::Var, sought.parent_list};
}

DefinitionResult result_of(const std::optional<DefinitionPlace>& place,
                           const DefinitionSearch& search) {
  if (!place && search.failure) return *search.failure;
  return place;
}

// The line without what keeps tokenize_code_line() from seeing the code at a column, each character
// of which stays at its place.
QString code_around(QString line, qsizetype column) {
  for (const PythonToken& token : tokenize_line(line, {}).tokens) {
    const bool is_formatted = token.kind == TokenKind::String && token.start < column &&
                              column < token.end && line[token.start].toLower() == 'f';
    if (!is_formatted) continue;
    const qsizetype start = line.lastIndexOf('{', column - 1) + 1;
    const qsizetype end = line.indexOf('}', column);
    if (start > token.start && end > 0 && end < token.end)
      line = QString(start, ' ') + line.sliced(start, end - start);
    break;
  }
  static const QRegularExpression other_operators("[@{}&|^~;]");
  return line.replace(other_operators, " ");
}

// The word that touches the column, with what stands in front of it.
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
    return PointedWord{words[0], match.capturedEnd()};
  }
  return std::nullopt;
}

// Whether the line has an assignment behind this place.
bool is_assigned(const QString& line, qsizetype end_of_name) {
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
  DefinitionSearch search{.folder_path = sought.folder_path};
  CrossFileDefinitionFinder finder(sought.file_path, search);
  const UsedName use = used_name(sought);
  return result_of(sought.typea == SoughtKind::Func ? finder.search_func_class(use)
                                                    : finder.search_var_attr(use),
                   search);
}

DefinitionResult find_pointed_definition(const PointedName& pointed) {
  QString text = with_line_feeds(pointed.text);
  if (text.startsWith(QChar::ByteOrderMark)) text.remove(0, 1);  // no column counts it
  const QString line = text.section('\n', pointed.line_no - 1, pointed.line_no - 1);
  const std::optional<PointedWord> word = word_at(line, pointed.column);
  // Nobody can tell the owner of what stands behind a call or subscript.
  if (!word || word->word.owners.contains(QString())) return std::optional<DefinitionPlace>();
  const QStringList& owners = word->word.owners;
  const bool is_called = strip_left(line.sliced(word->end)).startsWith('(');
  const UsedName use{
      .name = word->word.word,
      .lineno = pointed.line_no,
      .col_offset = int(line.size() - strip_left(line).size()),
      .target_type = owners.isEmpty() ? DefinedName::Kind::Var : DefinedName::Kind::Attr,
      .attr_parent_list = owners,
      .is_read = !is_assigned(line, word->end)};

  const Result<SourceDefinitionsPtr> source = definitions_in_text(pointed.file_path, pointed.text);
  if (!source) return Error{source.error()};
  // Only within one file are parameters found, and what other methods give to self.
  if (!is_called && use.name != "self") {
    if (const std::optional<int> found = find_local_definition((*source)->records, use))
      return std::optional(DefinitionPlace{pointed.file_path, *found});
  }
  DefinitionSearch search{.folder_path = pointed.folder_path,
                          .sources = {{pointed.file_path, *source}}};
  return result_of(search_everywhere(pointed.file_path, use, is_called, search), search);
}
