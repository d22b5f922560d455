#include "run/programs/project_runner.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollBar>

#include "base/files.h"
#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "run/console/console_dock.h"
#include "run/debugger/debugger.h"
#include "run/project_runner_dock.h"
#include "test_registry.h"

namespace {

// A project of which one file is on the canvas.
struct Project {
  explicit Project(const QByteArray& text, const QString& name = "program.py")
      : file(folder.filePath(name)) {
    canvas.host().state.folder_path = folder.path();
    QObject::connect(&console, &ConsoleOutputDock::processes_closing, &runner,
                     &ProjectRunner::close_processes);
    add(name, text);
    canvas.scene().create_canvas_scene_content_from_py(text);
    canvas.scene().saving().take_file(file, text);
  }

  void add(const QString& name, const QByteArray& text) const {
    QDir().mkpath(QFileInfo(folder.filePath(name)).path());
    if (!write_file(folder.filePath(name), text)) qFatal("no test file");
  }
  void press(const QString& text) {
    for (auto* button : dock.findChildren<QPushButton*>())
      if (button->text() == text) return button->click();
    QFAIL("no such button");
  }
  void type(const QString& text) {
    auto* line = dock.findChild<QLineEdit*>();
    line->setText(text);
    QTest::keyClick(line, Qt::Key_Return);
  }
  QString output() const { return console.console_output->toPlainText(); }
  QList<int> executed_lines() {
    QList<int> linenos;
    for (const auto& [line, text] : canvas.scene().traced_lines().executed_lines.asKeyValueRange())
      linenos += line->codelineno_with_comment();
    std::ranges::sort(linenos);
    return linenos;
  }

  const QTemporaryDir folder;
  const QString file;
  TestCanvas canvas;
  ConsoleOutputDock console{canvas.host().state, "console output window"};
  ProjectRunner runner{canvas.host(), [this]() -> ConsoleOutputDock& { return console; }};
  Debugger debugger{canvas.host(), runner.scrapers};
  ProjectRunnerDock dock{runner, debugger, canvas.host().state};
};

// In which the user writes programs that read web pages.
struct ScraperProject : Project {
  explicit ScraperProject(const QByteArray& text) : Project(text) {
    runner.scrapers = {.scraper_folder = folder.path(),
                       .open_browser = [this](const auto& done) { openings += done; },
                       .blocked_reason = {},
                       .better_function =
                           [this](const auto& question, const QObject* by, const auto& answer) {
                             asker = by;
                             questions += question;
                             answers += answer;
                           }};
  }

  void run() {
    press("Run File");
    QTRY_COMPARE(openings.size(), 1);
    openings[0]({});
  }

  QList<std::function<void(const Result<>&)>> openings;  // of the browser, which the test answers
  QList<FunctionQuestion> questions;
  QList<FunctionAnswer> answers;  // that the test gives to them
  QPointer<const QObject> asker;
};

// As the user's programs do it.
constexpr char ask_for_function[] = R"(import sys
def read_answer():
    lines = []
    while (line := sys.stdin.readline()) != '---END_OF_MESSAGE---\n':
        if not line: sys.exit('no answer')
        lines.append(line)
    return ''.join(lines)
def extract_detail_page_info(): return 'old'
)";

// Has this value in the environment while it lives.
class Variable {
 public:
  Variable(const char* name, const QByteArray& value) : name_(name), old_(qgetenv(name)) {
    qputenv(name, value);
  }
  ~Variable() { old_.isNull() ? qunsetenv(name_) : qputenv(name_, old_); }

 private:
  const char* const name_;
  const QByteArray old_;
};

}  // namespace

class ProjectRunnerTest : public QObject {
  Q_OBJECT
 private slots:
  void a_program_asks_and_its_lines_are_marked() {
    Project project(
        "name = input('\\n' * 99 + 'Who? ')\nif name:\n    print('Hello', name)\nelse:\n    "
        "pass\n");
    project.press("Run File");
    const QString question = QString(99, '\n') + "Who? ";
    QTRY_COMPARE(project.output(), question);
    QScrollBar& bar = *project.console.console_output->verticalScrollBar();
    QTRY_VERIFY(bar.maximum() > 0);
    bar.setValue(0);
    project.type("Ö 中");
    QTRY_COMPARE(project.output(), question + "Ö 中\nHello Ö 中\n[Finished, exit code 0]\n");
    QTRY_COMPARE(bar.value(), bar.maximum());
    QTRY_COMPARE(project.executed_lines(), (QList<int>{1, 2, 3}));
    QVERIFY(project.runner.in_running_program);
  }

