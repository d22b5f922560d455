#pragma once

#include "analysis/source_definitions.h"

// The file whose functions and names are traced. It is read with the first question; all of them
// wait for Python.
class TraceSource {
 public:
  explicit TraceSource(const QString& path) : path_(path) {}

  // By their name or first line. An empty text gives one that is as long as the whole file.
  QList<BlockRecord> find_functions(const QString& name_or_line);
  // The name of the function around a line, or "?".
  QString function_name(int line);
  // The lines after which the name can have another value.
  QList<int> lines_of_changes(const QString& name);
  // Written Class.attribute.
  bool has_class_attribute(const QString& name);

  // Each thing that went wrong, once.
  const QList<UiText>& failures() const { return failures_; }

 private:
  const DefinitionRecords& records();
  void note_failure(const UiText& error);

  const QString path_;
  SourceDefinitionsPtr source_;
  QList<UiText> failures_;
};
