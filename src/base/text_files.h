#pragma once

#include <QStringList>
#include <optional>
#include <utility>

#include "base/files.h"
#include "base/ordered_json.h"
#include "base/printing.h"
#include "base/python_value.h"

// Small UTF-8 text files. Lines end at LF, CR LF or CR when reading and with LF when writing.

// Without the white space around it.
Result<QString> read_first_line(const QString& file_path);

// True and the text, or false and a message in both languages at once.
std::pair<bool, QString> read_text_file_with_status(const QString& file_path);
QString read_file_or_error_message(const QString& file_path);

// Each item in its printed form on a line of its own.
template <typename Items>
Result<> write_lines_file(const Items& data_list, const QString& file_path) {
  QString text;
  for (const auto& item : data_list) text += printed_form(item) + '\n';
  return write_file(file_path, text.toUtf8());
}

// The values of a file with one Python literal in each line. Other lines are reported on the
// standard output and left out; a missing file is created empty.
Result<QList<PythonValue>> read_literal_lines(const QString& file_path);

// Stores a text in a new file of the folder; one that exists is never changed, a number behind the
// name makes it a new one. Without `filename`, the name comes from `pre_name` and the first line of
// the text, and a missing folder is created.
Result<> save_text_to_numbered_file(const QString& merged_text, const QString& folder_path,
                                    const QString& pre_name = {}, const QString& filename = {});

Result<> write_json_one_key_per_line(const QString& file_path, const JsonObject& members);

struct BlankLines {
  int line_count = 0;
  QList<int> numbers;  // of the blank lines, from 1

  bool operator==(const BlankLines&) const = default;
};
Result<BlankLines> scan_blank_lines(const QString& filepath);

// Keeps the first of equal lines; white space around a line does not count and goes.
Result<> dedupe_file_lines(const QString& file_path);

// The lines from `start_line` to `end_line`, counted from 1, with their ends: of `lines` or, when
// there are none, of the file. Zero and less count from the end, as in a slice.
Result<QStringList> read_file_line_range(const QString& file_path, int start_line, int end_line,
                                         QStringList lines = {});

// The wanted lines with their ends, counted from 1, in their order; behind them the numbers that
// the file does not have, without a text. What goes wrong is reported on the standard output and
// gives an empty list; to want no line of a text is wrong, too.
QList<std::pair<int, std::optional<QString>>> read_text_file_lines(const QString& file_path,
                                                                   const QList<int>& line_numbers);

struct NumberedLine {
  QString text;
  int number = 0;

  bool operator==(const NumberedLine&) const = default;
};
// With its line end, and with the number of the first line that is equal. Bytes that are no UTF-8
// are left out.
Result<std::optional<NumberedLine>> find_last_nonblank_line(const QString& file_path);

// Files with what was used lately, one in each line, the last one first.
// None without a file. What is no text is left out.
Result<QStringList> read_recent_lines(const QString& file_path);
// The line comes first, in place of an earlier one that is equal.
Result<> add_recent_line(const QString& file_path, const QString& line,
                         std::optional<int> most_lines = {});
