#include "base/text_files.h"

#include <QDir>
#include <QFileInfo>
#include <algorithm>
#include <mutex>

#include "base/list_tools.h"
#include "base/python_literal.h"
#include "base/python_text.h"

namespace {

Result<QStringList> read_lines(const QString& path) {
  const Result<QString> text = read_text(path);
  if (!text) return Error{text.error()};
  return file_lines(*text);
}

Error could_not_save(const QFile& file) {
  return could_not_save(file.fileName(), file.errorString());
}

QString safe_name(const QString& text) {
  QString name;
  for (const QString& character : characters(first_characters(strip(text.section('\n', 0, 0)), 20)))
    if (is_letter_or_number(character.toUcs4().first()) || QString("._-").contains(character))
      name += character;
  return name.isEmpty() ? "default" : name;
}

}  // namespace

Result<QString> read_first_line(const QString& file_path) {
  const Result<QString> text = read_text(file_path);
  if (!text) return text;
  return strip(text->section('\n', 0, 0));
}

std::pair<bool, QString> read_text_file_with_status(const QString& file_path) {
  if (!QFileInfo::exists(file_path)) return {false, "文件未找到 can not find: " + file_path};
  const Result<QString> text = read_text(file_path);
  if (!text) return {false, "读取文件时发生错误 err when read file: " + text.error().english};
  return {true, *text};
}

QString read_file_or_error_message(const QString& file_path) {
  const Result<QString> text = read_text(file_path);
  return text ? *text : "Error reading file: " + text.error().english;
}

Result<QList<PythonValue>> read_literal_lines(const QString& file_path) {
  if (QFile file(file_path); !QFileInfo(file_path).isFile() && !file.open(QIODevice::NewOnly))
    return could_not_save(file);
  const Result<QStringList> lines = read_lines(file_path);
  if (!lines) return Error{lines.error()};
  QList<PythonValue> values;
  for (const QString& line : *lines) {
    const QString literal = strip(line);
    if (const Result<PythonValue> value = parse_python_literal(literal))
      values += *value;
    else
      emit_message(
          QString("Error parsing line: %1. Error: %2").arg(literal, value.error().english));
  }
  return values;
}

Result<> save_text_to_numbered_file(const QString& merged_text, const QString& folder_path,
                                    const QString& pre_name, const QString& filename) {
  const QString name =
      filename.isEmpty() ? pre_name + ' ' + safe_name(merged_text) + ".txt" : filename;
  if (QDir::fromNativeSeparators(name).contains('/'))
    return Error{
        ui_text("A file name can't contain a folder: %1", "文件名不能包含文件夹：%1").arg(name)};
  if (filename.isEmpty() && !QDir().mkpath(folder_path))
    return Error{
        ui_text("Could not create the folder %1.", "无法创建文件夹 %1。").arg(folder_path)};

  const QDir folder(folder_path);
  QFile file(folder.filePath(name));
  for (int number = 1; !file.open(QIODevice::NewOnly); ++number) {
    const QFileInfo taken(file.fileName());
    if (!taken.exists() && !taken.isSymLink()) return could_not_save(file);
    file.setFileName(folder.filePath(name + '_' + QString::number(number) + ".txt"));
  }
  const QByteArray content = merged_text.toUtf8();
  if (file.write(content) == content.size() && file.flush()) return {};
  const Error error = could_not_save(file);
  file.close();
  // Half a text would look like a saved one. file.remove() itself gives up on a full disk.
  QFile::remove(file.fileName());
  return error;
}

Result<> write_json_one_key_per_line(const QString& file_path, const JsonObject& members) {
  const JsonFormat format{.compact = true, .ascii_only = false};
  QStringList lines;
  for (const auto& [key, value] : members)
    lines += "    " + json_text(key, format) + ": " + json_text(value, format);
  const QString end = lines.isEmpty() ? "" : "\n";
  return write_file(file_path, ("{\n" + lines.join(",\n") + end + "}\n").toUtf8());
}

Result<BlankLines> scan_blank_lines(const QString& filepath) {
  const Result<QStringList> lines = read_lines(filepath);
  if (!lines) return Error{lines.error()};
  BlankLines found;
  for (const QString& line : *lines) {
    ++found.line_count;
    if (is_blank(line)) found.numbers += found.line_count;
  }
  return found;
}

Result<> dedupe_file_lines(const QString& file_path) {
  Result<QStringList> lines = read_lines(file_path);
  if (!lines) return Error{lines.error()};
  for (QString& line : *lines) line = strip(line);
  lines->removeDuplicates();
  return write_lines_file(*lines, file_path);
}

Result<QStringList> read_file_line_range(const QString& file_path, int start_line, int end_line,
                                         QStringList lines) {
  if (lines.isEmpty()) {
    const Result<QStringList> read = read_lines(file_path);
    if (!read) return read;
    lines = *read;
  }
  return slice(lines, start_line - 1, end_line);
}

QList<std::pair<int, std::optional<QString>>> read_text_file_lines(const QString& file_path,
                                                                   const QList<int>& line_numbers) {
  if (!QFileInfo::exists(file_path)) {
    emit_message(QString("错误：文件 '%1' 未找到。").arg(file_path));
    return {};
  }
  const Result<QStringList> lines = read_lines(file_path);
  if (!lines || (line_numbers.isEmpty() && !lines->isEmpty())) {
    emit_message("读取文件时发生错误: " + (lines ? "没有指定行号。" : lines.error().chinese));
    return {};
  }
  QList<int> numbers = unique_in_order(line_numbers);
  const auto missing = std::stable_partition(numbers.begin(), numbers.end(), [&](int number) {
    return number >= 1 && number <= lines->size();
  });
  std::sort(numbers.begin(), missing);
  QList<std::pair<int, std::optional<QString>>> found;
  for (auto number = numbers.begin(); number != missing; ++number)
    found += {*number, lines->at(*number - 1)};
  for (auto number = missing; number != numbers.end(); ++number) found += {*number, std::nullopt};
  return found;
}

Result<std::optional<NumberedLine>> find_last_nonblank_line(const QString& file_path) {
  std::optional<NumberedLine> none;
  if (!QFileInfo::exists(file_path)) return none;
  const Result<QByteArray> content = read_file(file_path);
  if (!content) return Error{content.error()};
  const std::optional<QString> text = decode_utf8(*content);
  const QStringList lines =
      file_lines(text ? *text : QString::fromUtf8(*content).remove(QChar::ReplacementCharacter));
  const auto last = std::find_if_not(lines.rbegin(), lines.rend(), is_blank);
  if (last == lines.rend()) return none;
  return std::optional(NumberedLine{*last, int(lines.indexOf(*last)) + 1});
}

Result<QStringList> read_recent_lines(const QString& file_path) {
  if (!QFileInfo::exists(file_path)) return QStringList();
  const Result<QByteArray> content = read_file(file_path);
  if (!content) return Error{content.error()};
  QStringList lines = with_line_feeds(QString::fromUtf8(*content)).split('\n');
  lines.removeIf([](const QString& line) {
    return is_blank(line) || line.contains(QChar::ReplacementCharacter);
  });
  return lines;
}

Result<> add_recent_line(const QString& file_path, const QString& line,
                         std::optional<int> most_lines) {
  static std::mutex mutex;  // the user can be faster than the disk
  const std::scoped_lock lock(mutex);
  Result<QStringList> lines = read_recent_lines(file_path);
  if (!lines) return Error{lines.error()};
  lines->removeOne(line);
  lines->prepend(line);
  return write_lines_file(lines->mid(0, most_lines.value_or(-1)), file_path);
}
