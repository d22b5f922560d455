#include "analysis/scraper_script.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>

#include "analysis/definitions/module_lookup.h"
#include "analysis/python/python_lexer.h"
#include "analysis/python/python_syntax.h"
#include "base/files.h"
#include "base/paths.h"
#include "base/python_literal.h"
#include "base/python_text.h"

namespace {

constexpr QStringView task_mark = u"#当前子爬虫任务描述:";

struct ScriptLines {
  QStringList lines;  // with their ends
  QString line_end;   // of new lines
  bool has_byte_order_mark = false;

  QString text() const { return lines.join(QString()); }
};

Result<ScriptLines> read_script(const QString& file_path) {
  const Result<QByteArray> content = read_file(file_path);
  if (!content) return Error{content.error()};
  Result<QString> text = decode_utf8(*content, file_path);
  if (!text) return Error{text.error()};

  ScriptLines script;
  script.has_byte_order_mark = text->startsWith(QChar::ByteOrderMark);
  if (script.has_byte_order_mark) text->remove(0, 1);
  // As Python counts the lines of a program; split_lines() knows further ends.
  static const QRegularExpression behind_line_end("(?<=\n)|(?<=\r)(?!\n)");
  script.lines = text->split(behind_line_end, Qt::SkipEmptyParts);
  static const QRegularExpression line_end("\r\n|\r|\n");
  const QRegularExpressionMatch first_end = line_end.match(*text);
  script.line_end = first_end.hasMatch() ? first_end.captured() : "\n";
  return script;
}

Result<> write_script(const QString& file_path, const ScriptLines& script) {
  const QString mark = script.has_byte_order_mark ? QString(QChar::ByteOrderMark) : QString();
  return write_file(file_path, (mark + script.text()).toUtf8());
}

QString indentation_of(const QString& line) { return line.first(indentation_size(line)); }

// Also for a text that begins with blank lines.
QString indentation_of_code(const QStringList& lines) {
  const auto code = std::ranges::find_if_not(lines, [](auto& line) { return is_blank(line); });
  return code == lines.end() ? QString() : indentation_of(*code);
}

// What stands in a string over several lines is not moved.
void change_indentation(QStringList& lines, const QString& indentation) {
  const QString old_indentation = indentation_of_code(lines);
  LexerState state;
  for (QString& line : lines) {
    const bool begins_in_string = state.quote != 0;
    state = line_shape(line, state).end;
    if (!begins_in_string && !is_blank(line) && line.startsWith(old_indentation))
      line.replace(0, old_indentation.size(), indentation);
  }
}

// Lines from 0, without the last one.
struct LineRange {
  qsizetype start;
  qsizetype end;
};

// All functions and classes; of a text that Python can't parse, all lines.
QList<LineRange> possible_functions(const ParsedSource& source, qsizetype line_count) {
  using enum SyntaxNode::Kind;
  QList<LineRange> ranges;
  if (source.module) {
    for (const SyntaxNode& node : source.module->walk())
      if (node.kind() == FunctionDef || node.kind() == AsyncFunctionDef || node.kind() == ClassDef)
        ranges += {node.lineno() - 1, node.end_lineno()};
  } else {
    for (qsizetype line = 0; line < line_count; ++line) ranges += {line, line + 1};
  }
  return ranges;
}

// The name ends where the head does: "def f" is not "def f_all".
QRegularExpression function_pattern(const QString& head) {
  return QRegularExpression(
      "^\\s*(async\\s+)?" + QRegularExpression::escape(head) + "(?!(?<=\\w)\\w)",
      QRegularExpression::UseUnicodePropertiesOption);
}

std::optional<LineRange> find_function(const QStringList& lines, const ParsedSource& source,
                                       const QRegularExpression& pattern,
                                       const QString& indentation) {
  QList<LineRange> found = possible_functions(source, lines.size());
  found.removeIf([&](const LineRange& range) { return !lines[range.start].contains(pattern); });
  if (found.isEmpty()) return std::nullopt;
  const auto same_indentation = std::ranges::find_if(found, [&](const LineRange& range) {
    return indentation_of(lines[range.start]) == indentation;
  });
  LineRange range = same_indentation == found.end() ? found.first() : *same_indentation;

  // Indented comments below belong to the function, and the blank lines behind it to the file.
  const qsizetype depth = indentation_of(lines[range.start]).size();
  while (range.end < lines.size() &&
         (is_blank(lines[range.end]) || indentation_of(lines[range.end]).size() > depth))
    ++range.end;
  while (is_blank(lines[range.end - 1])) --range.end;
  return range;
}

// How many of the lines above a function the new text has above it, too.
qsizetype repeated_lines(const QStringList& lines_above, const QStringList& new_lines,
                         const QRegularExpression& pattern) {
  const auto head =
      std::ranges::find_if(new_lines, [&](const QString& line) { return line.contains(pattern); });
  if (head == new_lines.end()) return 0;
  const auto above = std::make_reverse_iterator(head);
  return std::mismatch(above, new_lines.rend(), lines_above.rbegin(), lines_above.rend()).first -
         above;
}

Result<ScriptLines> with_function(ScriptLines script, const QString& function_name,
                                  const QString& function_str) {
  QStringList& lines = script.lines;
  const Result<ParsedSource> source = parse_python(script.text());
  if (!source) return Error{source.error()};

  QStringList new_lines = file_lines(with_line_feeds(function_str), LineEnds::Drop);
  while (!new_lines.isEmpty() && is_blank(new_lines.last())) new_lines.removeLast();
  const QRegularExpression pattern = function_pattern(function_name);
  const std::optional<LineRange> function =
      find_function(lines, *source, pattern, indentation_of_code(new_lines));
  if (!function)
    return Error{ui_text("The function \"%1\" was not found in the file.", "未在文件中找到 %1 函数")
                     .arg(function_name)};
  change_indentation(new_lines, indentation_of(lines[function->start]));
  for (QString& line : new_lines) line += script.line_end;

  QStringList lines_above = lines.first(function->start);
  lines_above.resize(lines_above.size() - repeated_lines(lines_above, new_lines, pattern));
  lines = lines_above + new_lines + lines.sliced(function->end);
  const Result<ParsedSource> new_source = parse_python(script.text());
  if (!new_source) return Error{new_source.error()};
  if (lines.isEmpty() || (source->module && !new_source->module))
    return Error{ui_text("The new text of \"%1\" is no Python code that fits into the file.",
                         "%1 的新内容不是适合该文件的 Python 代码。")
                     .arg(function_name)};
  return script;
}

bool is_taken(const QString& path) {
  const QFileInfo file(path);
  return file.exists() || file.isSymLink();  // which may lead nowhere
}

// Sets a variable that still has the value with which it was created.
Result<> set_new_variable(const QString& file_path, const QString& name, const QString& old_value,
                          const PythonValue& value, const UiText& not_found) {
  Result<ScriptLines> script = read_script(file_path);
  if (!script) return Error{script.error()};
  // A comment only counts when there is no such line of code.
  for (const char* beginning : {"^\\s*", "^\\s*#.*\\b"}) {
    const QRegularExpression pattern(beginning + name + "\\s*(:[^=]*)?=\\s*" +
                                     QRegularExpression::escape(old_value));
    const auto line = std::ranges::find_if(
        script->lines, [&](const QString& text) { return text.contains(pattern); });
    if (line == script->lines.end()) continue;
    const std::optional<QString> text = value.to_text();
    const bool is_literal = text && parse_python_literal(*text);
    *line = indentation_of(*line) + name + " = " + (is_literal ? *text : value.repr()) +
            script->line_end;
    return write_script(file_path, *script);
  }
  return Error{not_found};
}

}  // namespace

