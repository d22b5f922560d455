#pragma once

#include <QList>
#include <QString>
#include <optional>

// Python's rules for white space, lines, numbers and lengths. Qt's own differ: QChar::isSpace()
// leaves out some separators, toInt() refuses full-width digits, isUpper("1") is true, and lengths
// count UTF-16 units instead of characters.

bool is_python_space(QChar character);
bool is_blank(QStringView text);
QString strip(QStringView text);
QString strip_left(QStringView text);
QString strip_right(QStringView text);
// How much white space the line begins with.
qsizetype indentation_size(QStringView line);

enum class LineEnds { Drop, Keep };

// Splits at every line boundary, which are more than the line feed. A boundary at the very end
// starts no further line.
QStringList split_lines(QStringView text, LineEnds ends = LineEnds::Drop);
// As a file in text mode gives its lines: only line feeds end them.
QStringList file_lines(const QString& text, LineEnds ends = LineEnds::Keep);
// As reading a file in text mode does: CR LF and a lone CR become LF.
QString with_line_feeds(QString text);
// The same without a byte-order mark, which is no part of a program.
QString python_source(QString text);
// The pieces between runs of white space; none of them is empty.
QStringList split_words(QStringView text);

// True when there is at least one character and every one is a digit, superscripts included.
bool is_digits(QStringView text);
// A letter, or any character with a numeric value.
bool is_letter_or_number(char32_t character);
// All but control characters and the like, and of white space only the ordinary blank.
bool is_printable(char32_t character);
// Decimal digits of any script with an optional sign; white space around them is ignored.
std::optional<qint64> read_integer(QStringView text);

// The shortest digits that read back as the same number: 0.1, 2.0, 1e+16.
QString float_text(double number);

// At least one cased character, and all of them lower case (upper case).
bool is_lower(QStringView text);
bool is_upper(QStringView text);

// Lengths and cuts in characters, where an emoji is one.
qsizetype character_count(QStringView text);
QString first_characters(QStringView text, qsizetype count);
QStringList characters(QStringView text);
