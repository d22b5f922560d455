#include "analysis/definitions/source_definitions.h"

#include <QCache>
#include <mutex>

#include "analysis/python/source_parse_retry.h"
#include "base/files.h"
#include "base/python_text.h"

namespace {

// What was looked at last, by path.
class KnownSources {
 public:
  SourceDefinitionsPtr find(const QString& file_path, const QString& text) {
    const std::scoped_lock lock(mutex_);
    const SourceDefinitionsPtr* const known = sources_.object(file_path);
    return known && (*known)->text == text ? *known : nullptr;
  }
  void add(const QString& file_path, const SourceDefinitionsPtr& source) {
    const std::scoped_lock lock(mutex_);
    sources_.insert(file_path, new SourceDefinitionsPtr(source), source->text.size() + 1);
  }

 private:
  std::mutex mutex_;
  QCache<QString, SourceDefinitionsPtr> sources_{20'000'000};  // characters
};

// The line that somebody is typing still belongs to its function, and may be all that this has.
void put_statement_in_place(QStringList& lines, const SyntaxError& error) {
  const int index = error.lineno.value_or(0) - 1;
  if (is_blank(lines.value(index)) || error.message.contains("expected an indented block")) return;
  lines[index] = lines[index].first(indentation_size(lines[index])) + "pass\n";
}

}  // namespace

Result<SourceDefinitionsPtr> definitions_in_file(const QString& file_path) {
  return definitions_in_text(file_path, read_text(file_path).value_or({}));
}

Result<SourceDefinitionsPtr> definitions_in_text(const QString& file_path,
                                                 const QString& any_text) {
  const QString text = python_source(any_text);
  static KnownSources known_sources;
  if (SourceDefinitionsPtr known = known_sources.find(file_path, text)) return known;
  QStringList lines = file_lines(text);
  const Result<ParsedSource> whole = parse_python(text);
  if (!whole) return Error{whole.error()};
  std::optional<SyntaxNode> module = whole->module;
  if (!module) {
    put_statement_in_place(lines, whole->error);
    const Result<PartlyParsedLines> parsed = parse_with_blanked_lines(lines);
    if (!parsed) return Error{parsed.error()};
    module = parsed->module;
  }
  const auto source = std::make_shared<SourceDefinitions>(SourceDefinitions{
      text, lines.size(), module ? DefinitionRecords(*module) : DefinitionRecords()});
  known_sources.add(file_path, source);
  return SourceDefinitionsPtr(source);
}
