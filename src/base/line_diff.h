#pragma once

#include <QStringList>
#include <compare>
#include <vector>

#include "base/result.h"

// Line numbers count from 1 and ranges include both ends. The results have line feeds between the
// lines and none at the end. Positions follow the rules of slice(): 0 as the first line of a range
// means the last line of the text, and crossed ranges keep the lines between them twice.

// Puts the new lines after the first `line_number` lines.
QString insert_lines_at(const QString& content, int line_number, const QStringList& new_lines);
QString replace_line_range(const QString& content, int start_line, int end_line,
                           const QStringList& new_lines);
QString delete_line_range(const QString& content, int start_line, int end_line);

enum class ChangeTag { Replace, Delete, Insert };

// One difference between two lists of lines, in the line numbers of the first list. A replacement
// or deletion goes from `start` to `end`; an insertion comes after `start` lines, and its end is
// -1.
struct LineChange {
  ChangeTag tag;
  int start;
  int end;
  QStringList lines;  // the deleted lines, otherwise the new ones

  bool operator==(const LineChange&) const = default;
};

// As many equal lines in a row, beginning at these positions (from 0) of both lists.
struct EqualRun {
  int first;
  int second;
  int size;

  auto operator<=>(const EqualRun&) const = default;
};

// Finds what two lists of lines have in common, as Python's difflib does: the longest run first,
// then the same on both sides of it.
class LineMatcher {
 public:
  LineMatcher(const QStringList& first, const QStringList& second);

  // In order, never touching; the last one is empty and stands at the ends of both lists.
  const std::vector<EqualRun>& runs() const { return runs_; }
  QList<LineChange> changes() const;

 private:
  QStringList first_;
  QStringList second_;
  std::vector<EqualRun> runs_;
};

struct FileDiff {
  QList<LineChange> changes;
  QStringList first_lines;
};

// Compares a file with a second one, or with the text when no second path is given. White space at
// the ends of lines does not count and is missing from the result.
Result<FileDiff> diff_file_lines(const QString& file1_path, const QString& file2_path = {},
                                 const QString& text = {});