  void what_is_typed_last_runs() {
    Project project("x = 1\n\n");
    project.canvas.scene().edit().enter({project.canvas.line(2), -1});
    QVERIFY(project.canvas.scene().edit().in_edit_text_item);
    project.canvas.scene().edit().in_edit_text_item->insert_text("print(x)");
    project.press("Run File");
    QTRY_COMPARE(project.output(), "1\n[Finished, exit code 0]\n");
  }

  void a_project_begins_at_its_main_file_data() {
    QTest::addColumn<QStringList>("files");
    QTest::addColumn<QString>("begins");
    QTest::newRow("main.py") << QStringList{"__main__.py", "main.py"} << "main.py";
    QTest::newRow("package") << QStringList{"__init__.py", "__main__.py"} << "__main__.py";
    QTest::newRow("neither") << QStringList{"part/main.py"} << "part/canvas.py";
  }

  void a_project_begins_at_its_main_file() {
    QFETCH(QStringList, files);
    QFETCH(QString, begins);
    const QByteArray text =
        "import os\nprint(os.path.relpath(__file__), os.getcwd() == os.path.dirname(__file__))\n";
    Project project(text, "part/canvas.py");
    for (const QString& file : files) project.add(file, file == "__init__.py" ? "" : text);
    project.press("Run Project 31");
    const QString is_in_folder = begins.contains('/') ? " False" : " True";
    QTRY_COMPARE(project.output(), begins + is_in_folder + "\n[Finished, exit code 0]\n");
  }

  void a_second_run_takes_the_place_of_the_first() {
    Project project("import time\nprint('begins', flush=True)\ntime.sleep(100)\n");
    project.press("Run File");
    QTRY_COMPARE(project.output(), "begins\n");
    project.canvas.scene().edit().enter({project.canvas.line(3), 0});
    project.canvas.scene().edit().in_edit_text_item->insert_text("# ");
    project.press("Run File");
    QTRY_COMPARE(project.output(), "begins\n[Finished, exit code 0]\n");

    project.add("other.py", "import time\nprint('waits')\ntime.sleep(100)\n");
    project.runner.try_run_python_project(project.folder.filePath("other.py"));
    QTRY_COMPARE(project.output(), "waits\n");
    QSignalSpy stops(&project.runner, &ProjectRunner::stop_wanted);
    project.press("Stop");
    QTRY_COMPARE(project.output(), "waits\n[Stopped]\n");
    QCOMPARE(stops.takeFirst(), QVariantList{project.folder.filePath("other.py")});
    project.press("Stop");
    QCOMPARE(stops.takeFirst(), QVariantList{QString()});
    QVERIFY(!project.runner.in_running_program);
    project.type("kept");
    QCOMPARE(project.dock.findChild<QLineEdit*>()->text(), "kept");
    QCOMPARE(project.canvas.messages.last(), "No program is running.");
  }

  void an_answer_can_be_typed_where_the_question_stands() {
    Project project("print('Hello', input('Who? '))\n");
    ConsoleText& output = *project.console.console_output;
    project.dock.take_answers_from(output);
    project.dock.show();
    project.press("Run File");
    QTRY_COMPARE(project.output(), "Who? ");
    auto* answer = project.dock.findChild<QLineEdit*>();
    QTest::keyClick(&output, 'A');
    QCOMPARE(project.dock.focusWidget(), answer);
    QTest::keyClicks(answer, "nn");
    QTest::keyClick(answer, Qt::Key_Return);
    QTRY_COMPARE(project.output(), "Who? Ann\nHello Ann\n[Finished, exit code 0]\n");
  }

