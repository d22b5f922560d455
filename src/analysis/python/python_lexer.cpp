#include "analysis/python/python_lexer.h"

#include <QRegularExpression>
#include <QVarLengthArray>
#include <algorithm>
#include <array>
#include <string_view>

#include "base/python_text.h"

namespace {

enum class Group : quint8 { Other, Space, Letter, Digit, Operator };

constexpr std::array<Group, 128> ascii_groups = [] {
  std::array<Group, 128> groups{};
  const auto add = [&groups](std::string_view characters, Group group) {
    for (const char character : characters) groups[character] = group;
  };
  add(" \t\n\v\f\r\x1c\x1d\x1e\x1f", Group::Space);
  add("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ_", Group::Letter);
  add("0123456789", Group::Digit);
  add("!%&()*+,-./:;<=>@[]^{|}~", Group::Operator);
  return groups;
}();

bool is_space(char16_t character) {
  return character < ascii_groups.size() ? ascii_groups[character] == Group::Space
                                         : is_python_space(character);
}

bool continues_name(char32_t character) {
  if (character < ascii_groups.size())
    return ascii_groups[character] == Group::Letter || ascii_groups[character] == Group::Digit;
  const QChar::Category category = QChar::category(character);
  return is_letter_or_number(character) || category == QChar::Mark_NonSpacing ||
         category == QChar::Mark_SpacingCombining;
}

// Walks over code that holds no strings and no comment.
class CodeWalker {
 public:
  CodeWalker(QStringView code, qsizetype position) : code_(code), position_(position) {}

  std::optional<PythonToken> next() {
    while (position_ < code_.size() && is_space(code_.utf16()[position_])) ++position_;
    if (position_ == code_.size()) return std::nullopt;
    const qsizetype start = position_;
    const TokenKind kind = skip_token();
    return PythonToken{kind, int(start), int(position_)};
  }

  Group group() const {
    const char32_t character = current();
    if (character < ascii_groups.size()) return ascii_groups[character];
    return QChar::isLetter(character) || QChar::category(character) == QChar::Number_Letter
               ? Group::Letter
               : Group::Other;
  }

 private:
  // Behind the end stands a NUL, which continues no token.
  char16_t at(qsizetype place) const { return place < code_.size() ? code_.utf16()[place] : u'\0'; }
  char32_t current() const {
    const char16_t first = at(position_);
    const char16_t second = at(position_ + 1);
    return QChar::isHighSurrogate(first) && QChar::isLowSurrogate(second)
               ? QChar::surrogateToUcs4(first, second)
               : first;
  }

  TokenKind skip_token() {
    switch (group()) {
      case Group::Letter:
        while (continues_name(current())) skip_character();
        return TokenKind::Name;
      case Group::Digit:
        skip_number();
        return TokenKind::Number;
      case Group::Operator:
        return skip_operator();
      default:
        skip_character();
        return TokenKind::Unknown;
    }
  }

  void skip_character() { position_ += QChar::requiresSurrogates(current()) ? 2 : 1; }

  void skip_number() {
    // Nearly all are a few digits, for which an expression would take ten times as long.
    qsizetype end = position_;
    while (at(end) >= '0' && at(end) <= '9') ++end;
    if (end > position_ && at(end) != '.' && !continues_name(at(end))) {
      position_ = end;
      return;
    }
    static const QRegularExpression number = [] {
      // Possessive: the way back through a number of 100,000 digits would exhaust the matcher.
      const QString digits = "[0-9](?:_?[0-9])*+";
      return QRegularExpression(
          QString("0[xX](?:_?[0-9a-fA-F])++|0[oO](?:_?[0-7])++|0[bB](?:_?[01])++|"
                  "(?:%1\\.?(?:%1)?|\\.%1)(?:[eE][-+]?%1)?[jJ]?")
              .arg(digits));
    }();
    position_ += number
                     .match(possible_number(), 0, QRegularExpression::NormalMatch,
                            QRegularExpression::AnchorAtOffsetMatchOption)
                     .capturedLength();
  }

