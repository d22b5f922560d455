#include <QApplication>
#include <QElapsedTimer>
#include <QMainWindow>
#include <cstdio>

#include "bench.h"
#include "run/console/console_dock.h"
#include "run/processes/child_program.h"
#include "shell/look/theme.h"

namespace {

constexpr int most_ms_in_a_row = 50;
constexpr int most_megabytes = 50;

ConsoleText& shown_console() {
  static const UserSettings settings;
  apply_theme(*qApp);
  auto* window = new QMainWindow;
  auto* dock = new ConsoleOutputDock(settings, "console output window");
  window->addDockWidget(Qt::BottomDockWidgetArea, dock);
  window->resize(1920, 1080);
  window->show();
  QCoreApplication::processEvents();
  return *dock->console_output;
}

void require(int figure, int at_most, const char* what) {
  if (figure <= at_most) return;
  std::printf("%s: %d, at most %d\n", what, figure, at_most);
  std::exit(1);
}

// Shows in the console what a command prints, in a window that has to stay alive.
void run_in_console(const QString& command) {
  static ConsoleText& console = shown_console();
  static const double megabytes_before = resident_megabytes();
  bool is_done = false;
  auto* program = new ChildProgram(qApp);
  QObject::connect(program, &ChildProgram::printed, &console,
                   [](const ProgramOutput& output) { console.write(output.text); });
  QObject::connect(program, &ChildProgram::finished, &console, [&is_done] { is_done = true; });
  program->start({.program = "/bin/sh", .arguments = {"-c", command}});
  while (!is_done) {
    QElapsedTimer turn;
    turn.start();
    QCoreApplication::processEvents();
    require(int(turn.elapsed()), most_ms_in_a_row, "Milliseconds in which the window stood still");
    require(int(resident_megabytes() - megabytes_before), most_megabytes,
            "Megabytes for the console");
  }
}

const AddBenchmark output({.name = "run/100 MB of output", .work = [] {
                             run_in_console("yes 'As long as most lines are.' | head -c 100000000");
                           }});

// A tenth of two million: there are many rounds.
const QString print_lines =
    "unset PYTHONUNBUFFERED; python3 -c 'import sys\n"
    "sys.stdout.reconfigure(line_buffering=True)\n"
    "for i in range(200000): print(i)'";

const AddBenchmark lines(
    {.name = "run/200,000 lines",
     .work = [] { run_in_console(print_lines); },
     .reference_name = "printed into cat",
     .reference =
         [] {
           QProcess::execute("/bin/sh", {"-c", "(" + print_lines + ") | cat > /dev/null"});
         },
     .at_most = 1.3});

}  // namespace
