#include "analysis/python/code_line_words.h"

#include "test_registry.h"

namespace {

QString written(const QList<LinePiece>& pieces) {
  QStringList texts;
  for (const LinePiece& piece : pieces)
    texts += QString("%1-%2:%3").arg(piece.start).arg(piece.end).arg(piece.text);
  return texts.join('|');
}

QString written(const QList<CodeWord>& words) {
  QStringList texts;
  for (const CodeWord& entry : words) texts += (entry.owners + QStringList{entry.word}).join('.');
  return texts.join(' ');
}

}  // namespace

class CodeLineWordsTest : public QObject {
  Q_OBJECT

 private slots:
  void identifiers_and_gaps_cover_the_line() {
    QCOMPARE(written(identifier_spans("")), "");
    QCOMPARE(written(identifier_spans("12 ")), "0-3:12 ");
    QCOMPARE(written(identifier_spans("first_name = 1")), "0-10:first_name|10-14: = 1");
    QCOMPARE(written(identifier_spans("first_name", true)), "0-5:first|5-6:_|6-10:name");
    QCOMPARE(written(identifier_spans("\U0001F600变量_é")), "0-2:\U0001F600|2-5:变量_|5-6:é");
    QCOMPARE(written(identifier_matches("3abc, _d_1")), "1-4:abc|7-10:d_1");
    QCOMPARE(word_boundaries("3abc, d_e"), QList<qsizetype>({1, 4, 6, 7, 8, 9}));
  }

  void names_come_with_their_owners_data() {
    QTest::addColumn<QString>("all");    // split_code_line_words()
    QTest::addColumn<QString>("names");  // tokenize_code_line()
    QTest::newRow("") << ""
                      << "";
    QTest::newRow("os.path.join(a)") << "os(class) os.path(class) os.path.join(function) a"
                                     << "os(class) os.path(class) os.path.join(function) a";
    QTest::newRow("self.x = self.x + 1") << "self(class) self.x 1"
                                         << "self(class) self.x";
    QTest::newRow("print('hello world')") << "print(function)"
                                          << "";
    QTest::newRow("a(\"it's b\" + c)") << "a(function) s b"
                                       << "a(function) s b";
    QTest::newRow("return x") << "x"
                              << "x";
    QTest::newRow("x == y//z") << "x y z"
                               << "x y z";
    QTest::newRow("3.14") << "3.14"
                          << "";
    QTest::newRow("else") << "else"
                          << "else";
    QTest::newRow("else:") << ""
                           << "";
    QTest::newRow("isinstance(x, Foo)") << "isinstance(function) x Foo"
                                        << "x Foo(function)";
    QTest::newRow("f().g") << "f(function) .g"
                           << "f(function) .g";
    QTest::newRow("9lives #note _private 变量") << "9lives #note _private 变量"
                                                << "_private 变量";
  }

  void names_come_with_their_owners() {
    const QString line = QTest::currentDataTag();
    QTEST(written(split_code_line_words(line)), "all");
    QTEST(written(tokenize_code_line(line)), "names");
  }

  void a_column_selects_the_word_at_it() {
    QCOMPARE(written(tokenize_code_line("os.path.join(a)", 5)), "os.path");
    QCOMPARE(written(tokenize_code_line("os.path.join(a)", 7)), "os.path");
    QCOMPARE(written(tokenize_code_line("os.path.join", 12)), "os.path.join");
    QCOMPARE(written(tokenize_code_line("a==b", 2)), "a");
    QCOMPARE(written(tokenize_code_line("a==b", 0)), "a b");
  }
};

const AddTest<CodeLineWordsTest> add("code_line_words_test");
#include "code_line_words_test.moc"
