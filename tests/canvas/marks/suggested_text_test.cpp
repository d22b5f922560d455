#include "canvas/marks/suggested_text.h"

#include "canvas/items/line_places.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

// Around all letters in a part of the canvas. Grounds and edges are darker.
QRect letters_in(TestCanvas& canvas, const QRectF& part) {
  QImage image(part.size().toSize(), QImage::Format_RGB32);
  QPainter painter(&image);
  canvas.scene().render(&painter, image.rect(), part);
  QRect letters;
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x)
      if (qGray(image.pixel(x, y)) > 115) letters |= QRect(x, y, 1, 1);
  }
  return letters;
}

}  // namespace

class SuggestedTextTest : public QObject {
  Q_OBJECT
 private slots:
  void stands_where_its_lines_would_be_data() {
    QTest::addColumn<QString>("code");  // with "|" for the text cursor
    QTest::addColumn<QString>("suggestion");
    QTest::addColumn<QString>("code_with_it");
    QTest::newRow("rest of the line") << "a = |b"
                                      << "1 + "
                                      << "a = 1 + b";
    QTest::newRow("repeated bracket") << "a = f(|)"
                                      << "b, c)"
                                      << "a = f(b, c)";
    QTest::newRow("bracket of its own") << "a = f(|)"
                                        << "g(b)"
                                        << "a = f(g(b))";
    QTest::newRow("bracket within") << "a = f(|)"
                                    << "b) + 1"
                                    << "a = f(b) + 1";
    QTest::newRow("further lines") << "def f():\n    a = 1|\n    b = 2\n    c = 3\n"
                                   << " + 1\n    if a:\n\t\treturn 2"
                                   << "def f():\n    a = 1 + 1\n    if a:\n        return 2\n";
    QTest::newRow("Chinese and emoji") << "水 = '🌊'|"
                                       << " + '高'\n新 = '🌊🌊' + 水\nb = 1"
                                       << "水 = '🌊' + '高'\n新 = '🌊🌊' + 水\nb = 1";
    QTest::newRow("head of a function") << "def f(a|):\n    pass\n"
                                        << ", b):\n    return a"
                                        << "def f(a, b):\n    return a\n    pass\n";
  }

  void stands_where_its_lines_would_be() {
    QFETCH(QString, code);
    QFETCH(QString, suggestion);
    QFETCH(QString, code_with_it);
    const QString before = code.first(code.indexOf('|'));
    TestCanvas canvas(code.remove('|'));
    TestCanvas expected(code_with_it);
    const int number = int(before.count('\n')) + 1;
    LinePtr line = canvas.line(number);
    const int index =
        int(before.size() - before.lastIndexOf('\n') - 1 - line->white_space().size());
    if (line->house()) line = line->house()->name_line();
    canvas.scene().edit().enter({line, index});
    canvas.suggest(suggestion);
    for (int i = 0; i <= suggestion.count('\n'); ++i) {
      LinePtr there = expected.line(number + i);
      if (there->house()) there = there->house()->name_line();
      QRectF text = row_of(*there).adjusted(0, 0, 300, -1);
      text.setLeft(there->left() - 2);
      const QRect letters = letters_in(canvas, text);
      const QRect wanted = letters_in(expected, text);
      QVERIFY2(std::abs(letters.left() - wanted.left()) <= 1 &&
                   std::abs(letters.right() - wanted.right()) <= 1,
               qPrintable(there->source()));
    }
  }
};

const AddTest<SuggestedTextTest> add("suggested_text_test");
#include "suggested_text_test.moc"
