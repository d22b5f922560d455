/*
 * Holds the sizes and character positions from CodeMetrics against those of a CanvasCodeLineItem
 * with the same text. The item sets the standard, and both must agree exactly, from plain code to
 * tabs, emoji and joined scripts. One more test asks where a long text may be cut.
 */
#include "canvas/drawing/code_metrics.h"

#include <QRandomGenerator>

#include "canvas/items/code_line_item.h"
#include "test_registry.h"

namespace {

// Any mixture of the characters in `letters`.
QString mixture(const QString& letters, QRandomGenerator& random) {
  // Gives 0 to 39 characters. It picks single UTF-16 units, so letters must not hold an emoji,
  // which would be torn in half.
  QString text;
  for (int count = random.bounded(40); count > 0; --count)
    text += letters[random.bounded(int(letters.size()))];
  return text;
}

QSize size_of_item(const QString& text, CodeFont font) {
  CanvasCodeLineItem item(text);
  item.setFont(code_font(font));
  return {item.w(), item.h()};
}

}  // namespace

class CodeMetricsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_text_takes_the_room_of_its_item_data() {
    QTest::addColumn<QStringList>("texts");
    QTest::newRow("empty") << QStringList{""};
    QTest::newRow("code") << QStringList{"x", "def f(a, b):  ", "   ", "a -> b != c"};
    QTest::newRow("very long") << QStringList{QString("word ").repeated(50'000)};
    QTest::newRow("tabs") << QStringList{"\t", "a\tb", "x = 1\t\t# one", "名\t字"};
    QTest::newRow("emoji") << QStringList{"'😀'", "'👨‍👩‍👧' + '✅'", "❤️"};
    QTest::newRow("joined letters") << QStringList{"مرحبا", "x = 'مرحبا' # a", "नमस्ते", "e\u0301"};
    QTest::newRow("kana and hangul") << QStringList{"カタカナ→(ー)", "한국어 = 1"};
    QTest::newRow("unprintable") << QStringList{"a\fb", "a\u200b\u00a0b", "\x01", "\x7f"};
    // U+2028 and U+2029 separate lines and paragraphs, so a single code line can take the height
    // of several.
    QTest::newRow("lines in a line") << QStringList{"ab\u2028中",
                                                    "ab\u2029"
                                                    "cde\ufdd0"};

    // The fixed seed gives the same 300 mixtures in each run, so a failure can be repeated.
    QRandomGenerator random(1);
    QStringList mixtures;
    for (int count = 0; count < 300; ++count)
      mixtures += mixture(
          "ab x_0(),:='\"，。：（）“”、！？《》【】中文注释数据函数ЖделоéüñßçœαβγÅ…—×→≤±°½€",
          random);
    QTest::newRow("Chinese, Cyrillic and the like") << mixtures;
  }

  void a_text_takes_the_room_of_its_item() {
    QFETCH(QStringList, texts);
    for (const CodeFont font : {CodeFont::Code, CodeFont::Small})
      for (const QString& text : texts)
        QVERIFY2(CodeMetrics::of(font).size(text) == size_of_item(text, font), qPrintable(text));
  }

  void characters_stand_where_their_item_has_them() {
    for (const QString text :
         {"x = 12", "x = 数据", "数据 = 12, '🙂'", "a\tb🙂\tc",
          "x = '👨‍👩‍👧' + e\u0301", "a = ['مرحبا', 'नमस्ते', 1, 2]"}) {
      const CanvasCodeLineItem item(text);
      // Goes through UTF-16 units, so it also asks for places inside an emoji or a joined group,
      // where no character begins.
      for (int index = 0; index < text.size(); ++index)
        QCOMPARE(CodeMetrics::of().x_of(text, index), item.get_character_pos_x_left(index));
      QCOMPARE(CodeMetrics::of().x_of(text, text.size()), CodeMetrics::of().width(text));
    }
  }

  void a_long_list_of_numbers_can_be_drawn_in_parts() {
    // Five characters and then eight per repeat put index 200 at the 2 of a "2.5", right after a
    // space. The cut must be allowed there although the text ends in Chinese.
    const QString text = "x = [" + QString("1, 2.5, ").repeated(1000) + "]  # 数据";
    QCOMPARE(CodeMetrics::next_cut(text, 200), 200);
  }
};

const AddTest<CodeMetricsTest> add("code_metrics_test");
#include "code_metrics_test.moc"
