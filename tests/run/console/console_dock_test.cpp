#include "run/console/console_dock.h"

#include <QLabel>
#include <QLineEdit>
#include <QMainWindow>
#include <QPushButton>
#include <QScrollBar>
#include <QTextBlock>
#include <csignal>

#include "base/files.h"
#include "run/processes/child_program.h"
#include "test_registry.h"

namespace {

struct Console : UserSettings, ConsoleOutputDock {
  Console() : ConsoleOutputDock(static_cast<UserSettings&>(*this), "console output window") {
    set_folder(folder.path());
    resize(1000, 300);
  }
  QString text() const { return console_output->toPlainText(); }
  void type(const QString& command) {
    search_line_edit->setText(command);
    terminal_command_button->click();
  }

  const QTemporaryDir folder;
};

bool runs(const QString& process) { return ::kill(process.toInt(), 0) == 0; }

}  // namespace

class ConsoleDockTest : public QObject {
  Q_OBJECT
 private slots:
  void shows_what_a_command_prints_data() {
    QTest::addColumn<QString>("command");
    QTest::addColumn<QString>("output");
    QTest::newRow("markup") << "echo '<b>x</b>'"
                            << "<b>x</b>\n";
    QTest::newRow("both outputs") << "echo 1; echo 2 >&2; echo 3"
                                  << "1\n2\n3\n";
    QTest::newRow("no input") << "cat; read line; echo end"
                              << "end\n";
    QTest::newRow("no UTF-8") << "printf 'a\\xffb'"
                              << "a\ufffdb";
    QTest::newRow("progress") << "printf '1%%\\r'; sleep .1; printf '10%%\\r100%%\\r\\nend'"
                              << "100%\nend";
    QTest::newRow("colours") << "printf '\\x1b[1;3'; sleep .1; printf '1mred\\x1b[0m'"
                             << "red";
    QTest::newRow("no terminal") << "tput bold; echo bold"
                                 << "bold\n";
    QTest::newRow("doubled carriage returns")
        << "printf 'a\\r'; sleep .1; printf '\\r\\nb\\r\\r\\n'"
        << "a\nb\n";
    QTest::newRow("not found") << "nonsense"
                               << "zsh:1: command not found: nonsense\n";
    QTest::newRow("an endless line")
        << "head -c 20000 /dev/zero | tr '\\0' x"
        << QString(8192, 'x') + '\n' + QString(8192, 'x') + '\n' + QString(3616, 'x');
  }

  void shows_what_a_command_prints() {
    QFETCH(QString, command);
    QFETCH(QString, output);
    Console console;
    console.type(command);
    QTRY_COMPARE(console.text(), "\n$ " + command + '\n' + output);
    QCOMPARE(console.search_line_edit->text(), "");
  }

  void the_next_command_can_be_typed_at_once() {
    Console console;
    console.show();
    QVERIFY(QTest::qWaitForWindowActive(&console));
    QSignalSpy finished(&console, &ConsoleOutputDock::command_finished);
    for (const QString command : {"echo 1", "echo 2"}) {
      QTest::keyClicks(console.focusWidget(), command);
      console.terminal_command_button->setFocus();
      QTest::keyClick(console.focusWidget(), Qt::Key_Space);
      QTest::keyClick(console.focusWidget(), Qt::Key_Space);
      console.terminal_command_button->click();  // runs nothing
      QVERIFY(finished.wait());
      console.search_line_edit->clear();
    }
    QTRY_COMPARE(console.text(), "\n$ echo 1\n1\n\n$ echo 2\n2\n");
  }

  void shows_a_long_chinese_text_whole() {
    Console console;
    QString text;
    for (int line = 0; line < 9000; ++line) text += QString("第%1行：控制台输出\r\n").arg(line);
    QVERIFY(write_file(console.folder.filePath("text"), text.toUtf8()));
    console.type("cat text");
    QTRY_COMPARE(console.text(), "\n$ cat text\n" + text.remove('\r'));
  }

