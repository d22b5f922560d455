#include "run/debugger/debugger.h"

#include "base/files.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/marks/breakpoints.h"
#include "test_registry.h"

namespace {

const QString connected = "Successfully connected to the server.";

// A window with the canvases of a project, and what it has been told.
struct Project : CanvasHost {
  explicit Project(const QHash<QString, QByteArray>& files) {
    state.folder_path = folder.path();
    for (const auto& [name, text] : files.asKeyValueRange())
      if (!QDir().mkpath(QFileInfo(path(name)).path()) || !write_file(path(name), text))
        qFatal("no test file");
    const auto write_line = [this](const QString& line) { this->write_line(line); };
    QObject::connect(&debugger, &Debugger::noted, [this](const QString& line, bool is_failure) {
      this->write_line(line);
      has_failed |= is_failure;
    });
    QObject::connect(&debugger, &Debugger::told, write_line);
    QObject::connect(&debugger, &Debugger::printed,
                     [this](const PrintedText& text) { append_printed(shown, text.text()); });
    QObject::connect(&debugger, &Debugger::paused,
                     [this](const JsonArray& told) { scopes = told; });
    QObject::connect(&debugger, &Debugger::variables_told,
                     [this](int reference, const JsonArray& told) { variables[reference] = told; });
  }

  QString path(const QString& name) const { return folder.filePath(name); }

  QWidget* window() override { return nullptr; }
  void message_box(const UiText& message) override { write_line(message.english); }
  void show_message(QWidget*, const UiText& message, int) override { write_line(message.english); }
  void ask(const UiText&, const UiText&, const UiText&, const std::function<void(bool)>&) override {
  }
  void clear_all_button_widgets() override {}
  QList<CanvasWidget*> canvas_widgets() override {
    QList<CanvasWidget*> canvases;
    for (const auto& canvas : canvases_) canvases += canvas.get();
    return canvases;
  }
  CanvasScene* get_non_folder_the_last_paint_scene() override { return front; }
  void show_hidden_canvas(CanvasWidget* canvas) override { front = canvas->canvas_scene(); }
  void open_py_file(const QString& file, const std::function<void(CanvasWidget*)>& then) override {
    canvases_.push_back(std::make_unique<CanvasWidget>(*this));
    CanvasWidget* canvas = canvases_.back().get();
    const QString text = QString::fromUtf8(read_file(file).value_or(QByteArray()));
    canvas->canvas_scene()->create_canvas_scene_content_from_py(text);
    canvas->canvas_scene()->saving().take_file(file, text);
    front = canvas->canvas_scene();
    if (then) then(canvas);
  }
  bool check_debugpy_started() override { return debugger.check_debugpy_started(); }
  void breakpoints_changed(CanvasScene& scene) override { debugger.breakpoints_changed(scene); }

  CanvasScene& open(const QString& name) {
    open_py_file(path(name), {});
    return *front;
  }
  static void set_breakpoint(CanvasScene& scene, int line) {
    scene.posline = scene.document().get_item_line_by_lineno_in_pyfile(line);
    scene.breakpoints().set_breakpoint();
  }
  void debug() {
    debugger.debug_current_file();
    QTRY_VERIFY(has_line(connected));
  }
  // The line at which the program waits, by file and number.
  QString pause() {
    for (const auto& canvas : canvases_)
      if (const LinePtr& line = canvas->canvas_scene()->breakpoints().pause_line)
        return QFileInfo(canvas->widget_file_path).fileName() + ':' +
               QString::number(line->codelineno_with_comment());
    return {};
  }
  void write_line(const QString& line) {
    if (!shown.isEmpty() && !shown.endsWith('\n')) shown += '\n';
    shown += line + '\n';
  }
  QStringList lines() const { return shown.split('\n', Qt::SkipEmptyParts); }
  bool has_line(const QString& line) const { return lines().contains(line); }

  const QTemporaryDir folder;
  CanvasScene* front = nullptr;
  QString shown;            // what the panel would have
  bool has_failed = false;  // and in the colour for errors
  JsonArray scopes;
  QHash<int, JsonArray> variables;
  ScraperSupport scrapers;
  Debugger debugger{*this, scrapers};

 private:
  std::vector<std::unique_ptr<CanvasWidget>> canvases_;
};

const QByteArray mark = "DROMBLE_DEBUGGER_TEST";

// The program, the debug server and whatever else they have started.
int processes_left() {
  int count = 0;
  for (const QString& process : QDir("/proc").entryList(QDir::Dirs))
    count += read_file("/proc/" + process + "/environ")
                 .value_or(QByteArray())
                 .contains(mark + '=' + qgetenv(mark));
  return count;
}

}  // namespace

class DebuggerTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    qputenv("PATH", "/usr/bin:" + qgetenv("PATH"));  // others may be without the debug server
    qputenv(mark, QByteArray::number(QCoreApplication::applicationPid()));
  }

  // A server whose visitor goes at the wrong moment waits for ten seconds.
  void cleanup() { QTRY_COMPARE_WITH_TIMEOUT(processes_left(), 0, 20'000); }

  void a_program_is_led_through_two_files() {
    Project project(
        {{"main.py", "import helper\n\nprint(helper.double(4))\nprint('end')\n"},
         {"helper.py", "def double(number):\n    result = 2 * number\n    return result\n"}});
    CanvasScene& main = project.open("main.py");
    Debugger& debugger = project.debugger;
    project.debug();
    CanvasScene& helper = project.open("helper.py");
    Project::set_breakpoint(helper, 2);
    QCOMPARE(debugger.start_debugging_run(), UiText());
    QTRY_COMPARE(project.pause(), "helper.py:2");
    QTRY_VERIFY(project.has_line("int number = 4"));
    QCOMPARE(debugger.step_over(), UiText());
    QTRY_COMPARE(project.pause(), "helper.py:3");
    QCOMPARE(debugger.step_out(), UiText());
    QTRY_COMPARE(project.pause(), "main.py:3");
    QCOMPARE(project.front, &main);
    Project::set_breakpoint(main, 4);
    QCOMPARE(debugger.continue_execution(), UiText());
    QTRY_COMPARE(project.pause(), "main.py:4");
    debugger.continue_execution();
    QTRY_VERIFY(project.has_line("[Finished, exit code 0]"));
    QVERIFY(project.has_line("8"));
    QCOMPARE(project.pause(), "");
  }

  void a_file_can_get_another_name_while_the_program_waits() {
    Project project({{"main.py", "a = 1\nb = 2\nc = 3\n"}});
    CanvasScene& main = project.open("main.py");
    project.debug();
    Project::set_breakpoint(main, 1);
    Project::set_breakpoint(main, 3);
    project.debugger.start_debugging_run();
    QTRY_COMPARE(project.pause(), "main.py:1");
    for (const auto& [from, to] : {std::pair("main.py", "first.py"), {"first.py", "second.py"}}) {
      QVERIFY(QFile::rename(project.path(from), project.path(to)));
      main.saving().follow_file(project.path(to));
      project.debugger.moves.add(project.path(from), project.path(to));
    }
    project.debugger.step_over();
    QTRY_COMPARE(project.pause(), "second.py:2");
    project.debugger.clear_all_breakpoints();
    project.debugger.continue_execution();
    QTRY_VERIFY(project.has_line("[Finished, exit code 0]"));
  }

  void a_program_runs_through_data() {
    QTest::addColumn<QByteArray>("program");
    QTest::addColumn<QStringList>("output");
    QTest::newRow("ends at once") << QByteArray("print('é', '<b>x</b>')\n")
                                  << QStringList{"é <b>x</b>", "[Finished, exit code 0]"};
    QTest::newRow("fails") << QByteArray("raise SystemExit(3)\n")
                           << QStringList{"[Finished, exit code 3]"};
    QTest::newRow("wrong syntax") << QByteArray("x = = 1\n")
                                  << QStringList{"SyntaxError: invalid syntax",
                                                 "[Finished, exit code 1]"};
    QTest::newRow("processes") << QByteArray(
                                      "import multiprocessing, subprocess, sys\n"
                                      "def double(x): return 2 * x\n"
                                      "if __name__ == '__main__':\n"
                                      "    with multiprocessing.get_context('spawn').Pool(2) as "
                                      "pool:\n"
                                      "        print(pool.map(double, [1, 2]))\n"
                                      "    subprocess.run([sys.executable, '-c', 'print(7)'])\n")
                               << QStringList{"[2, 4]", "7", "[Finished, exit code 0]"};
    QTest::newRow("copies of itself")
        << QByteArray(
               "import multiprocessing, os, threading\n"
               "def square(x):\n"
               "    return x * x\n"
               "if __name__ == '__main__':\n"
               "    with multiprocessing.get_context('fork').Pool(2) as pool:\n"
               "        print(pool.map(square, [1, 2]))\n"
               "    if os.fork() == 0:\n"
               "        thread = threading.Thread(target=square, args=[3])\n"
               "        thread.start()\n"
               "        thread.join()\n"
               "        raise SystemExit(print('child'))\n"
               "    os.wait()\n")
        << QStringList{"[1, 4]", "child",
                       "The program has made a copy of itself (a forked process). Breakpoints stop "
                       "only the program, not its copies.",
                       "[Finished, exit code 0]"};
    QTest::newRow("asks") << QByteArray(
                                 "import os\nname = input('Who? ')\n"
                                 "print('Hello', name, os.path.exists('program.py'))\n")
                          << QStringList{"Who? Ann", "Hello Ann True", "[Finished, exit code 0]"};
  }
  void a_program_runs_through() {
    QFETCH(QByteArray, program);
    QFETCH(QStringList, output);
    Project project({{"program.py", program}});
    CanvasScene& scene = project.open("program.py");
    project.debug();
    if (program.contains("fork")) Project::set_breakpoint(scene, 3);
    project.debugger.start_debugging_run();
    if (program.contains("input")) {
      QTRY_VERIFY(project.shown.endsWith("Who? "));
      project.debugger.send_command("Ann");
    }
    QTRY_VERIFY_WITH_TIMEOUT(project.lines().last().startsWith("[Finished"), 20'000);
    for (const QString& line : output) QCOMPARE(project.lines().count(line), 1);
    QCOMPARE(project.has_failed, !output.last().endsWith(" 0]"));
    QVERIFY(project.debugger.check_debugpy_started());  // for the breakpoints of the next run
  }

  void a_program_prints_what_it_prints_without_the_debugger_data() {
    QTest::addColumn<QHash<QString, QByteArray>>("files");
    QTest::addColumn<QStringList>("command");  // the last part is a file or a package
    const QByteArray own = "own = __name__\n";
    QTest::newRow("files named like modules of Python and of the debug server")
        << QHash<QString, QByteArray>{{"copy.py", own},
                                      {"debugpy.py", own},
                                      {"json.py", own},
                                      {"queue.py", own},
                                      {"socket.py", own},
                                      {"types.py", own},
                                      {"main.py",
                                       "import copy, debugpy, json, queue, socket, sys, types\n"
                                       "for module in copy, debugpy, json, queue, socket, types:\n"
                                       "    print(getattr(module, 'own', None), sys.argv)\n"}}
        << QStringList{"main.py"};
    QTest::newRow("the program of a package")
        << QHash<QString, QByteArray>{{"app/__init__.py", ""},
                                      {"app/core.py", own},
                                      {"app/__main__.py",
                                       "from . import core\n"
                                       "import sys\n"
                                       "print(core.own, __name__, sys.argv, 1 / 0)\n"}}
        << QStringList{"-m", "app"};
    QTest::newRow("errors")
        << QHash<QString, QByteArray>{{"main.py",
                                       "import traceback\n"
                                       "try:\n"
                                       "    traceback.print_stack()\n"
                                       "    [].pop()\n"
                                       "except IndexError as error:\n"
                                       "    raise ValueError('boom') from error\n"}}
        << QStringList{"main.py"};
    QTest::newRow("errors in a thread")
        << QHash<QString, QByteArray>{{"main.py",
                                       "import threading\n"
                                       "def fail():\n"
                                       "    return 1 / 0\n"
                                       "thread = threading.Thread(target=fail)\n"
                                       "thread.start()\n"
                                       "thread.join()\n"}}
        << QStringList{"main.py"};
    QTest::newRow("wrong syntax") << QHash<QString, QByteArray>{{"main.py", "\n\nx = = 1\n"}}
                                  << QStringList{"main.py"};
  }
  void a_program_prints_what_it_prints_without_the_debugger() {
    using Files = QHash<QString, QByteArray>;
    QFETCH(Files, files);
    QFETCH(QStringList, command);
    QString printed;
    Project project(files);
    const QString name = command.last() == "app" ? "app/__main__.py" : command.last();
    QProcess plain;
    plain.setProcessChannelMode(QProcess::MergedChannels);
    plain.setWorkingDirectory(project.folder.path());
    if (command.size() == 1) command = {project.path(name)};
    plain.start("python3", command);
    QVERIFY(plain.waitForFinished());

    connect(&project.debugger, &Debugger::printed, this,
            [&printed](const PrintedText& text) { append_printed(printed, text.text()); });
    Project::set_breakpoint(project.open(name), 3);
    project.debug();
    project.debugger.start_debugging_run();
    if (!files[name].contains("= =")) {
      QTRY_COMPARE(project.pause(), QFileInfo(name).fileName() + ":3");
      project.debugger.send_command("6 * 7");
      QTRY_VERIFY(project.has_line("42"));
      project.front->breakpoints().clear_all_breakpoints();
      project.debugger.continue_execution();
    }
    QTRY_VERIFY(project.lines().last().startsWith("[Finished"));
    QCOMPARE(printed, QString::fromUtf8(plain.readAll()));
  }

  void a_password_is_not_shown() {
    Project project({{"program.py",
                      "import getpass\nprint(len(getpass.getpass('Key: ')), input('Name: '))\n"}});
    project.open("program.py");
    project.debug();
    project.debugger.start_debugging_run();
    QTRY_VERIFY(project.shown.endsWith("Key: "));
    project.debugger.send_command("sesame");
    QTRY_VERIFY(project.shown.endsWith("Key: \nName: "));
    project.debugger.send_command("Ann");
    QTRY_VERIFY(project.shown.contains("Name: Ann\n6 Ann\n"));
  }

  void a_scraper_gets_its_browser_and_its_answers() {
    Project project({{"program.py",
                      "print('ide query show: page 1')\n"
                      "print('IDE ask for block check')\n"
                      "print('heard', input())\n"}});
    std::function<void(const Result<>&)> opened;
    project.scrapers = {.scraper_folder = project.folder.path(),
                        .open_browser = [&opened](const auto& done) { opened = done; },
                        .blocked_reason = [](const auto&, const auto&) -> std::optional<QString> {
                          return "captcha";
                        }};
    const QSignalSpy top_texts(&project.debugger, &Debugger::top_text_told);
    project.open("program.py");
    project.debugger.debug_current_file();
    QTRY_VERIFY(opened);
    std::exchange(opened, nullptr)(Error{{"None is installed.", "未安装。"}});
    QVERIFY(project.has_line("None is installed."));
    QCOMPARE(project.debugger.state(), DebugSession::State::Over);

    project.debugger.restart_debug();
    QTRY_VERIFY(opened);
    opened({});
    QTRY_VERIFY(project.has_line(connected));
    project.debugger.start_debugging_run();
    QTRY_VERIFY(project.has_line("heard Blocked: captcha"));
    QCOMPARE(top_texts, QList({QVariantList{"page 1"}}));
    project.debugger.close_process();
    QCOMPARE(top_texts.last(), QVariantList{""});
  }

  void a_program_that_becomes_another_one_runs_past_breakpoints() {
    Project project({{"program.py",
                      "import os, sys\n"
                      "os.execv(sys.executable, [sys.executable, '-c', 'input()'])\n"}});
    project.open("program.py");
    project.debug();
    project.debugger.start_debugging_run();
    QTRY_VERIFY(project.lines().last().endsWith("it runs past all breakpoints."));
    project.debugger.send_command("");
    QTRY_COMPARE(project.lines().last(), "[Finished, exit code 0]");
  }

  void a_breakpoint_stands_where_the_program_stops() {
    Project project({{"program.py", "first = 1\n# a comment\n\nsecond = 2\n"}});
    CanvasScene& scene = project.open("program.py");
    project.debug();
    Project::set_breakpoint(scene, 3);
    Project::set_breakpoint(scene, 4);
    project.debugger.start_debugging_run();
    QTRY_COMPARE(project.pause(), "program.py:1");
    QCOMPARE(scene.breakpoints().breakpoint_linenos(), QList({1, 4}));
  }

  void only_the_debugged_program_is_listened_to() {
    DapConnection connection;
    const QSignalSpy connected(&connection, &DapConnection::connected);
    const QSignalSpy events(&connection, &DapConnection::event_told);
    const int port = connection.wait_for_server("secret");
    for (const QByteArray token : {"other", "secret"}) {
      QTcpSocket caller;
      caller.connectToHost(QHostAddress::LocalHost, quint16(port));
      QTRY_VERIFY(caller.bytesAvailable() > 0);
      const QByteArray question = caller.readAll();
      QVERIFY(!question.contains("secret"));
      const Json request = parse_json(question.mid(question.indexOf('{'))).value_or(Json());
      const auto say = [&caller](const JsonObject& message) {
        const QByteArray text = json_text(message).toUtf8();
        caller.write("Content-Length: " + QByteArray::number(text.size()) + "\r\n\r\n" + text);
      };
      say({{"type", "event"}, {"event", "initialized"}});
      say({{"type", "response"},
           {"request_seq", request["seq"]},
           {"body", JsonObject{{"clientAccessToken", token.constData()}}}});
      if (token == "other") QTRY_COMPARE(caller.state(), QAbstractSocket::UnconnectedState);
      if (token == "secret") QTRY_COMPARE(connected.size(), 1);
    }
    QVERIFY(events.isEmpty());
  }

  void nobody_can_break_the_line_to_the_debugged_program_data() {
    QTest::addColumn<QByteArray>("nonsense");
    QTest::newRow("a length below 0") << QByteArray("Content-Length: -9\r\n\r\n{}");
    QTest::newRow("one that no memory has")
        << QByteArray("Content-Length: 9223372036854775807\r\n\r\n{}");
    QTest::newRow("no length at all") << QByteArray(2'000'000, 'a');
  }

  void nobody_can_break_the_line_to_the_debugged_program() {
    QFETCH(QByteArray, nonsense);
    DapConnection connection;
    const int port = connection.wait_for_server("secret");
    QTcpSocket caller;
    caller.connectToHost(QHostAddress::LocalHost, quint16(port));
    QTRY_VERIFY(caller.bytesAvailable() > 0);
    caller.write(nonsense);
    QTRY_COMPARE(caller.state(), QAbstractSocket::UnconnectedState);
    QTcpSocket next_caller;
    next_caller.connectToHost(QHostAddress::LocalHost, quint16(port));
    QTRY_VERIFY(next_caller.bytesAvailable() > 0);
  }

  void a_worker_is_stepped_while_others_wait() {
    Project project({{"program.py",
                      "import threading\n"
                      "def work(number):\n"
                      "    half = number // 2\n"
                      "    return half\n"
                      "worker = threading.Thread(target=work, args=[8])\n"
                      "worker.start()\n"
                      "worker.join()\n"}});
    Project::set_breakpoint(project.open("program.py"), 3);
    project.debug();
    project.debugger.start_debugging_run();
    QTRY_COMPARE(project.pause(), "program.py:3");
    QTRY_VERIFY(project.has_line("int number = 8"));
    project.debugger.step_over();
    QTRY_COMPARE(project.pause(), "program.py:4");
    QTRY_VERIFY(project.has_line("int half = 4"));
  }

  void a_breakpoint_can_be_set_while_the_program_runs() {
    Project project({{"program.py", "number = 7\nprint('ready')\nwhile True:\n    number += 0\n"}});
    CanvasScene& scene = project.open("program.py");
    project.debug();
    project.debugger.start_debugging_run();
    QTRY_VERIFY(project.has_line("ready"));
    Project::set_breakpoint(scene, 4);
    QTRY_COMPARE(project.pause(), "program.py:4");
    QTRY_VERIFY(project.has_line("int number = 7"));
    project.debugger.send_command("number");
    QTRY_VERIFY(project.has_line("7"));
    QCOMPARE(project.lines().count("int number = 7"), 1);  // the module's variables are one scope
  }

  void expressions_are_evaluated_where_the_program_waits() {
    Project project({{"program.py",
                      "users_list, long = [{'name': 'Ann'}, 5], 'y' * 70000\n"
                      "def double(number):\n"
                      "    return 2 * number\n"
                      "print(double(21))\n"}});
    Project::set_breakpoint(project.open("program.py"), 3);
    project.debug();
    Debugger& debugger = project.debugger;
    debugger.start_debugging_run();
    QTRY_VERIFY(project.has_line("int 1 = 5"));  // of the list
    QVERIFY(project.has_line("str long = '" + QString(999, 'y') + "..."));
    QCOMPARE(project.scopes.size(), 2);
    const int locals = int(project.scopes[0]["variablesReference"].to_integer());

    debugger.send_command("number + 1");
    QTRY_VERIFY(project.has_line("22"));
    debugger.send_command("missing");
    const QString error =
        "File \"<string>\", line 1, in <module>\nNameError: name 'missing' is not ";
    QTRY_VERIFY(project.shown.contains("\nmissing\n" + error));
    debugger.send_command("number = 4");
    debugger.get_variables(locals);
    QTRY_COMPARE(project.variables[locals][0]["value"].to_string(), "4");
    debugger.continue_execution();
    QTRY_VERIFY(project.has_line("8"));
  }

  void what_is_edited_counts() {
    Project project({{"program.py", "first = 1\nsecond = 2\nthird = 3\n"}});
    CanvasScene& scene = project.open("program.py");
    const auto insert = [&scene](const QString& text) {
      scene.undo().record(SceneUndo::Kind::change_items_all_scope, [&] {
        scene.document().insert_line(0, std::make_shared<CodeLine>(text));
      });
    };
    project.debug();
    Project::set_breakpoint(scene, 2);
    insert("print('new')");
    project.debugger.start_debugging_run();
    QTRY_COMPARE(project.pause(), "program.py:3");
    QVERIFY(project.has_line("new"));
    insert("late = 0");
    QCOMPARE(project.pause(), "program.py:4");
    project.debugger.step_over();
    QTRY_COMPARE(project.pause(), "program.py:5");

    project.shown.clear();
    project.debugger.restart_debug();
    QTRY_VERIFY(project.has_line(connected));
    project.debugger.start_debugging_run();
    QTRY_COMPARE(project.pause(), "program.py:4");
  }

  void a_restart_keeps_the_breakpoints_and_the_exit_takes_them() {
    Project project({{"program.py",  // has something that only one can have, and lets it go late
                      "import signal, socket, sys, time\n"
                      "signal.signal(signal.SIGTERM, lambda *_: (time.sleep(0.3), sys.exit()))\n"
                      "place = socket.socket(socket.AF_UNIX)\n"
                      "place.bind('\\0' + __file__)\n"
                      "print('ready')\n"}});
    CanvasScene& scene = project.open("program.py");
    Project::set_breakpoint(scene, 5);
    project.debug();
    Debugger& debugger = project.debugger;
    for (int round = 0; round < 2; ++round) {
      debugger.start_debugging_run();
      QTRY_COMPARE(project.pause(), "program.py:5");
      QCOMPARE(debugger.start_debugging_run().english, "Running Yet.");
      debugger.debug_current_file();
      QCOMPARE(project.lines().last(), "Debugging yet.");
      project.shown.clear();
      if (round == 0) debugger.restart_debug();
      if (round == 0) QTRY_VERIFY(project.has_line(connected));
    }
    debugger.close_process();
    QCOMPARE(project.pause(), "");
    QCOMPARE(scene.breakpoints().breakpoint_lines, QList<LinePtr>());
    QVERIFY(!debugger.check_debugpy_started());
    QTRY_VERIFY(project.has_line("[Stopped]"));
  }

  void nothing_runs_on_after_an_early_exit() {
    Project project({{"program.py", "a = 1\n"}});
    project.open("program.py");
    for (const bool has_process : {false, true, true}) {
      project.debugger.debug_current_file();
      // Asked once more, it may just become another program and have no environment.
      bool was_seen = !has_process;
      QTRY_VERIFY_WITH_TIMEOUT(was_seen = was_seen || processes_left() > 0, 20'000);
      project.debugger.close_process();
      QTRY_COMPARE_WITH_TIMEOUT(processes_left(), 0, 20'000);
    }
    project.debug();
    project.debugger.wait_for_program();
    QCOMPARE(processes_left(), 0);
  }

  void the_window_never_waits_for_what_ends_slowly() {
    Project project({{"program.py",
                      "import signal, subprocess\n"
                      "signal.signal(signal.SIGTERM, signal.SIG_IGN)\n"
                      "child = subprocess.Popen(['sleep', '100'])\n"
                      "signal.signal(signal.SIGTERM, signal.SIG_DFL)\n"
                      "print('ready')\n"
                      "child.wait()\n"}});
    project.open("program.py");
    project.debug();
    project.debugger.start_debugging_run();
    QTRY_VERIFY(project.has_line("ready"));
    project.debugger.close_process();
    qint64 longest = 0;
    while (processes_left() > 0) {
      QElapsedTimer timer;
      timer.start();
      QCoreApplication::processEvents();
      longest = std::max(longest, timer.elapsed());
    }
    QVERIFY(longest < 1000);
  }

  void an_interpreter_without_the_server_says_so() {
    Project project(
        {{"program.py", "a = 1\n"}, {"pyvenv.cfg", "include-system-site-packages = false\n"}});
    project.open("program.py");
    QVERIFY(QFile::link("/usr/bin/python3", project.path("python3")));
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", project.folder.path().toUtf8() + ':' + path);
    project.debugger.debug_current_file();
    QTRY_VERIFY(project.lines().last().startsWith("[Finished"));
    QVERIFY(project.lines().filter("apt install python3-debugpy").size() == 1);
    qputenv("PATH", path);
  }
};

const AddTest<DebuggerTest> add("debugger_test");

#include "debugger_test.moc"