  // A match first looks through its whole text for half characters, and fails when there are any.
  QStringView possible_number() const {
    qsizetype end = position_;
    while (continues_name(at(end)) || at(end) == '.' ||
           ((at(end) == '+' || at(end) == '-') && (at(end - 1) | 0x20) == 'e'))
      ++end;
    return code_.sliced(position_, end - position_);
  }

  TokenKind skip_operator() {
    static constexpr std::array<std::u16string_view, 24> long_operators = {
        u"**=", u"//=", u"<<=", u">>=", u"...", u"**", u"//", u"<<", u">>", u"->", u"!=", u"%=",
        u"&=",  u"*=",  u"+=",  u"-=",  u"/=",  u":=", u"<=", u"==", u">=", u"@=", u"^=", u"|="};
    const char16_t first = at(position_);
    const char16_t second = at(position_ + 1);
    if (first == '.' && second >= '0' && second <= '9') {
      skip_number();
      return TokenKind::Number;
    }
    const std::u16string_view rest(code_.utf16() + position_, code_.size() - position_);
    if (second < ascii_groups.size() && ascii_groups[second] == Group::Operator) {
      for (const std::u16string_view text : long_operators) {
        if (!rest.starts_with(text)) continue;
        position_ += std::ssize(text);
        return TokenKind::Operator;
      }
    }
    ++position_;
    return first == '!' ? TokenKind::Unknown : TokenKind::Operator;
  }

