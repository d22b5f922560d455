/*
 * Takes apart single lines of Python and short texts about them by scanning characters, splitting
 * at blanks or matching patterns. The functions can be called in any order; between calls they
 * keep nothing but their constant tables and patterns, which are built once. Readers that can meet
 * a malformed number give back a Result, and the others answer with an empty value or -1 when they
 * find nothing. Only the reader of the interpreter path touches the disk.
 */
#include "base/source_text.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>

#include "base/python_text.h"
#include "base/text_files.h"

namespace {

bool contains_any(const QString& text, const QStringList& parts) {
  return std::any_of(parts.begin(), parts.end(),
                     [&](const QString& part) { return text.contains(part); });
}

// Shared by both parsers that read numbers after a name or label, so they refuse a piece in the
// same words.
Error not_a_number(const QString& text) {
  return {ui_text("\"%1\" is not a whole number.", "“%1”不是整数。").arg(text)};
}

}  // namespace

bool is_python_keyword(QStringView word) {
  static constexpr QStringView keywords[] = {
      // sorted
      u"False",  u"None",   u"True",    u"and",      u"as",       u"assert", u"async",
      u"await",  u"break",  u"class",   u"continue", u"def",      u"del",    u"elif",
      u"else",   u"except", u"finally", u"for",      u"from",     u"global", u"if",
      u"import", u"in",     u"is",      u"lambda",   u"nonlocal", u"not",    u"or",
      u"pass",   u"raise",  u"return",  u"try",      u"while",    u"with",   u"yield"};
  // The binary search needs the table in order of character codes, so capitals come before small
  // letters. A keyword put in the wrong place may not be found.
  return std::binary_search(std::begin(keywords), std::end(keywords), word);
}

bool is_python_identifier(const QString& text) {
  static const QRegularExpression name("^[a-zA-Z_][a-zA-Z0-9_]*$");
  return name.match(text).hasMatch() && !is_python_keyword(text);
}

bool has_block_keyword(const QString& line) {
  return contains_any(line, {"if ", "elif ", "else ", "else:", "while ", "for "});
}

bool is_safe_expression(const QString& expression) {
  return !contains_any(
      expression, {"__", "import", "eval", "exec", "globals()", "locals()", "system()", "-rf"});
}

QStringList filter_safe_expressions(const QStringList& expressions) {
  QStringList safe;
  std::copy_if(expressions.begin(), expressions.end(), std::back_inserter(safe),
               is_safe_expression);
  return safe;
}

bool has_unclosed_bracket(const QString& line) {
  int open = 0;
  for (const QChar character : line) {
    if (QStringView(u"({[").contains(character)) ++open;
    // A closing bracket with nothing open is ignored instead of taking the count below zero, so
    // ")(" still counts as unclosed.
    if (QStringView(u")}]").contains(character) && open > 0) --open;
  }
  return open > 0;
}

bool has_mismatched_closing_bracket(const QString& pyline) {
  const QStringView openers = u"({[";
  // The brackets still open, innermost last. Openers and closers stand in the same order in their
  // strings, so one index names a pair.
  QString open;
  for (const QChar character : pyline) {
    if (openers.contains(character)) open += character;
    const qsizetype kind = QStringView(u")}]").indexOf(character);
    if (kind < 0) continue;
    // Also true when nothing is open. In "([)]" the ")" meets "[" as the last open bracket and
    // ends the search; brackets left open at the end do not count here.
    if (!open.endsWith(openers[kind])) return true;
    open.chop(1);
  }
  return false;
}

QStringList merge_multi_pythonline(const QStringList& lines) {
  const QStringView openers = u"({[";
  QStringList merged;
  QString group;
  // Lives across lines, unlike the count in has_unclosed_bracket: a bracket opened on one line
  // keeps the group going until its partner comes. A closer that does not fit the last opener is
  // ignored.
  QString open;
  for (const QString& line : lines) {
    const QString code = strip_right(line);
    group += code;
    for (const QChar character : code) {
      if (openers.contains(character)) open += character;
      const qsizetype kind = QStringView(u")}]").indexOf(character);
      if (kind >= 0 && open.endsWith(openers[kind])) open.chop(1);
    }
    // The blank stands for the line break. "f(a," and "b)" become "f(a, b)", and a backslash at
    // the end stays in the merged text.
    if (!open.isEmpty() || code.endsWith('\\'))
      group += ' ';
    else
      merged += std::exchange(group, {});
  }
  // Input that ends inside a bracket or after a backslash leaves a group that was never handed
  // over.
  if (!group.isEmpty()) merged += strip(group);
  return merged;
}

