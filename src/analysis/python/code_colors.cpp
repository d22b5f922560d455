#include "analysis/python/code_colors.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "base/source_text.h"

namespace {

using Word = std::u16string_view;

// Sorted, so that a search needs no hashing and no copies.
template <size_t count>
constexpr std::array<Word, count> sorted_words(Word text) {
  std::array<Word, count> words;
  for (Word& word : words) {
    word = text.substr(0, text.find(u' '));
    text.remove_prefix(std::min(word.size() + 1, text.size()));
  }
  std::ranges::sort(words);
  return words;
}
constexpr size_t count_words(Word text) { return std::ranges::count(text, u' ') + 1; }

// Functions, names that Python itself sets, and exceptions. Not "license" and the like, which are
// there for the interactive mode only.
constexpr Word builtin_text =
    u"abs aiter all anext any ascii bin bool breakpoint bytearray bytes callable chr "
    u"classmethod compile complex delattr dict dir divmod enumerate eval exec exit filter "
    u"float format frozenset getattr globals hasattr hash help hex id input int isinstance "
    u"issubclass iter len list locals map max memoryview min next object oct open ord pow "
    u"print property quit range repr reversed round set setattr slice sorted staticmethod str "
    u"sum super tuple type vars zip Ellipsis NotImplemented "
    u"__annotations__ __build_class__ __builtins__ __cached__ __class__ __debug__ __doc__ "
    u"__file__ __import__ __loader__ __module__ __name__ __package__ __path__ __qualname__ "
    u"__spec__ "
    u"ArithmeticError AssertionError AttributeError BaseException BaseExceptionGroup "
    u"BlockingIOError BrokenPipeError BufferError BytesWarning ChildProcessError "
    u"ConnectionAbortedError ConnectionError ConnectionRefusedError ConnectionResetError "
    u"DeprecationWarning EOFError EncodingWarning EnvironmentError Exception ExceptionGroup "
    u"FileExistsError FileNotFoundError FloatingPointError FutureWarning GeneratorExit IOError "
    u"ImportError ImportWarning IndentationError IndexError InterruptedError IsADirectoryError "
    u"KeyError KeyboardInterrupt LookupError MemoryError ModuleNotFoundError NameError "
    u"NotADirectoryError NotImplementedError OSError OverflowError PendingDeprecationWarning "
    u"PermissionError ProcessLookupError PythonFinalizationError RecursionError ReferenceError "
    u"ResourceWarning RuntimeError RuntimeWarning StopAsyncIteration StopIteration SyntaxError "
    u"SyntaxWarning SystemError SystemExit TabError TimeoutError TypeError UnboundLocalError "
    u"UnicodeDecodeError UnicodeEncodeError UnicodeError UnicodeTranslateError UnicodeWarning "
    u"UserWarning ValueError Warning WindowsError ZeroDivisionError";
constexpr auto builtins = sorted_words<count_words(builtin_text)>(builtin_text);

CodeKind kind_of_word(Word word) {
  if (word == u"None" || word == u"True" || word == u"False") return CodeKind::Number;
  if (is_python_keyword(word)) return CodeKind::Keyword;
  return std::ranges::binary_search(builtins, word) ? CodeKind::Builtin : CodeKind::Plain;
}

class SpanFinder {
 public:
  SpanFinder(QStringView line, const QList<PythonToken>& tokens, bool begins_statement)
      : line_(line), tokens_(tokens), begins_statement_(begins_statement) {}

  QList<CodeSpan> spans() const {
    QList<CodeSpan> found;
    found.reserve(tokens_.size());
    qsizetype next = begins_statement_ && text(0) == u"@" ? end_of_decorator() : 0;
    if (next > 0) found += {CodeKind::Builtin, tokens_[0].start, tokens_[next - 1].end};
    for (; next < tokens_.size(); ++next) {
      const CodeKind kind = kind_of(next);
      if (kind != CodeKind::Plain) found += {kind, tokens_[next].start, tokens_[next].end};
    }
    return found;
  }

 private:
  // Empty behind the last token.
  Word text(qsizetype index) const {
    if (index >= tokens_.size()) return {};
    const PythonToken& token = tokens_[index];
    return {line_.utf16() + token.start, size_t(token.end - token.start)};
  }
  bool is_name(qsizetype index) const {
    return index < tokens_.size() && tokens_[index].kind == TokenKind::Name;
  }

  qsizetype end_of_decorator() const {
    qsizetype end = 1;
    while (is_name(end) || text(end) == u".") ++end;
    return end;
  }

  CodeKind kind_of(qsizetype index) const {
    switch (tokens_[index].kind) {
      case TokenKind::Name:
        return kind_of_name(index);
      case TokenKind::Number:
        return CodeKind::Number;
      case TokenKind::String:
        return CodeKind::String;
      case TokenKind::Comment:
        return CodeKind::Comment;
      default:
        return CodeKind::Plain;
    }
  }

  CodeKind kind_of_name(qsizetype index) const {
    const Word before = index > 0 ? text(index - 1) : Word();
    if (before == u"def" || before == u"class") return CodeKind::DefinedName;
    const Word name = text(index);
    if (is_soft_keyword(index, name)) return CodeKind::Keyword;
    const CodeKind kind = kind_of_word(name);
    return kind == CodeKind::Builtin && is_own_name(index) ? CodeKind::Plain : kind;
  }

  // Whether it is an attribute, a variable or an argument that only has the name of a built-in.
  bool is_own_name(qsizetype index) const {
    const Word next = text(index + 1);
    if (index == 0) return next == u"=" || (begins_statement_ && next == u":");
    const Word before = text(index - 1);  // not a colon, as in "x: int = 1"
    return before == u"." || (next == u"=" && (before == u"(" || before == u","));
  }

  // "match", "case" and "type" are names wherever a statement with them could not stand.
  bool is_soft_keyword(qsizetype index, Word name) const {
    if (index > 0 || !begins_statement_) return false;
    if (name != u"match" && name != u"case" && name != u"type") return false;
    const bool word_follows = is_name(1) && kind_of_word(text(1)) != CodeKind::Keyword;
    return word_follows || (name != u"type" && has_subject());
  }

  // Whether something that can begin an expression follows, and then the colon of the statement.
  bool has_subject() const {
    static constexpr std::array<Word, 4> not_first = {u":", u".", u",", u"="};
    if (std::ranges::find(not_first, text(1)) != not_first.end()) return false;
    int depth = 0;
    for (qsizetype index = 1; index < tokens_.size(); ++index) {
      const Word token = text(index);
      if (token == u"(" || token == u"[" || token == u"{") ++depth;
      if (token == u")" || token == u"]" || token == u"}") --depth;
      if (depth == 0 && token == u":") return true;
    }
    return false;
  }

  QStringView line_;
  const QList<PythonToken>& tokens_;
  bool begins_statement_;
};

}  // namespace

QList<CodeSpan> code_spans(QStringView line, LexerState start) {
  return SpanFinder(line, tokenize_line(line, start).tokens, !start.is_open()).spans();
}
