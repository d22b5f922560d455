#pragma once

#include <QList>
#include <QStringView>

// The tokens of Python lines, one line at a time, so that an edit costs no more than the lines that
// it changes. Lines come without their line ends; positions are UTF-16 units.

// A field of an f-string, such as {a}, that goes on in the next line. With three quotes it is part
// of the string instead.
struct OpenField {
  char quote = 0;        // of the string, 0 when there is no such field
  quint16 brackets = 0;  // that are open around the string
  quint16 indent = 0;    // of the line in which the string begins

  bool operator==(const OpenField&) const = default;
};

// What a line hands to the next one.
struct LexerState {
  quint16 brackets = 0;     // how many are open, also in a field
  char quote = 0;           // ' or " while a string is open
  bool triple = false;      // it has three quotes
  bool backslash = false;   // the line ended in one outside strings
  bool has_fields = false;  // the open string is an f-string
  OpenField field = {};

  bool operator==(const LexerState&) const = default;
  // Whether the next line continues this one.
  bool is_open() const { return brackets > 0 || quote || backslash; }
};
size_t qHash(const LexerState& state, size_t seed = 0);

enum class TokenKind : quint8 { Name, Number, String, Operator, Comment, Unknown };

struct PythonToken {
  TokenKind kind;
  int start;
  int end;

  bool operator==(const PythonToken&) const = default;
};

struct LineTokens {
  QList<PythonToken> tokens;  // a string over several lines is one on each, also on an empty one
  LexerState end;
};
LineTokens tokenize_line(QStringView line, LexerState start);

// What the structure of a file depends on, found without making the tokens.
struct LineShape {
  LexerState end;
  bool has_code = false;         // more than blanks and a comment
  bool only_string = false;      // its code is nothing but strings
  bool ends_with_colon = false;  // as its last code, outside all brackets
  bool operator==(const LineShape&) const = default;
};
LineShape line_shape(QStringView line, LexerState start);

// Begins with "def", "async def" or "class" and a name, as no line inside brackets can.
bool begins_like_header(QStringView line);

enum class HeaderLines { EndBrackets, EndBracketsAndStrings };
// The state in which a line really begins: unfinished code above ends before a line that begins
// like a header, or it would swallow the blocks below. An unfinished field ends before any line
// that is not indented more.
LexerState state_before(QStringView line, LexerState end_of_previous,
                        HeaderLines header_lines = HeaderLines::EndBrackets);