QString asked_function(const QString& query) {
  const auto* function = std::ranges::find(asked_functions, query, &AskedFunction::query);
  return function == std::end(asked_functions) ? QString() : function->beginning.toString();
}

bool defines_function(const QString& function_str, const QString& beginning) {
  const Result<ParsedSource> source = parse_python(function_str);
  if (!source || !source->module) return false;
  return std::ranges::any_of(source->module->children(), [&](const SyntaxNode& node) {
    using enum SyntaxNode::Kind;
    return (node.kind() == FunctionDef || node.kind() == AsyncFunctionDef) &&
           "def " + *node.text(SyntaxNode::Field::name) == beginning;
  });
}

QString get_org_task(const QString& file_path) {
  if (file_path.isEmpty()) return {};
  const Result<ScriptLines> script = read_script(file_path);
  if (!script) return {};
  for (const QString& line : script->lines)
    if (const QString comment = strip(line); comment.startsWith(task_mark))
      return strip(comment.sliced(task_mark.size()));
  return {};
}

Result<QString> create_scraper_project_file(const QString& folder,
                                            const QString& project_filename) {
  if (!QDir().mkpath(folder))
    return Error{ui_text("Could not create the folder %1.", "无法创建文件夹 %1。").arg(folder)};
  for (;;) {
    QFile file(new_scraper_project_path(folder, project_filename));
    if (file.open(QIODevice::NewOnly)) return QFileInfo(file.fileName()).canonicalFilePath();
    if (is_taken(file.fileName())) continue;  // by somebody else, just now
    return Error{ui_text("Could not create %1: %2", "无法创建 %1：%2")
                     .arg(file.fileName(), file.errorString())};
  }
}

QString new_scraper_project_path(const QString& folder, const QString& project_filename) {
  const auto [stem, extension] = split_extension(project_filename);
  QString path = folder + '/' + project_filename;
  // All programs in the folder would import the new one in place of such a module.
  const bool is_module = find_imported_file(stem, 0, path, {}).has_value();
  for (int number = 1; is_taken(path) || (is_module && number == 1); ++number)
    path = folder + '/' + stem + '_' + QString::number(number) + extension;
  return path;
}

Result<> replace_function_in_file(const QString& file_path, const QString& function_name,
                                  const QString& function_str) {
  const Result<ScriptLines> script = read_script(file_path);
  if (!script) return Error{script.error()};
  const Result<ScriptLines> changed = with_function(*script, function_name, function_str);
  if (!changed) return Error{changed.error()};
  const Result<ScriptLines> now = read_script(file_path);
  if (!now) return Error{now.error()};
  // Python took its time, in which the user may have typed.
  if (now->lines != script->lines)
    return replace_function_in_file(file_path, function_name, function_str);
  return write_script(file_path, *changed);
}

void clean_scraper_project_files(const QString& file_path) {
  const QFileInfo file(file_path);
  if (file.isFile() && file.size() == 0 && file.suffix().toLower() == "py" &&
      file.fileName().startsWith("scraper_project"))
    QFile::remove(file_path);
}

Result<> set_anchor_attrs_in_script(const QString& file_path, const PythonValue& skulo_list) {
  return set_new_variable(file_path, "anchor_attrs_by_pattern", "[]", skulo_list,
                          ui_text("The line 'anchor_attrs_by_pattern = []' was not found.",
                                  "未在文件中找到 'anchor_attrs_by_pattern = []' 这一行"));
}

Result<> set_next_button_selector_in_script(const QString& file_path,
                                            const PythonValue& next_page_locator) {
  return set_new_variable(file_path, "stable_next_button_selector", "None", next_page_locator,
                          ui_text("The line 'stable_next_button_selector =' was not found.",
                                  "未在文件中找到 'stable_next_button_selector =' 这一行"));
}