  QStringView code_;
  qsizetype position_;
};

// Where the code before the next string or comment ends, or the field that it is in. Counts its
// brackets.
qsizetype skip_code(QStringView line, qsizetype position, LexerState& state) {
  enum Step : qint8 { Close = -1, None, Open, Stop };
  static constexpr std::array<qint8, 128> steps = [] {
    std::array<qint8, 128> all{};
    for (const char opening : {'(', '[', '{'}) all[opening] = Open;
    for (const char closing : {')', ']', '}'}) all[closing] = Close;
    for (const char other : {'"', '\'', '#'}) all[other] = Stop;
    return all;
  }();
  int brackets = state.brackets;
  const int least = state.field.quote ? state.field.brackets + 1 : -1;
  const char16_t* text = line.utf16();
  for (; position < line.size(); ++position) {
    if (text[position] >= steps.size()) continue;
    const int step = steps[text[position]];
    if (step == Stop || brackets + step < least) break;
    brackets = std::max(brackets + step, 0);  // without a jump, which would cost more
  }
  state.brackets = quint16(brackets);
  return position;
}

bool has_three(QStringView line, qsizetype quotes) {
  return quotes + 2 < line.size() && line[quotes + 1] == line[quotes] &&
         line[quotes + 2] == line[quotes];
}

// Where the string around `position` ends. It stays open in the state when the next line goes on.
qsizetype skip_string(QStringView line, qsizetype position, LexerState& state) {
  const char16_t quote = state.quote;
  const char16_t* text = line.utf16();
  const qsizetype size = line.size();
  for (; position < size; ++position) {
    if (text[position] == '\\') {
      if (++position == size) return size;
    } else if (text[position] == quote) {
      if (!state.triple) {
        state.quote = 0;
        return position + 1;
      }
      if (has_three(line, position)) {
        state.quote = 0;
        state.triple = false;
        return position + 3;
      }
    }
  }
  if (!state.triple) state.quote = 0;
  return size;
}

// How many letters at the end of the code belong to the string behind it, as in rb"".
qsizetype prefix_length(QStringView code) {
  static constexpr std::array prefixes = {"r", "b", "f", "u", "rb", "br", "rf", "fr"};
  const auto* start = code.end();
  while (start != code.begin() && continues_name(start[-1].unicode())) --start;
  const QStringView word(start, code.end());
  const bool is_prefix = !word.isEmpty() && word.size() <= 2 &&
                         std::any_of(prefixes.begin(), prefixes.end(), [&](auto prefix) {
                           return word.compare(QLatin1StringView(prefix), Qt::CaseInsensitive) == 0;
                         });
  return is_prefix ? word.size() : 0;
}

// Whether the code ends in a prefix that gives the string behind it fields, as in f"{a}".
bool begins_fields(QStringView code) {
  return code.last(prefix_length(code)).contains(u'f', Qt::CaseInsensitive);
}

// Where the f-string around `position` ends, 0 when it is unfinished. Since Python 3.12 its fields
// may hold strings in its own quotes and go on in the next line.
qsizetype end_of_fields(QStringView line, qsizetype position, char quote, LexerState& state) {
  constexpr qsizetype deepest = 150;  // as in Python
  // What is open: quotes of f-strings, { for a field, : for its format and ( for any bracket in it.
  QVarLengthArray<char16_t, deepest> open{char16_t(quote)};
  qsizetype field = position;
  const auto at = [&line](qsizetype place) {
    return place < line.size() ? line[place].unicode() : u'\0';
  };
  for (; position < line.size() && open.size() < deepest; ++position) {
    const char16_t letter = at(position);
    const char16_t next = at(position + 1);
    const char16_t around = open.back();
    const bool is_quote = letter == '"' || letter == '\'';
    if (around == '"' || around == '\'') {
      if (letter == around) {
        open.pop_back();
        if (open.isEmpty()) return position + 1;
      } else if (letter == '\\' && next == 'N' && at(position + 2) == '{') {
        position += 2;  // the name of a character
      } else if (letter == '{' ? next == '{' : letter == '\\' && next != '{') {
        ++position;
      } else if (letter == '{') {
        if (open.size() == 1) field = position;
        open += letter;
      }
    } else if (letter == '}' || (around == '(' && (letter == ')' || letter == ']'))) {
      open.pop_back();
    } else if (around == ':') {
      if (is_quote && open.contains(letter)) return 0;
      if (letter == '{') open += letter;
    } else if (is_quote && begins_fields(line.first(position))) {
      open += letter;
    } else if (is_quote) {
      LexerState string{.quote = char(letter)};
      position = skip_string(line, position + 1, string) - 1;
    } else if (letter == '{' || letter == '(' || letter == '[') {
      open += u'(';
    } else if (letter == ':' && around == '{') {
      open.back() = letter;
    } else if (letter == '#') {
      break;
    }
  }
  // A quote behind the field would rather end the string, whose field is unfinished.
  const auto is_bracket = [](char16_t letter) { return letter == '{' || letter == '('; };
  if (state.field.quote || open.size() == 1 ||
      !std::all_of(open.begin() + 1, open.end(), is_bracket) ||
      line.sliced(field).contains(QLatin1Char(quote)))
    return 0;
  state.field = {quote, state.brackets, quint16(indentation_size(line))};
  state.brackets += quint16(open.size() - 1);
  return line.size();
}

// Where the f-string ends whose field is closed at `position`; 0 when that was left unfinished, and
// the bracket closes one around the string.
qsizetype end_behind_field(QStringView line, qsizetype position, LexerState& state) {
  const OpenField field = std::exchange(state.field, {});
  state.brackets = field.brackets;
  const qsizetype end =
      line[position] == u'}' ? end_of_fields(line, position + 1, field.quote, state) : 0;
  if (state.field.quote) state.field.indent = field.indent;
  return end;
}

// A field that somebody is typing has no end yet, and the lines below are others.
bool may_stand_in(const OpenField& field, QStringView line) {
  const qsizetype indent = indentation_size(line);
  return indent > field.indent || indent == line.size() ||
         QStringView(u")]}").contains(line[indent]);
}

// Divides the line into strings, a comment and the code between them, which is handed on whole:
// the shape of a line needs no more.
template <typename Parts>
LexerState scan_line(QStringView line, LexerState state, Parts& parts) {
  qsizetype position = 0;
  state.backslash = false;
  if (state.quote) {
    position = skip_string(line, 0, state);
    parts.add_string(0, position);
  }
  while (position < line.size()) {
    const qsizetype start = position;
    position = skip_code(line, start, state);
    if (position == line.size()) {
      state.backslash = line.back() == u'\\';
      parts.add_code(start, position - (state.backslash ? 1 : 0));
    } else if (line[position] == u'#') {
      parts.add_code(start, position);
      parts.add_comment(position, line.size());
      break;
    } else if (line[position] != u'"' && line[position] != u'\'') {
      parts.add_code(start, position);
      if (const qsizetype end = end_behind_field(line, position, state)) {
        parts.add_string(position, end);
        position = end;
      }
    } else {
      const qsizetype quotes = position;
      const qsizetype prefix = prefix_length(line.sliced(start, quotes - start));
      parts.add_code(start, quotes - prefix);
      state.quote = char(line[quotes].unicode());
      state.triple = has_three(line, quotes);
      state.has_fields = begins_fields(line.sliced(start, quotes - start));
      position = state.has_fields && !state.triple
                     ? end_of_fields(line, quotes + 1, state.quote, state)
                     : 0;
      if (position > 0)
        state.quote = 0;
      else
        position = skip_string(line, quotes + (state.triple ? 3 : 1), state);
      parts.add_string(quotes - prefix, position);
    }
  }
  state.has_fields &= state.quote != 0;
  return state;
}

struct TokenParts {
  QStringView line;
  QList<PythonToken> tokens;