// Collects characters into a word until a separator ends it. A dot separates too, so "a.b = f(c,
// 'd') + 2" adds a, b, f and c; the quoted d is never collected and 2 is dropped as a number.
QSet<QString> extract_expression_names(const QString& code_line, QSet<QString> result,
                                       bool del_comment) {
  QString word;
  const auto end_word = [&] {
    if (!word.isEmpty() && !is_python_keyword(word) && !is_digits(word)) result += word;
    word.clear();
  };
  bool in_string = false;
  for (const QChar character : del_comment ? code_line.section('#', 0, 0) : code_line) {
    if (QStringView(u" .():,[]=+-<>!'\"\t\n*/%").contains(character)) {
      end_word();
      if (character == '\'' || character == '"') in_string = !in_string;
    } else if (!in_string) {
      word += character;
    }
  }
  // No separator follows the last word of the line, so it is ended here.
  end_word();
  return result;
}

QStringList global_statement_names(const QString& line) {
  // The pattern is anchored and the line is not stripped first, so an indented statement gives no
  // names.
  static const QRegularExpression statement("^global\\b\\s+(.+)",
                                            QRegularExpression::UseUnicodePropertiesOption);
  const QRegularExpressionMatch match = statement.match(line);
  if (!match.hasMatch()) return {};
  QStringList names = match.captured(1).split(',');
  for (QString& name : names) name = strip(name);
  return names;
}

Result<NumberedName> parse_name_with_number(const QString& parameter) {
  // Parentheses only separate here, so "width (12)" and "width 12" read the same.
  const QStringList words = split_words(QString(parameter).replace('(', ' ').remove(')'));
  if (words.size() != 2) return NumberedName();
  const std::optional<qint64> number = read_integer(words[1]);
  if (!number) return not_a_number(words[1]);
  // The last dot divides: "a.b.c (3)" gives the name "c" and the owner "a.b".
  const qsizetype dot = words[0].lastIndexOf('.');
  if (dot < 0) return NumberedName{words[0], *number, false, {}};
  return NumberedName{words[0].mid(dot + 1), *number, true, words[0].first(dot)};
}

Result<LabelledNumbers> parse_labelled_numbers(const QString& full_text, const QString& label,
                                               const QStringList& lines) {
  // Greedy, so it reaches the last closing bracket of the line. Inner brackets then turn into
  // blanks with the quotes and commas, and "[1, [2, 3]]" gives 1, 2 and 3.
  static const QRegularExpression brackets("\\[(.*)\\]");
  static const QRegularExpression separators("[][\"',，]");
  const QStringList searched = lines.isEmpty() ? split_lines(full_text) : lines;
  const auto line = std::find_if(searched.begin(), searched.end(), [&](const QString& candidate) {
    return candidate.contains(label + ':');
  });
  // A missing label is no error: numbers and line are both empty. A labelled line without brackets
  // also gives no numbers, but the line comes back.
  if (line == searched.end()) return LabelledNumbers();

  QList<qint64> numbers;
  const QString content = brackets.match(*line).captured(1).replace(separators, " ");
  for (const QString& part : content.split(' ', Qt::SkipEmptyParts)) {
    const std::optional<qint64> number = read_integer(part);
    if (!number) return not_a_number(part);
    numbers += *number;
  }
  return LabelledNumbers(numbers, *line);
}

