/*
 * Checks how the raw output of a program becomes the text a terminal would show. A decoder turns
 * bytes into text without escape sequences, and PrintedText joins the pieces, lets a carriage
 * return start the line anew and leaves out the middle of long text. Reads may split the output
 * anywhere, so both carry state from one piece to the next.
 */
#include "base/printed_text.h"

#include <QRandomGenerator>

#include "test_registry.h"

namespace {

// In reads of the given size, each handed on as it comes.
QString shown(const QByteArray& output, qsizetype read_size) {
  PrintedTextDecoder decoder;
  PrintedText text;
  for (qsizetype start = 0; start < output.size(); start += read_size)
    text.append(decoder.decode(output.mid(start, read_size)));
  // The empty read marks the end. A last byte such as \xc3 might still have become a character,
  // and shows as U+FFFD once nothing follows.
  text.append(decoder.decode({}));
  return text.text();
}

}  // namespace

class PrintedTextTest : public QObject {
  Q_OBJECT
 private slots:
  void is_what_a_terminal_shows_however_it_is_read() {
    // A return followed by a line end just ends the line, and one at the very end erases nothing.
    // Octal \033 stops after three digits; \x1b before 7c would swallow both characters. The text
    // with a NUL needs its length of 7, or it would end after "a".
    const struct {
      QByteArray output;
      QString text;
    } cases[] = {
        {"", ""},
        {"a\r\nb\r\r\r\nc\r", "a\nb\nc"},
        {"0%\r10%\r\x1b[K100%\nend", "100%\nend"},
        {"a\n10%\r\r", "a\n10%"},
        {"\r\rx\ry", "y"},
        {"\x1b[1;31mred\x1b[0m \x1b[38:5:1mred\x1b[m", "red red"},
        {"a\r\x1b[0m\nb", "a\nb"},
        {"\x1b[2\nx\x1b\x1b[1my", "\nxy"},
        {"\033]0;title\aa\033(B\033[m\033]8;;x\033\\b\0337c", "abc"},
        {QByteArray("a\0b\a\tc\x08", 7), "ab\tc"},
        {"控制台 é 😀", "控制台 é 😀"},
        {"a\xff\xe4\xb8z\xc3", "a\ufffd\ufffd\ufffdz\ufffd"},
    };
    // Small sizes split characters, escape sequences and "\r\n" in different places; 100 takes
    // each output in one read.
    for (const auto& [output, text] : cases)
      for (const qsizetype size : {1, 2, 3, 5, 100}) QCOMPARE(shown(output, size), text);
  }

  void keeps_the_beginning_and_the_end() {
    QString whole;
    for (int line = 0; line < 60'000; ++line) whole += QString::number(line) + '\n';
    // At most 200,000 characters stay, the first 50,000 and the last 150,000. The whole text has
    // 348,890, so the note between them says 148,890.
    const auto kept = [](const QString& text) {
      const QString missing = QString::number(text.size() - 200'000);
      return text.first(50'000) + "\n... " + missing + " characters left out ...\n" +
             text.last(150'000);
    };
    // The fixed seed makes each run divide the text in the same way.
    QRandomGenerator random(1);
    for (int round = 0; round < 20; ++round) {
      // As it comes from a program: batches of several reads, some of which are too long.
      PrintedText text;
      for (qsizetype end = 0; end < whole.size();) {
        PrintedText batch(160'000);
        // A batch gets none to four reads of up to 149,999 characters. However they fall, the
        // result must equal one cut of the whole text, count included.
        for (int reads = random.bounded(5); reads > 0; --reads) {
          const qsizetype start = end;
          end = std::min(whole.size(), end + random.bounded(150'000));
          batch.append(QStringView(whole).sliced(start, end - start));
        }
        text.append(batch);
      }
      QCOMPARE(text.text(), kept(whole));
    }
    // Exactly at the limit, nothing is left out.
    const QString short_text = whole.first(200'000);
    PrintedText text;
    text.append(short_text);
    QCOMPARE(text.text(), short_text);
  }

  void a_line_that_starts_anew_goes_however_long_it_is() {
    PrintedText text;
    // If the line of x still counted after the return, there would be 280,010 characters and a
    // cut. Without it 100,010 remain.
    text.append("first\n" + QString(180'000, 'x'));
    text.append(u"\rlast");
    text.append(QString(100'000, 'y'));
    QCOMPARE(text.text(), "first\nlast" + QString(100'000, 'y'));
  }
};

const AddTest<PrintedTextTest> add("printed_text_test");
#include "printed_text_test.moc"
