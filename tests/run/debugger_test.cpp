#include "run/debugger.h"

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
      if (!write_file(path(name), text)) qFatal("no test file");
    const auto write_line = [this](const QString& line) { this->write_line(line); };
    QObject::connect(&debugger, &Debugger::noted, write_line);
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
  QString shown;  // what the panel would have
  JsonArray scopes;
  QHash<int, JsonArray> variables;
  Debugger debugger{*this};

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
    QTest::newRow("asks") << QByteArray(
                                 "import os\nname = input('Who? ')\n"
                                 "print('Hello', name, os.path.exists('program.py'))\n")
                          << QStringList{"Who? Ann", "Hello Ann True", "[Finished, exit code 0]"};
  }
  void a_program_runs_through() {
    QFETCH(QByteArray, program);
    QFETCH(QStringList, output);
    Project project({{"program.py", program}});
    project.open("program.py");
    project.debug();
    project.debugger.start_debugging_run();
    if (program.contains("input")) {
      QTRY_VERIFY(project.shown.endsWith("Who? "));
      project.debugger.send_command("Ann");
    }
    QTRY_VERIFY_WITH_TIMEOUT(project.lines().last().startsWith("[Finished"), 20'000);
    for (const QString& line : output) QVERIFY2(project.has_line(line), qPrintable(line));
    QVERIFY(project.debugger.check_debugpy_started());  // for the breakpoints of the next run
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
                      "users_list = [{'name': 'Ann'}, 5]\n"
                      "def double(number):\n"
                      "    return 2 * number\n"
                      "print(double(21))\n"}});
    Project::set_breakpoint(project.open("program.py"), 3);
    project.debug();
    Debugger& debugger = project.debugger;
    debugger.start_debugging_run();
    QTRY_VERIFY(project.has_line("int 1 = 5"));  // of the list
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

  // Also while the server comes up, which has a process of its own.
  void nothing_runs_on_after_an_early_exit() {
    Project project({{"program.py", "a = 1\n"}});
    project.open("program.py");
    for (const int processes : {0, 1, 2, 2, 2}) {
      project.debugger.debug_current_file();
      QTRY_VERIFY_WITH_TIMEOUT(processes_left() >= processes, 20'000);
      project.debugger.close_process();
      QTRY_COMPARE_WITH_TIMEOUT(processes_left(), 0, 20'000);
    }
    project.debugger.debug_current_file();
    QTRY_VERIFY_WITH_TIMEOUT(processes_left() >= 2, 20'000);
    project.debugger.wait_for_program();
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
    Project project({{"program.py", "a = 1\n"}});
    project.open("program.py");
    const QString python = project.path("python3");
    QVERIFY(write_file(python, "#!/bin/sh\nexec /usr/bin/python3 -S \"$@\"\n"));
    QFile::setPermissions(python, QFile::ReadOwner | QFile::ExeOwner);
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
