#pragma once

#include <QSet>
#include <QStringList>
#include <utility>

#include "base/result.h"

// Small readers and checks for lines of Python code and for texts about it. They know no syntax:
// a bracket or a word in a string or comment counts like any other, unless said otherwise.

// The reserved words only; "match", "case" and "type" are names as well.
bool is_python_keyword(QStringView word);
// A name of ASCII characters that is no keyword. One line feed may follow it.
bool is_python_identifier(const QString& text);
// "if", "elif", "else", "while" or "for", each with its blank or colon.
bool has_block_keyword(const QString& line);

// Refuses what looks dangerous to evaluate. A first filter by words, not enough by itself.
bool is_safe_expression(const QString& expression);
QStringList filter_safe_expressions(const QStringList& expressions);

// More brackets opened than closed, whatever their kinds.
bool has_unclosed_bracket(const QString& line);
// A closing bracket that does not belong to the last open one.
bool has_mismatched_closing_bracket(const QString& pyline);

// Lines that continue one another, by an open bracket or a backslash at the end, as one.
QStringList merge_multi_pythonline(const QStringList& lines);

// The words of a line of code outside its strings, without keywords and numbers, added to `result`.
QSet<QString> extract_expression_names(const QString& code_line, QSet<QString> result = {},
                                       bool del_comment = false);
// The names that a line beginning with "global" declares.
QStringList global_statement_names(const QString& line);

struct NumberedName {
  QString name;
  qint64 number = 0;
  bool is_attribute = false;
  QString owner;  // of an attribute

  bool operator==(const NumberedName&) const = default;
};
// Reads "name (12)" or "owner.name (12)". Any other count of words gives an empty name; a second
// word that is no number is an error.
Result<NumberedName> parse_name_with_number(const QString& parameter);

using LabelledNumbers = std::pair<QList<qint64>, QString>;
// The numbers in the brackets of the first line that has the label and a colon, and that line.
// Given lines are read instead of the text.
Result<LabelledNumbers> parse_labelled_numbers(const QString& full_text, const QString& label,
                                               const QStringList& lines = {});
// The names, without their quotes, in the brackets of the first line that begins with the label and
// a colon and has brackets.
QStringList parse_labelled_names(const QString& full_text, const QString& label);
// From each text the first number that stands alone in parentheses.
QList<qint64> numbers_in_parentheses(const QStringList& functions);

// Each line behind its number: "001: import os"
QString number_source_lines(const QString& source_code);
// The first line that is not blank, with its indentation; otherwise an empty text.
QString get_first_valid_line(const QString& text);
// The first element that the text starts with, otherwise an empty text.
QString first_matching_prefix(const QString& text, const QStringList& starts_list);
// Of two neighbours that both are the word, one stays.
QString remove_spaced_word(const QString& text, const QString& word);
// The same for each word that recognisers hear in noise.
QString remove_noise_words(QString text, const QStringList& zayin_list);
// Where the comment of a simple statement begins; -1 without one, and in lines with a colon before.
int comment_start_index(const QString& code_line);
// A number below 128 * 128 as one or two characters with codes below 128.
Result<QString> number_to_chars(int number);

// The interpreter that the first line of a file names. A missing file is created and names none.
Result<QString> read_python_path_file(const QString& python_path_file);

// Take a word that nobody needs at present.
inline void ignore_word_a(const QString&) {}
inline void ignore_word_b(const QString&) {}
