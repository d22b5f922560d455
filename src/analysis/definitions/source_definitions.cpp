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

}  // namespace

Result<SourceDefinitionsPtr> definitions_in_file(const QString& file_path) {
  return definitions_in_text(file_path, read_text(file_path).value_or({}));
}

Result<SourceDefinitionsPtr> definitions_in_text(const QString& file_path,
                                                 const QString& any_text) {
  const QString text = python_source(any_text);
  static KnownSources known_sources;
  if (SourceDefinitionsPtr known = known_sources.find(file_path, text)) return known;
  const QStringList lines = file_lines(text);
  const Result<PartlyParsedLines> parsed = parse_with_blanked_lines(lines);
  if (!parsed) return Error{parsed.error()};
  const auto source = std::make_shared<SourceDefinitions>(
      SourceDefinitions{text, lines.size(),
                        parsed->module ? DefinitionRecords(*parsed->module) : DefinitionRecords()});
  known_sources.add(file_path, source);
  return SourceDefinitionsPtr(source);
}
