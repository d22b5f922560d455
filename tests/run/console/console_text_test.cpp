#include "run/console/console_text.h"

#include <QScrollBar>
#include <QTextBlock>

#include "base/files.h"
#include "run/console/console_links.h"
#include "run/console/text_search.h"
#include "test_registry.h"

namespace {

struct Console : ConsoleText {
  Console() : ConsoleText(Language::English) {
    resize(1200, 300);
    show();
    connect(this, &ConsoleText::anchorClicked, this, [this](const QUrl& address) {
      clicked = address.isLocalFile() ? link_target(address) : ConsoleLink{"something else"};
    });
  }

  // What a click on a letter leads to.
  ConsoleLink click(int line, int column) {
    clicked = {};
    const int position = document()->findBlockByNumber(line).position() + column;
    QTextCursor letter(document());
    letter.setPosition(position);
    const QRect left = cursorRect(letter);
    letter.setPosition(position + 1);
    QTest::mouseClick(viewport(), Qt::LeftButton, {}, (left | cursorRect(letter)).center());
    return clicked;
  }

  ConsoleLink clicked;
};

}  // namespace

class ConsoleTextTest : public QObject {
  Q_OBJECT
 private slots:
  void names_of_files_are_links() {
    const QTemporaryDir folder;
    const QString file = folder.filePath("a b%20#1?x=y&\"q\", <b>é控.py");
    QVERIFY(write_file(file, {}));
    Console console;
    const QString begun = "<a href='http://x'>x</a>\n  File \"" + file;
    console.write(begun);
    QTRY_COMPARE(console.toPlainText(), begun);
    const QString rest =
        "\", line 12, in f\n" + file + '\n' + folder.path() + '\n' + file +
        " \n/no/such/file\n  File \"<string>\", line 3\nFile \"//ETC/x\", line 4\n";
    console.write(rest);
    QTRY_COMPARE(console.toPlainText(), begun + rest);
    QTRY_COMPARE(console.click(2, 0), ConsoleLink({file}));  // when the disk has told

    const int reference_size = int(("File \"" + file + "\", line 12").size());
    const struct {
      int line;
      int column;
      ConsoleLink link;
    } clicks[] = {
        {0, 20, {}},
        {1, 0, {}},
        {1, 2, {file, 12}},
        {1, 1 + reference_size, {file, 12}},
        {1, 2 + reference_size, {}},
        {3, 5, {folder.path()}},
        {4, 5, {}},
        {5, 5, {}},
        {6, 9, {}},
        {7, 9, {"//ETC/x", 4}},
    };
    for (const auto& [line, column, link] : clicks) QCOMPARE(console.click(line, column), link);
  }

  void what_was_found_stays_marked_when_it_becomes_a_link() {
    const QTemporaryDir folder;
    Console console;
    console.write("File \"/tmp/x");
    QTRY_VERIFY(console.toPlainText().endsWith('x'));
    TextSearch search(&console);
    search.perform_search("tmp");
    console.write("\", line 1\n" + folder.path() + '\n');
    QTRY_COMPARE(console.click(1, 0), ConsoleLink({folder.path()}));
    QCOMPARE(console.click(0, 0), ConsoleLink({"/tmp/x", 1}));
    QSignalSpy shown(&search, &TextSearch::match_shown);
    search.find_next();
    QCOMPARE(shown.size(), 1);
    QCOMPARE(shown[0], QVariantList({1, 1}));
  }

  // The scroll bar that comes up has all lines laid out anew while the first becomes a link.
  void the_last_lines_stay_in_sight() {
    const QTemporaryDir folder;
    QString lines = folder.path() + '\n';
    for (int line = 1; line <= 700; ++line) lines += QString::number(line) + '\n';
    Console console;
    const auto shows = [&console](int from_the_end) {
      const int line = console.document()->blockCount() - 1 - from_the_end;
      const QTextCursor start(console.document()->findBlockByNumber(line));
      return console.viewport()->rect().contains(console.cursorRect(start));
    };
    const auto is_link = [&console] {
      return console.document()->firstBlock().begin().fragment().charFormat().isAnchor();
    };
    for (int time = 0; time < 5; ++time) {  // it depends on who is first
      console.clear_content();
      console.write(lines);
      QTRY_VERIFY(is_link());
      QTRY_VERIFY(shows(0) && shows(10));
    }
    console.resize(400, 100);
    QTRY_VERIFY(shows(0) && !shows(10));
    console.verticalScrollBar()->setValue(500);
    const int top = console.cursorForPosition({}).blockNumber();
    console.resize(400, 200);
    console.write("701\n");
    QTRY_VERIFY(console.toPlainText().endsWith("701\n"));
    QCOMPARE(console.cursorForPosition({}).blockNumber(), top);
  }

  void the_end_of_a_long_line_comes_up_soon() {
    Console console;
    console.write(QString(1'000'000, 'x'));
    console.write_note("end");
    QTRY_VERIFY(console.toPlainText().endsWith("x\nend\n"));
  }

  void tells_how_many_lines_it_leaves_out() {
    PrintedText text(200'000);
    for (int line = 1; line <= 100'000; ++line) text.append(QString::number(line) + '\n');
    Console console;
    console.write("0\n");
    console.write(text);
    QTRY_VERIFY(console.toPlainText().endsWith("\n100000\n"));
    const QStringList lines = console.toPlainText().split('\n');
    const int missing = lines[0].section(' ', 1, 1).toInt();
    QCOMPARE(lines[0], QString("... %1 lines not shown ...").arg(missing));
    QCOMPARE(lines[1], QString::number(missing));  // they begin with 0
    QCOMPARE(lines.size(), 100'000 - missing + 3);
  }
};

const AddTest<ConsoleTextTest> add("console_text_test");
#include "console_text_test.moc"
