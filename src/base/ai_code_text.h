#pragma once

#include <QStringList>
#include <utility>

// The Python code between code fences in an answer of an AI, one text for each fenced block.
QStringList extract_python_code_blocks(const QString& text);

// A line of code without the white space around it, and how far it was indented; a tab counts 4.
struct IndentEntry {
  int indent;
  QString text;

  bool operator==(const IndentEntry&) const = default;
};
using IndentEntries = QList<IndentEntry>;

// Blank lines give no entry.
IndentEntries split_indent_entries(const QString& text);
IndentEntries drop_blank_entries(const IndentEntries& entries);
// Splits where the code leaves the block it started in, that is at the first entry indented less
// than `remove_indent`. When there is none, everything is in the second part.
std::pair<IndentEntries, IndentEntries> split_entries_at_dedent(const IndentEntries& entries,
                                                                int remove_indent);
QString join_indent_entries(const IndentEntries& entries, int remove_indent = 0);