  void add_string(qsizetype start, qsizetype end) { add(TokenKind::String, start, end); }
  void add_comment(qsizetype start, qsizetype end) { add(TokenKind::Comment, start, end); }
  void add_code(qsizetype start, qsizetype end) {
    CodeWalker walker(line.first(end), start);
    while (const std::optional<PythonToken> token = walker.next()) tokens += *token;
  }

 private:
  void add(TokenKind kind, qsizetype start, qsizetype end) {
    tokens += {kind, int(start), int(end)};
  }
};

struct ShapeParts {
  QStringView line;
  bool has_string = false;
  bool has_other_code = false;
  bool colon_is_last = false;

  void add_string(qsizetype, qsizetype) {
    has_string = true;
    colon_is_last = false;
  }
  void add_comment(qsizetype, qsizetype) {}
  void add_code(qsizetype start, qsizetype end) {
    while (end > start && is_space(line.utf16()[end - 1])) --end;
    if (end == start) return;
    has_other_code = true;
    colon_is_last = line[end - 1] == u':';
  }
};

}  // namespace

size_t qHash(const LexerState& state, size_t seed) {
  return qHashMulti(seed, state.brackets, state.quote, state.triple, state.has_fields,
                    state.backslash, state.field.quote, state.field.brackets);
}

LineTokens tokenize_line(QStringView line, LexerState start) {
  TokenParts parts{line, {}};
  parts.tokens.reserve(line.size() / 3);
  const LexerState end = scan_line(line, start, parts);
  return {parts.tokens, end};
}

LineShape line_shape(QStringView line, LexerState start) {
  ShapeParts parts{line};
  const LexerState end = scan_line(line, start, parts);
  return {.end = end,
          .has_code = parts.has_string || parts.has_other_code || end.backslash,
          .only_string = parts.has_string && !parts.has_other_code,
          .ends_with_colon = parts.colon_is_last && !end.is_open()};
}

bool begins_like_header(QStringView line) {
  const auto skip_spaces = [&line] {
    while (!line.isEmpty() && is_space(line.front().unicode())) line = line.sliced(1);
  };
  const auto skip_word = [&](QStringView word) {
    const bool found =
        line.size() > word.size() && line.startsWith(word) && is_space(line[word.size()].unicode());
    if (found) line = line.sliced(word.size());
    skip_spaces();
    return found;
  };
  skip_spaces();
  const bool is_async = skip_word(u"async");
  return (skip_word(u"def") || (!is_async && skip_word(u"class"))) &&
         CodeWalker(line, 0).group() == Group::Letter;
}

LexerState state_before(QStringView line, LexerState end_of_previous, HeaderLines header_lines) {
  const bool can_end =
      !end_of_previous.quote ||
      (end_of_previous.triple && header_lines == HeaderLines::EndBracketsAndStrings);
  const bool ends = end_of_previous.is_open() && can_end && begins_like_header(line);
  if (ends) return {};
  const OpenField& field = end_of_previous.field;
  return field.quote && !end_of_previous.quote && !may_stand_in(field, line)
             ? LexerState{.brackets = field.brackets}
             : end_of_previous;
}