  void a_new_run_begins_when_all_of_the_old_one_has_ended() {
    Project project(
        "import os, signal, time\n"
        "def leave(*_):\n"
        "    time.sleep(.3)\n"
        "    os.remove('lock')\n"
        "    os._exit(0)\n"
        "print('locked' if os.path.exists('lock') else 'free', flush=True)\n"
        "if not os.fork():\n"
        "    signal.signal(signal.SIGTERM, leave)\n"
        "    open('lock', 'w').close()\n"
        "    print('waits', flush=True)\n"
        "time.sleep(100)\n");
    for (int run = 0; run < 2; ++run) {
      project.press("Run File");
      QTRY_COMPARE(project.output(), "free\nwaits\n");
      project.console.console_output->clear_content();
    }
  }

  void another_program_goes_on_beside_it() {
    Project project("input()\n");
    project.add(
        "other.py",
        "import os, time\nprint('other')\nwhile not os.path.exists('go'): time.sleep(.01)\n");
    project.runner.try_run_python_project(project.folder.filePath("other.py"));
    QTRY_COMPARE(project.output(), "other\n");
    QCOMPARE(project.dock.windowTitle(), "Run: other.py");
    project.press("Run File");
    QTRY_COMPARE(project.dock.windowTitle(), "Run: program.py");
    project.add("go", "");
    QTRY_COMPARE(project.output(), "other.py: [Finished, exit code 0]\n");
    project.type("");
    QTRY_VERIFY(project.output().endsWith("\n[Finished, exit code 0]\n"));
    QCOMPARE(project.dock.windowTitle(), "Run");
  }

  void the_last_click_counts() {
    Project project("print('file')\n");
    project.add("main.py", "print('project')\n");
    project.press("Run Project 31");
    project.press("Run File");
    QTRY_COMPARE(project.output(), "file\n[Finished, exit code 0]\n");

    project.press("Run Project 31");
    project.press("Stop");
    QThreadPool::globalInstance()->waitForDone();
    QCoreApplication::processEvents();
    QVERIFY(!project.runner.in_running_program);

    project.press("Run File");
    project.runner.wait_for_programs();  // the window closes
    QVERIFY(!project.runner.in_running_program);
  }

  void without_a_temporary_folder_a_program_runs_untraced() {
    Project project("import time\nprint('begins')\ntime.sleep(100)\n");
    const Variable folder("TMPDIR", "/proc");  // where nobody can make any
    const Variable python_waits("PYTHONUNBUFFERED", "");
    project.press("Run File");
    QTRY_VERIFY(project.output().endsWith("\nbegins\n"));
    QVERIFY(project.output().startsWith("Running without tracing: "));
  }

  void a_program_shows_a_text_over_everything() {
    Project project(
        "print('ide query show: 12 left')\nprint('no ide query show:13')\n"
        "print('ide query show: ')\n");
    QSignalSpy told(&project.runner, &ProjectRunner::top_text_told);
    project.press("Run File");
    QTRY_VERIFY(project.output().endsWith("[Finished, exit code 0]\n"));
    QCOMPARE(told.size(), 2);
    QCOMPARE(told[0][0], "12 left");
    QCOMPARE(told[1][0], "");
  }

  void a_stopped_program_shows_nothing_any_more() {
    Project project(
        "import signal, sys\n"
        "def end(*_):\n"
        "    print('ide query show: 3 pages')\n"
        "    sys.exit()\n"
        "signal.signal(signal.SIGTERM, end)\n"
        "print('ide query show: page 4')\n"
        "while True: signal.pause()\n");
    QSignalSpy told(&project.runner, &ProjectRunner::top_text_told);
    project.press("Run File");
    QTRY_COMPARE(told.size(), 1);
    project.press("Stop");
    QTRY_VERIFY(project.output().endsWith("3 pages\n[Stopped]\n"));
    QCOMPARE(told.last()[0], "");
  }

