/*
 * Checks text helpers that follow Python's str methods and int. Two tests ask Python itself, one
 * about each code point and one about pairs of line ends and blanks; the others use fixed answers
 * for reading integers and for cutting text into whole characters.
 */
#include "base/python_text.h"

#include "python.h"
#include "test_registry.h"

class PythonTextTest : public QObject {
  Q_OBJECT
 private slots:
  void judges_every_character_as_python_does() {
    // Python answers with one ASCII character per code point, so the position is the code point.
    // Its value above 48 adds 1 for a blank, 2 for a digit, 4 for a letter or number and 8 for a
    // decimal: "7" gives 2 + 4 + 8 = 14, while "²" gives 6.
    const QByteArray expected = run_python(
        "import sys\n"
        "for n in range(0x110000):\n"
        "  c = chr(n)\n"
        "  sys.stdout.write(chr(48 + c.isspace() + 2 * c.isdigit() + 4 * (c.isalpha() or "
        "c.isnumeric()) + 8 * c.isdecimal()))");
    QCOMPARE(expected.size(), 0x110000);
    for (char32_t character = 0; character < 0x110000; ++character) {
      // Python has answered for these as well, so skipping them does not shift the index.
      if (QChar::isSurrogate(character)) continue;  // half of a character
      const QString text = QStringView(QChar::fromUcs4(character)).toString();
      // For a single character, read_integer must succeed exactly where isdecimal is true.
      const int found = is_blank(text) + 2 * is_digits(text) + 4 * is_letter_or_number(character) +
                        8 * read_integer(text).has_value();
      if (found != expected[character] - '0')
        QFAIL(qPrintable(QString("U+%1: %2").arg(QString::number(character, 16)).arg(found)));
    }
  }

  void splits_lines_as_python_does() {
    // Pairs matter because "\r" followed by "\n" is one line end, but "\n" followed by "\r" is
    // two.
    const QStringList pieces{"a",    "\n",     "\r",     "\r\n",   "\x0b",   "\x0c",
                             "\x1c", "\x1d",   "\x1e",   "\x1f",   "\u0085", "\u2028",
                             " ",    "\u2029", "\u00a0", "\u3000", "\u0001"};
    QByteArray texts;
    QByteArray found;
    for (const QString& first : pieces) {
      for (const QString& second : pieces) {
        const QString text = "x" + first + second;
        texts += text.toUtf8().toHex() + "\n";
        // Four lines per text, in the order of the script. The bar is in none of the pieces, so it
        // shows where parts meet. For strip_left the x moves to the end, as in front it would
        // shield the blanks.
        for (const QStringList& part :
             {split_lines(text), split_lines(text, LineEnds::Keep), split_words(text),
              QStringList{strip(text), strip_left(first + second + "x"), strip_right(text)}})
          found += part.join("|").toUtf8().toHex() + "\n";
      }
    }
    const QByteArray expected = run_python(
        "import sys\n"
        "for line in sys.stdin:\n"
        "  t = bytes.fromhex(line).decode()\n"
        "  for part in (t.splitlines(), t.splitlines(True), t.split(), "
        "[t.strip(), (t[1:] + 'x').lstrip(), t.rstrip()]):\n"
        "    print('|'.join(part).encode().hex())",
        texts);
    QCOMPARE(found, expected);
  }

  void reads_integers_as_python_does() {
    // Blanks around the number, a sign and single underscores between digits are accepted, and so
    // are full-width digits. "²" is a digit but not a decimal and gives no number.
    const struct {
      const char* text;
      std::optional<qint64> number;
    } cases[] = {
        {" 12\n", 12},   {"+7", 7},    {"-007", -7},
        {"1_000", 1000}, {"１２", 12}, {"9223372036854775807", 9223372036854775807},
        {"", {}},        {"-", {}},    {"--1", {}},
        {"1__0", {}},    {"_1", {}},   {"1_", {}},
        {"1 2", {}},     {"3a", {}},   {"1.0", {}},
        {"²", {}},       {"+ 1", {}},
    };
    for (const auto& [text, number] : cases) QVERIFY2(read_integer(QString(text)) == number, text);
  }

  void cuts_whole_characters() {
    // Five characters but six UTF-16 units, so a cut by units could halve the emoji. The byte
    // order mark at the end must survive.
    const QString text = "a😀b中" + QString(QChar::ByteOrderMark);
    QCOMPARE(character_count(text), 5);
    QCOMPARE(first_characters(text, 2), "a😀");
    QCOMPARE(first_characters(text, 9), text);
    QCOMPARE(first_characters(text, 0), "");
    QCOMPARE(characters(text), (QStringList{"a", "😀", "b", "中", QString(QChar::ByteOrderMark)}));
    // At least one letter with case is needed: "1" is not lower and "中" is not upper.
    QVERIFY(is_lower(u"a1中") && !is_lower(u"1") && !is_lower(u"aB"));
    QVERIFY(is_upper(u"A-B") && !is_upper(u"中"));
  }
};

const AddTest<PythonTextTest> add("python_text_test");
#include "python_text_test.moc"