  void takes_endless_output_until_it_is_closed() {
    Console console;
    console.show();
    console.type("yes & echo $! > number; yes '<b>'");
    QTextDocument& document = *console.console_output->document();
    QTRY_VERIFY(document.blockCount() == 10'000 && console.text().contains(" lines not shown ..."));

    console.type("echo more");
    QCOMPARE(console.search_line_edit->text(), "echo more");
    QTRY_VERIFY(console.text().contains("A command is still running."));

    const QString number = console.folder.filePath("number");
    QVERIFY(runs(*read_file(number)));
    QSignalSpy closing(&console, &ConsoleOutputDock::processes_closing);
    QSignalSpy finished(&console, &ConsoleOutputDock::command_finished);
    console.close();
    QCOMPARE(closing.size(), 1);
    QTRY_COMPARE(finished.size(), 1);
    QTRY_VERIFY(!runs(*read_file(number)));
    console.type("echo more");
    QTRY_VERIFY(console.text().endsWith("\n$ echo more\nmore\n"));
  }

  void goes_on_while_programs_run_in_the_background() {
    Console console;
    console.type("(while [ ! -e go ]; do sleep .01; done; echo late; sleep 100) &");
    QSignalSpy finished(&console, &ConsoleOutputDock::command_finished);
    QVERIFY(finished.wait());
    console.type("touch go");
    QTRY_VERIFY(console.text().endsWith("\n$ touch go\nlate\n"));
  }

  void leaves_nobody_behind() {
    const struct {
      const char* command;
      int ended_shells;
    } cases[] = {{"trap '' TERM; echo $$ > number; while true; do sleep .1; done", 0},
                 {"sleep 100 > log 2>&1 & echo $! > number", 1}};
    for (const auto& [command, ended_shells] : cases) {
      QByteArray number;
      {
        Console console;
        QSignalSpy finished(&console, &ConsoleOutputDock::command_finished);
        console.type(command);
        QTRY_VERIFY(!read_file(console.folder.filePath("number")).value_or({}).isEmpty());
        QTRY_COMPARE(finished.size(), ended_shells);
        number = *read_file(console.folder.filePath("number"));
        QVERIFY(runs(number));
      }
      QTRY_VERIFY(!runs(number));
    }
  }

  void programs_in_the_background_can_put_things_away() {
    Console console;
    console.type("sh -c 'trap \"sleep .2; touch away; exit\" TERM; echo up; sleep 100 & wait' &");
    QTRY_VERIFY(console.text().endsWith("\nup\n"));
    qDeleteAll(console.findChildren<ChildProgram*>());
    QVERIFY(QFile::exists(console.folder.filePath("away")));
  }

  void takes_the_python_of_pyenv() {
    Console console;
    const QString shims = QDir::homePath() + "/.pyenv/shims";
    QVERIFY(QDir().mkpath(shims) && write_file(shims + "/python3", "#!/bin/sh\necho shim $@\n"));
    QVERIFY(QFile::setPermissions(shims + "/python3", QFile::ReadOwner | QFile::ExeOwner));
    console.type("python3 a.py; echo /usr/lib/python3.11");
    QTRY_VERIFY(console.text().endsWith("\nshim a.py\n/usr/lib/python3.11\n"));
  }

  void tells_why_no_command_starts() {
    Console console;
    console.set_folder(console.folder.filePath("gone"));
    console.type("ls");
    QTRY_VERIFY(console.text().contains("\nCould not start the shell: "));
    QCOMPARE(console.search_line_edit->text(), "ls");
    console.set_folder(console.folder.path());
    console.type("pwd");
    QTRY_VERIFY(console.text().endsWith('\n' + console.folder.path() + '\n'));
  }

  void shows_the_end_whatever_room_there_is() {
    Console console;
    console.show();
    const QScrollBar& bar = *console.console_output->verticalScrollBar();
    console.type("echo " + QString("long ").repeated(100));
    QTRY_VERIFY(console.text().endsWith("long\n"));
    for (const int height : {300, 250, 400}) {
      console.resize(700, height);
      const QString lines = QString::number(10 * height);  // takes several updates
      console.type("seq " + lines);
      QTRY_VERIFY(console.text().endsWith('\n' + lines + '\n'));
      QTRY_COMPARE(bar.value(), bar.maximum());
    }
  }

  void leaves_the_reader_where_he_is() {
    Console console;
    console.show();
    const QSignalSpy finished(&console, &ConsoleOutputDock::command_finished);
    ConsoleText& output = *console.console_output;
    const auto top_line = [&output] { return output.cursorForPosition({}).block().text(); };
    console.type("seq 9990");
    QTRY_VERIFY(console.text().endsWith("\n9990\n"));
    QScrollBar& bar = *output.verticalScrollBar();
    QCOMPARE(bar.value(), bar.maximum());

    bar.setValue(bar.maximum() / 2);
    QTextCursor cursor = output.cursorForPosition({});
    cursor.select(QTextCursor::LineUnderCursor);
    output.setTextCursor(cursor);
    const QString line = top_line();
    const QString selected = cursor.selectedText();
    QTRY_COMPARE(finished.size(), 1);
    console.execute_command("seq 2000");  // for which as many old lines go
    QTRY_VERIFY(console.text().endsWith("\n2000\n"));
    QCOMPARE(top_line(), line);
    QCOMPARE(output.textCursor().selectedText(), selected);
    QTRY_COMPARE(finished.size(), 2);
    console.type("echo end");
    QTRY_VERIFY(console.text().endsWith("\nend\n"));
    QTRY_COMPARE(bar.value(), bar.maximum());

    output.moveCursor(QTextCursor::End);
    output.moveCursor(QTextCursor::PreviousBlock, QTextCursor::KeepAnchor);
    QTRY_COMPARE(finished.size(), 3);
    console.execute_command("echo more");
    QTRY_VERIFY(console.text().endsWith("\nmore\n"));
    QCOMPARE(output.textCursor().selectedText(), "end\u2029");
  }

  void searches_and_clears() {
    QTest::failOnWarning(QRegularExpression("out of range"));
    Console console;
    console.show();
    console.type("echo one; echo one");
    QTRY_VERIFY(console.text().endsWith("\none\none\n"));
    console.resize(console.widget()->sizeHint().width(), 1);
    QTest::keyClicks(console.search_line_edit, "^none|one");
    QTest::keyClick(console.search_line_edit, Qt::Key_Return);
    const auto* label = console.findChild<QLabel*>();
    QCOMPARE(label->text(), "Current match 4/4 of matches");
    QTRY_VERIFY(label->y() > console.search_line_edit->geometry().bottom());  // in a second row
    QTRY_VERIFY(console.widget()->rect().contains(console.console_output->geometry()));
    console.clear_button->click();
    QCOMPARE(console.text(), "");
    console.type("echo one");
    QTRY_VERIFY(console.text().endsWith("\none\n"));
    QCOMPARE(console.console_output->extraSelections().size(), 0);
  }

  void remembers_where_it_floats() {
    QMainWindow window;
    window.setCentralWidget(new QTextEdit);
    auto* console = new Console;
    window.addDockWidget(Qt::BottomDockWidgetArea, console);
    auto* runner = new QDockWidget;
    runner->setWidget(new QLineEdit);
    runner->widget()->setFixedHeight(30);
    window.addDockWidget(Qt::BottomDockWidgetArea, runner);
    window.resize(800, 600);
    window.show();
    console->setFloating(true);
    const QRect place(120, 130, 600, 250);
    console->setGeometry(place);
    console->hide();
    console->setGeometry(0, 0, 800, 200);
    console->show();
    QCOMPARE(console->geometry(), place);

    console->reDockConsoleWindow(runner);
    QVERIFY(!console->isFloating());
    QTRY_VERIFY(console->geometry().bottom() < runner->geometry().top());
    window.resizeDocks({console}, {300}, Qt::Vertical);
    QTRY_COMPARE(console->height(), 300);
    console->hide();
    QCoreApplication::processEvents();  // the others take its room
    console->show();
    QTRY_COMPARE(console->height(), 300);
  }
};

const AddTest<ConsoleDockTest> add("console_dock_test");
#include "console_dock_test.moc"