  void a_password_is_not_shown() {
    Project project("import getpass\nprint(len(getpass.getpass('Key: ')), input('Name: '))\n");
    const auto& line = *project.dock.findChild<QLineEdit*>();
    project.press("Run File");
    QTRY_VERIFY(project.output().endsWith("\nKey: "));
    QCOMPARE(line.echoMode(), QLineEdit::Password);
    project.type("sesame");
    QTRY_VERIFY(project.output().endsWith("\nKey: \nName: "));
    QCOMPARE(line.echoMode(), QLineEdit::Normal);
    project.type("Ann");
    QTRY_VERIFY(project.output().endsWith("Name: Ann\n6 Ann\n[Finished, exit code 0]\n"));

    project.press("Run File");
    QTRY_VERIFY(project.output().endsWith("\nKey: "));
    QTest::keyClicks(project.dock.findChild<QLineEdit*>(), "ses");
    project.press("Stop");
    QTRY_COMPARE(line.echoMode(), QLineEdit::Normal);
    QTest::keyClick(project.dock.findChild<QLineEdit*>(), Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(line.text(), "");
  }

  void control_d_ends_the_input() {
    Project project("import sys\nprint('reads')\nprint(len(sys.stdin.readlines()))\n");
    project.press("Run File");
    QTRY_COMPARE(project.output(), "reads\n");
    project.type("a line");
    QTest::keyClick(project.dock.findChild<QLineEdit*>(), Qt::Key_D, Qt::ControlModifier);
    QTRY_COMPARE(project.output(), "reads\na line\n1\n[Finished, exit code 0]\n");
  }

  void a_virtual_environment_keeps_its_packages() {
    Project project("import sys\nprint(sys.prefix)\n");
    const QString folder = project.folder.filePath("venv");
    QCOMPARE(QProcess::execute("/usr/bin/python3", {"-m", "venv", "--without-pip", folder}), 0);
    const Variable path("PATH", folder.toUtf8() + "/bin:" + qgetenv("PATH"));
    project.press("Run File");
    QTRY_COMPARE(project.output(), folder + "\n[Finished, exit code 0]\n");
  }

  void values_stand_in_the_printed_record() {
    Project project("for number in range(3):\n    double = number * 2\n");
    project.canvas.scene().set_posline(project.canvas.line(2));
    project.canvas.scene().traced_lines().add_trace_stop_line();
    project.press("Print Trace 36");
    QTRY_COMPARE(project.output(), "No trace record.\n");
    project.press("Run File");
    QTRY_VERIFY(project.output().endsWith("[Finished, exit code 0]\n"));
    project.press("Print Trace 36");
    for (const char* value : {"0", "2", "4"})
      QTRY_VERIFY(project.output().contains(QString("double after line 2: %1\n").arg(value)));

    QTRY_COMPARE(project.executed_lines(), (QList<int>{1, 2}));
    project.press("Clear Trace 35");
    QCOMPARE(project.executed_lines(), {});
  }

  void a_scraper_hears_whether_a_page_keeps_it_out() {
    ScraperProject project(
        "def ask(times=1):\n"
        "    print('Now: IDE ask for block check\\n' * times, end='')\n"
        "    return [input() for _ in range(times)]\n"
        "answers = ask()\n"
        "open('page_title__page.txt', 'wb').write(b'Robot \\xff')\n"
        "open('page_content__page.txt', 'w').write('captcha')\n"
        "answers += ask(2)\n"
        "answers += [input('Solved? ')]\n"
        "open('page_content__page.txt', 'w').write('prices')\n"
        "print(*answers, *ask(), sep='\\n')\n");
    QAtomicInt checks;
    project.runner.scrapers.blocked_reason = [&checks](const QString& html,
                                                       const std::optional<QString>& title) {
      const QString reason = QString::number(++checks) + "\r\n" + html + '\n';
      return html == "prices" ? std::nullopt : std::optional(reason + title.value_or("none"));
    };
    project.press("Run File");
    QTRY_COMPARE(project.openings.size(), 1);
    QVERIFY(!project.runner.is_running());
    project.openings[0]({});
    QTRY_VERIFY(project.output().endsWith("Solved? "));
    project.type("yes");
    QTRY_VERIFY(
        project.output().endsWith("\nBlocked: 1  none\n"
                                  "Blocked: 2 captcha Robot \ufffd\n"
                                  "Blocked: 3 captcha Robot \ufffd\n"
                                  "yes\nhealthy\n[Finished, exit code 0]\n"));
  }

  void a_check_that_fails_calls_no_page_healthy() {
    ScraperProject project("print('IDE ask for block check')\nprint(input())\n");
    project.runner.scrapers.blocked_reason = [](const auto&,
                                                const auto&) -> std::optional<QString> {
      throw std::runtime_error("no memory");
    };
    project.press("Run File");
    QTRY_COMPARE(project.openings.size(), 1);
    project.openings[0]({});
    QTRY_VERIFY(project.output().contains("\nBlocked: An unexpected error occurred"));
  }

  void a_scraper_goes_on_with_better_functions() {
    ScraperProject project(ask_for_function + QByteArray(R"(
print('IDE ask for detail_page_analyze 1\nIDE ask for detail_page_analyze 2')
for _ in range(2):
    answer = read_answer()
    exec(answer)
    print([answer], extract_detail_page_info())
__import__('subprocess').Popen(['sleep', '99'])
)"));
    project.run();
    QTRY_COMPARE(project.questions.size(), 1);
    project.answers[0]("def extract_detail_page_info():\n    return '中'\n\n", {});
    QTRY_VERIFY(project.output().endsWith(
        "\n[\"def extract_detail_page_info():\\n    return '中'\\n\"] 中\n"));
    QCOMPARE(project.questions,
             (QList<FunctionQuestion>{{"detail_page_analyze", "1", project.file},
                                      {"detail_page_analyze", "2", project.file}}));
    project.answers[1]({}, {"The server is away.", "服务器不在。"});
    QTRY_VERIFY(
        project.output().endsWith("中\nThe server is away.\n[''] 中\n[Finished, exit code 0]\n"));
    QCOMPARE(project.questions.size(), 2);
    QTRY_VERIFY(!project.asker);
  }

  void a_scraper_without_help_keeps_its_function() {
    ScraperProject project(ask_for_function + QByteArray(R"(
print('IDE ask for find_skulo\n---END_OF_MESSAGE---\n' * 2)
print([read_answer(), read_answer()], extract_detail_page_info())
)"));
    project.runner.scrapers.better_function = {};
    project.run();
    QTRY_VERIFY(project.output().endsWith("\n['', ''] old\n[Finished, exit code 0]\n"));
  }

  void a_scraper_asks_with_much_text_data() {
    QTest::addColumn<QByteArray>("pieces");  // that the program prints
    QTest::addColumn<QString>("query");
    QTest::addColumn<QString>("text");
    const auto row = [](const char* name, const QByteArray& pieces, const char* query,
                        const QString& text) { QTest::newRow(name) << pieces << query << text; };
    row("behind the mark", R"('Now: IDE ask for find_skulo  <a> b \n')", "find_skulo", "<a> b");
    row("a page that speaks of questions",
        R"('IDE ask for html_snippet_analyze IDE ask for block check\n')", "html_snippet_analyze",
        "IDE ask for block check");
    row("lines that look like marks",
        R"('IDE ask for detail_page_analyze \n', '  <a>\n\nide query show: no\n',
           'IDE ask for block check\nIDE ask for find_skulo b\n---END_OF_MESSAGE---\n')",
        "detail_page_analyze",
        "  <a>\n\nide query show: no\nIDE ask for block check\nIDE ask for find_skulo b\n");
    const QString page = QString("<中>").repeated(100'000);
    row("a long line behind the mark", R"('IDE ask for find_skulo ', *['<中>' * 100] * 1000, '\n')",
        "find_skulo", page);
    row("a long line without an end",
        R"('IDE ask for find_skulo\n', *['<中>' * 100] * 1000, '---END_OF_MESSAGE---\n')",
        "find_skulo", page);
  }

  void a_scraper_asks_with_much_text() {
    QFETCH(QByteArray, pieces);
    ScraperProject project(ask_for_function + ("for piece in [" + pieces) + R"(]:
    print(piece, end='', flush=True)
print([read_answer()])
)");
    const QSignalSpy top_texts(&project.runner, &ProjectRunner::top_text_told);
    project.run();
    QTRY_COMPARE(project.questions.size(), 1);
    QTEST(project.questions[0].query, "query");
    QFETCH(QString, text);
    QVERIFY(project.questions[0].addtion_info == text);  // too long to be shown
    project.answers[0]("a = 1", {});
    QTRY_VERIFY(project.output().endsWith("\n['a = 1\\n']\n[Finished, exit code 0]\n"));
    QCOMPARE(project.questions.size(), 1);
    QCOMPARE(top_texts.size(), 0);
  }

  void an_answer_can_come_when_the_program_has_gone() {
    FunctionAnswer answer;
    {
      ScraperProject project(
          ask_for_function +
          QByteArray("print('IDE ask for find_skulo a\\n' * 2)\nread_answer()\n"));
      project.run();
      QTRY_COMPARE(project.answers.size(), 1);
      answer = project.answers[0];
      project.press("Stop");
      QTRY_VERIFY(!project.runner.is_running());
      answer("a = 1", {"Too late.", "太晚了。"});
      QTRY_VERIFY(project.runner.findChildren<ChildProgram*>().isEmpty());
      answer("a = 1", {"Too late.", "太晚了。"});
      QTRY_VERIFY(project.output().endsWith("a\n\n[Stopped]\n"));
      QCOMPARE(project.questions.size(), 1);
    }
    answer("a = 1", {});
  }

  void who_counts_hears_what_is_traced() {
    Project project("a = 1\nb = 2\n");
    QSignalSpy traced(&project.runner, &ProjectRunner::traced);
    const auto runs = [&](const QList<QVariantList>& told) {
      traced.clear();
      project.console.console_output->clear_content();
      project.press("Run File");
      QTRY_VERIFY(project.output().endsWith("[Finished, exit code 0]\n"));
      QCOMPARE(traced, told);
    };
    runs({});
    project.canvas.scene().canvas_widget()->widget_file_path = project.file;
    project.canvas.scene().traced_lines().trace_stop_lines += project.canvas.line(1);
    runs({{true, false}});
    project.canvas.scene().traced_lines().trace_stop_lines.clear();
    project.runner.trace.agent.debug_agent_stage = DebugAgentState::Stage::PathRun;
    project.runner.trace.targets.trace_shortest_path = *parse_json(QString("[[1], [2]]"));
    runs({{false, true}});
  }

  void a_run_counts_for_the_agent_when_its_file_takes_part_data() {
    QTest::addColumn<QByteArray>("program");
    QTest::addColumn<QString>("agent_file");
    QTest::addColumn<DebugAgentState::Stage>("stage");
    QTest::addColumn<bool>("counts");
    const auto row = [](const char* name, const QByteArray& program, const char* agent_file,
                        bool counts,
                        DebugAgentState::Stage stage = DebugAgentState::Stage::ValueRun) {
      QTest::newRow(name) << program << QString(agent_file) << stage << counts;
    };
    row("imported", "import shop", "shop.py", true);
    row("started, with a mistake", "import shop +", "program.py", true);
    row("another program", "import os", "shop.py", false);
    row("a file that has gone", "import os", "gone.py", false);
    row("no agent waits", "import os", "shop.py", true, DebugAgentState::Stage::None);
  }

  void a_run_counts_for_the_agent_when_its_file_takes_part() {
    QFETCH(QByteArray, program);
    QFETCH(QString, agent_file);
    QFETCH(DebugAgentState::Stage, stage);
    QFETCH(bool, counts);
    Project project(program);
    project.add("shop.py", "price = 2\n");
    QVERIFY(QFile::link(project.folder.path(), project.folder.filePath("link")));
    project.canvas.host().state.vibe_coding = true;
    RunTrace& trace = project.runner.trace;
    trace.agent.source_code_info.file = project.folder.filePath("link/" + agent_file);
    trace.agent.debug_agent_stage = stage;
    trace.targets.trace_target_file = project.file;
    trace.targets.runed_times = !counts;
    const QSignalSpy uploads(&project.runner, &ProjectRunner::upload_debug_result_Signal);
    project.runner.try_run_python_project();
    QTRY_VERIFY(project.output().contains("[Finished, exit code "));
    QCOMPARE(trace.targets.runed_times, counts);
    QCOMPARE(uploads.size(), counts && stage != DebugAgentState::Stage::None);
  }

  void a_run_watches_what_the_agent_asks_for_before_it_begins() {
    Project project("price = 2\n");
    project.press("Run File");
    RunTrace& trace = project.runner.trace;
    trace.agent.debug_agent_stage = DebugAgentState::Stage::ValueRun;
    trace.targets.eval_expression_list_dict = *parse_json(QString(R"({"0": [1, ["price"], -1]})"));
    QTRY_COMPARE(project.output(), "[Finished, exit code 0]\n");
    QVERIFY(trace.targets.trace_eval_info.all() == QList{TracedValue({1, "price", "2"})});
  }

  void other_programs_need_no_browser_and_get_no_answers_data() {
    QTest::addColumn<QString>("scraper_folder");
    QTest::addColumn<QByteArray>("question");
    QTest::newRow("elsewhere") << "/somewhere/else" << QByteArray("'IDE ask for block check'");
    QTest::newRow("by chance") << QString() << QByteArray("'IDE ask ' 'for block check'");
  }

  void other_programs_need_no_browser_and_get_no_answers() {
    QFETCH(QString, scraper_folder);
    QFETCH(QByteArray, question);
    ScraperProject project("import sys\nprint(" + question + ")\nprint(sys.stdin.readlines())\n");
    if (!scraper_folder.isEmpty()) project.runner.scrapers.scraper_folder = scraper_folder;
    QAtomicInt checks;
    project.runner.scrapers.blocked_reason = [&checks](const auto&, const auto&) {
      ++checks;
      return std::nullopt;
    };
    project.press("Run File");
    QTRY_COMPARE(project.output(), "IDE ask for block check\n");
    QThreadPool::globalInstance()->waitForDone();
    project.type("mine");
    project.runner.close_input();
    QTRY_COMPARE(project.output(),
                 "IDE ask for block check\nmine\n['mine\\n']\n[Finished, exit code 0]\n");
    QCOMPARE(checks, 0);
    QVERIFY(project.openings.isEmpty());
  }

  void without_its_browser_a_scraper_does_not_run() {
    ScraperProject project("print('runs at port 9222')\n");
    const auto fail = [&project](const QString& reason) {
      project.press("Run File");
      QTRY_COMPARE(project.openings.size(), 1);
      project.openings.takeFirst()(Error{{reason, reason}});
      QVERIFY(!project.runner.is_running());
      QVERIFY(!project.runner.in_running_program);
    };
    fail({});  // the user has given up
    QCOMPARE(project.canvas.messages, QStringList());
    fail("None is installed.");
    QCOMPARE(project.canvas.messages, QStringList("None is installed."));
    QTRY_COMPARE(project.output(), project.canvas.messages[0] + '\n');
    QVERIFY(project.console.isVisible());
  }

  void who_waits_for_the_browser_can_be_stopped() {
    ScraperProject project("print('runs at port 9222')\n");
    for (const char* button : {"Run File", "Run File", "Stop", "Run File"}) {
      const qsizetype openings = project.openings.size();
      project.press(button);
      if (button != QByteArray("Stop")) QTRY_COMPARE(project.openings.size(), openings + 1);
    }
    for (const int stopped : {0, 1}) {
      project.openings[stopped]({});
      QVERIFY(!project.runner.is_running());
    }
    project.openings[2]({});
    QTRY_COMPARE(project.output(), "runs at port 9222\n[Finished, exit code 0]\n");
  }

  void without_a_file_the_user_is_told() {
    Project project("");
    QVERIFY(QFile::remove(project.file));
    project.canvas.scene().pyfile_path.clear();
    project.press("Run File");
    QTRY_COMPARE(project.canvas.messages, QStringList("No Python file to run."));
    QVERIFY(!project.runner.in_running_program);
  }
};

const AddTest<ProjectRunnerTest> add("project_runner_test");

#include "project_runner_test.moc"
