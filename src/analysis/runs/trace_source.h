#pragma once

#include "analysis/definitions/definition_records.h"
#include "base/result.h"

// The file whose functions and names are traced. It is read with the first question; all of them
// wait for Python.
class TraceSource {
 public:
  explicit TraceSource(const QString& path) : path_(path) {}

  // By their name, also written Class.name, or first line. An empty text gives one that is as long
  // as the whole file.
  QList<BlockRecord> find_functions(const QString& name_or_line);
  // The name of the function around a line, else of the class, or "?".
  QString function_name(int line);
  // The lines in these functions after which the name can have another value; where they begin when
  // they only read it.
  QList<int> lines_of_changes(const QString& name, const QList<BlockRecord>& functions);
  // Written Class.attribute. Gives the lines on which it gets a value outside of methods, or none
  // when the class does not have it.
  std::optional<QList<int>> find_class_attribute(const QString& name);

  // Why Python did not read the file, if it could not.
  const QList<UiText>& failures() const { return failures_; }

 private:
  const DefinitionRecords& records();
  QList<int> lines_of_changes(const QString& name);
  QString class_around(int line);

  const QString path_;
  std::optional<SyntaxNode> module_;
  std::optional<DefinitionRecords> records_;
  QList<UiText> failures_;
};