QStringList parse_labelled_names(const QString& full_text, const QString& label) {
  // Stops at the first closing bracket, unlike the pattern in parse_labelled_numbers.
  static const QRegularExpression brackets("\\[(.*?)\\]");
  static const QRegularExpression quotes("^[`'\"]+|[`'\"]+$");
  for (const QString& line : split_lines(full_text)) {
    if (!line.startsWith(label + ':')) continue;
    const QRegularExpressionMatch match = brackets.match(line);
    if (!match.hasMatch()) continue;
    QStringList names = match.captured(1).split(',');
    // The quotes pattern matches only at the ends of a name, so the blank after a comma has to go
    // first or it would shield the opening quote.
    for (qsizetype i = 0; i < names.size(); ++i)
      names[i] = (i == 0 ? names[i] : strip_left(names[i])).remove(quotes);
    return names;
  }
  return {};
}

QList<qint64> numbers_in_parentheses(const QStringList& functions) {
  static const QRegularExpression parentheses("\\((\\d+)\\)",
                                              QRegularExpression::UseUnicodePropertiesOption);
  QList<qint64> numbers;
  // A number that cannot be read is skipped, so the result can be shorter than the list and
  // positions need not correspond.
  for (const QString& text : functions)
    if (const auto number = read_integer(parentheses.match(text).captured(1))) numbers += *number;
  return numbers;
}

QString number_source_lines(const QString& source_code) {
  QStringList lines = split_lines(source_code);
  for (qsizetype i = 0; i < lines.size(); ++i)
    lines[i].prepend(QString("%1: ").arg(i + 1, 3, 10, QChar('0')));
  return lines.join('\n');
}

QString get_first_valid_line(const QString& text) {
  const QStringList lines = text.split('\n');
  const auto line = std::ranges::find_if_not(lines, is_blank);
  return line == lines.end() ? QString() : *line;
}

// The order of the list decides, not the length: for "abc", the list "a", "ab" gives "a".
QString first_matching_prefix(const QString& text, const QStringList& starts_list) {
  const auto start = std::find_if(starts_list.begin(), starts_list.end(),
                                  [&](const QString& prefix) { return text.startsWith(prefix); });
  return start == starts_list.end() ? QString() : *start;
}

QString remove_spaced_word(const QString& text, const QString& word) {
  if (text == word) return {};
  QString result = text;
  // One blank stays to keep the neighbours apart. A match uses up both its blanks, so in "a uh uh
  // b" the second "uh" no longer has one before it and remains.
  result.replace(' ' + word + ' ', " ");
  if (result.endsWith(' ' + word)) result.chop(word.size() + 1);
  if (result.startsWith(word + ' ')) result.remove(0, word.size() + 1);
  return result;
}

QString remove_noise_words(QString text, const QStringList& zayin_list) {
  // Each word is removed from what the words before it left, so the order of the list can matter.
  for (const QString& word : zayin_list) text = remove_spaced_word(text, word);
  return text;
}

int comment_start_index(const QString& code_line) {
  // Null outside a string, otherwise the quote that opened it. The other kind of quote inside is
  // plain text, and so are "#" and ":".
  QChar quote;
  for (int i = 0; i < code_line.size(); ++i) {
    const QChar character = code_line[i];
    if (character == '\'' || character == '"') {
      if (quote.isNull())
        quote = character;
      else if (quote == character)
        quote = {};
    } else if (quote.isNull() && (character == ':' || character == '#')) {
      return character == '#' ? i : -1;
    }
  }
  return -1;
}

Result<QString> number_to_chars(int number) {
  if (number < 0 || number >= 128 * 128)
    return Error{ui_text("Number out of range", "数字超出范围")};
  // Larger numbers are written in base 128, high digit first: 300 becomes the codes 2 and 44, and
  // 16383, the largest, becomes 127 and 127.
  if (number < 128) return QString(QChar(number));
  return QString(QChar(number / 128)) + QChar(number % 128);
}

Result<QString> read_python_path_file(const QString& python_path_file) {
  // A new file counts as success with an empty path. If it is still empty at the next call, that
  // call gives an error.
  if (!QFileInfo::exists(python_path_file)) {
    const Result<> created = write_file(python_path_file, {});
    return created ? Result<QString>(QString()) : Error{created.error()};
  }
  const Result<QString> path = read_first_line(python_path_file);
  // Passes on a read error as well as a path that contains "python" in small letters.
  if (!path || path->contains("python")) return path;
  const QString request = "Please write python-path in: " + python_path_file;
  return Error{{request, request}};
}
