#include "analysis/python/code_colors.h"

#include "python.h"
#include "test_registry.h"

namespace {

// The kind of each character as a letter below it.
QString kinds(const QString& line, LexerState start = {}) {
  QString letters(line.size(), ' ');
  for (const CodeSpan& span : code_spans(line, start))
    for (int i = span.start; i < span.end; ++i) letters[i] = " kdsnbc"[int(span.kind)];
  return letters;
}

}  // namespace

class CodeColorsTest : public QObject {
  Q_OBJECT
 private slots:
  void knows_the_words_of_python() {
    const QByteArray words = run_python(
        "known = dir()\n"
        "import builtins, keyword\n"
        "print(*keyword.kwlist)\n"
        "print(*known, *(set(dir(builtins)) - {*keyword.kwlist, 'copyright', 'credits', "
        "'license', '_IncompleteInputError'}))");
    const QStringList lists = QString(words).split('\n');
    const QStringList keywords = lists[0].split(' ');
    const QStringList builtins = lists[1].split(' ');
    QVERIFY(keywords.size() >= 35 && builtins.size() > 140);
    for (const QString& word : keywords)
      QCOMPARE(word + kinds(word), word + QString(word.size(), word[0].isUpper() ? 'n' : 'k'));
    for (const QString& word : builtins)
      QCOMPARE(word + kinds(word), word + QString(word.size(), 'b'));
  }

  void tells_names_by_their_place() {
    const LexerState in_brackets{1};
    const LexerState in_text{0, '"', true};
    struct {
      QString line, letters;
      LexerState start = {};
    } const cases[] = {
        {"async def open(self, n=0x1f):  # 变", "kkkkk kkk dddd         nnnn    ccc"},
        {"class type(Exception): pass", "kkkkk dddd bbbbbbbbb   kkkk"},
        {"print(x.id, end=f'{id}', file=None)", "bbbbb           sssssss       nnnn"},
        {"id = len(id) == id", "     bbb bb     bb"},
        {"id: int = dir", "    bbb   bbb"},
        {"id: int,", "bb  bbb", in_brackets},
        {"from . import id", "kkkk   kkkkkk bb"},
        {"if __name__ == __version__:", "kk bbbbbbbb"},
        {"if\"\"\" in", "sssss kk", in_text},
        {"", ""},

        {"@functools.wraps(id)", "bbbbbbbbbbbbbbbb bb"},
        {"  @ property # x", "  bbbbbbbbbb ccc"},
        {"@ id", "  bb", in_brackets},
        {"x @ id", "    bb"},

        {"match x:", "kkkkk"},
        {"match (x, y):", "kkkkk"},
        {"match not x:", "kkkkk kkk"},
        {"case Point(", "kkkk"},
        {"case None: pass", "kkkk nnnn  kkkk"},
        {"case [x, *_] if _: y", "kkkk         kk"},
        {"case {'x': -1}:", "kkkk  sss   n"},
        {"case _:", "kkkk"},
        {"match = case", ""},
        {"match: int", "       bbb"},
        {"match.x: int", "         bbb"},
        {"match(x, lambda: y)", "         kkkkkk"},
        {"match in x", "      kk"},
        {"match x", "", in_brackets},
        {"x = match", ""},
        {"case", ""},
        {"type X[T] = int", "kkkk        bbb"},
        {"type(x)", "bbbb"},
        {"type is int", "bbbb kk bbb"},
    };
    for (const auto& [line, letters, start] : cases)
      QCOMPARE(line + '\n' + kinds(line, start), line + '\n' + letters.leftJustified(line.size()));
  }
};

const AddTest<CodeColorsTest> add("code_colors_test");
#include "code_colors_test.moc"
