#include <QApplication>
#include <QElapsedTimer>
#include <QMainWindow>
#include <cstdio>

#include "bench.h"
#include "run/console_dock.h"
#include "shell/theme.h"

namespace {

ConsoleOutputDock& shown_console() {
  static const UserSettings settings;
  apply_theme(*qApp);
  auto* window = new QMainWindow;
  auto* console = new ConsoleOutputDock(settings, "console output window");
  window->addDockWidget(Qt::BottomDockWidgetArea, console);
  window->resize(1920, 1080);
  window->show();
  return *console;
}

// With all rounds these are 100 MB. No frame may come later than by 50 ms.
void print_5_megabytes() {
  static ConsoleOutputDock& console = shown_console();
  bool is_done = false;
  QObject context;
  QObject::connect(&console, &ConsoleOutputDock::command_finished, &context,
                   [&is_done] { is_done = true; });
  console.execute_command("yes 'A line as long as programs print them.' | head -c 5000000");
  while (!is_done) {
    QElapsedTimer turn;
    turn.start();
    QCoreApplication::processEvents();
    if (turn.elapsed() <= 50) continue;
    std::printf("The console held up the window for %lld ms.\n", turn.elapsed());
    std::exit(1);
  }
}

const AddBenchmark console({.name = "run/5 MB in the console", .work = print_5_megabytes});

}  // namespace
