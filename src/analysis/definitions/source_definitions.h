#pragma once

#include <memory>

#include "analysis/definitions/definition_records.h"
#include "base/result.h"

// The definitions in a file as it was read last.
struct SourceDefinitions {
  QString text;
  qsizetype line_count = 0;
  DefinitionRecords records;

  QString line(int number) const { return text.section('\n', number - 1, number - 1); }
};
using SourceDefinitionsPtr = std::shared_ptr<const SourceDefinitions>;

// Reads a file, but parses it only when it has changed since it was asked for last. An unreadable
// file counts as an empty one. Can be called from every thread but the window's.
Result<SourceDefinitionsPtr> definitions_in_file(const QString& file_path);
// The same for a file whose text is not on disk yet.
Result<SourceDefinitionsPtr> definitions_in_text(const QString& file_path, const QString& text);
