#include "voice/words/python_spacing.h"

#include "test_registry.h"

class PythonSpacingTest : public QObject {
  Q_OBJECT
 private slots:
  void blanks_are_where_people_write_them() {
    const char* const lines[] = {"title = self.name",
                                 "f(a, key=value, *rest)",
                                 "def plan(boat, port=None):",
                                 "return -x + y ** 2",
                                 "x = [a, -1, b[i:j]]",
                                 "if not (a == b):",
                                 "print('a', \"b\" % c)",
                                 "for _ in names:",
                                 "for name_of in rows():",
                                 "x: int = 'a'.join(b)",
                                 "n += 1  # a note",
                                 "from . import sea",
                                 "@property",
                                 "a = b @ c",
                                 "def f() -> str: return a != b",
                                 "print(\"don't\", 'a', f\"now {self}\")",
                                 "# 潮汐的时间 now",
                                 "# 🚢 + 船"};
    static const QRegularExpression piece("don't|\\w+|==|\\S");
    for (const QString line : lines) {
      QString written;
      for (const QRegularExpressionMatch& match : piece.globalMatch(line))
        written += (needs_blank(written, match.captured()) ? " " : "") + match.captured();
      QCOMPARE(written, QString(line).replace("  ", " "));
    }
  }

  void words_behind_get_their_blank() {
    const std::tuple<const char*, const char*, const char*> rows[] = {
        {"if not", "name:", " name:"}, {"title =", "[1]", " [1]"}, {"self.", " name", "name"},
        {"", " title", "title"},       {"print", "(a)", "(a)"},    {"f(a", ", b)", ", b)"},
        {"a", "  # now", "  # now"},   {"x = \"a", "\"", "\""},    {"x = \"a", " \"", " \""}};
    for (const auto& [before, rest, fitted] : rows)
      QCOMPARE(fit_rest_of_line(QString(before), rest), fitted);
  }
};

const AddTest<PythonSpacingTest> add("python_spacing_test");
#include "python_spacing_test.moc"
