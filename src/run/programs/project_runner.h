#pragma once

#include "run/processes/child_program.h"
#include "run/processes/delayed_start.h"
#include "run/processes/scraper_support.h"
#include "run/processes/trace_folder.h"
#include "run/programs/file_moves.h"
#include "run/programs/run_trace.h"

class ConsoleOutputDock;

// Runs the user's programs, each traced, and shows in the console what they print.
class ProjectRunner : public QObject {
  Q_OBJECT
 public:
  // The console is made when it is needed.
  ProjectRunner(CanvasHost& host, const std::function<ConsoleOutputDock&()>& console);

  RunTrace trace;
  ScraperSupport scrapers;  // while it is empty, no program needs a browser
  FileMoves moves;          // for the links in the console
  // From the wish to run something until the user leaves it, also when it has ended by itself: the
  // console still shows it.
  bool in_running_program = false;

  bool is_running() const { return running_program(); }

  void run_folder_project();
  void run_current_file_project();
  void select_and_run_other_py_project();
  // The file becomes the one in which faults are looked for; without one, that file runs again.
  void try_run_python_project(const QString& file_path = {});

  // To the program started last. False when none runs.
  bool write_line(const QString& line);
  void close_input();

  // Ends all that the console shows, commands as well.
  void stop();
  // Asks all programs to end; who does not is killed.
  void close_processes();
  // Until nothing runs any more; for the end of the window.
  void wait_for_programs();
  void print_trace_record();
  // From a link in the console.
  void open_file_at_line(const QUrl& link);

 signals:
  // To whom write_line() goes now; empty when none runs.
  void running_changed(const QString& file_name);
  // What write_line() gets next is one, or no longer.
  void password_wanted(bool is_wanted);
  // A program has started that tells values, follows paths, or both.
  void traced(bool has_values, bool has_paths);
  // A program wants to show this over everything; empty when the user leaves the program.
  void top_text_told(const QString& text);
  // The user wants to stop this program; empty when none runs.
  void stop_wanted(const QString& file);
  // The agent waits for what the run has told.
  void upload_debug_result_Signal();

 private:
  struct Start {
    QString file;
    QString folder = {};  // the working folder; that of the file when empty
    bool is_for_agent = false;
  };
  struct Preparation {
    DebugAgentState agent = {};  // for which the run is prepared
    QString interpreter = {};
    PreparedTrace trace = {};
    std::shared_ptr<const TraceFolder> folder = {};
    UiText problem = {};  // the program can't run, or not traced
    bool needs_browser = false;
  };
  static Preparation prepare(const TraceWishes& wishes, const QString& scraper_folder);

  void run_python_project(const Start& start);
  void choose_file(const QString& working_folder);
  void open_browser(const Start& start, const Preparation& preparation);
  void start_program(const Start& start, const Preparation& preparation);
  void tell_traced(const JsonObject& settings);
  void follow(ChildProgram* program, const Start& start,
              const std::shared_ptr<const TraceFolder>& folder);
  void finish(const ChildProgram& program, const Start& start, int exit_code, int signal);
  void write_note(const UiText& note) const;
  void refuse(const UiText& reason);
  QString working_file() const;
  ChildProgram* running_program() const;
  void tell_running();

  CanvasHost& host_;
  const std::function<ConsoleOutputDock&()> console_;
  DelayedStart delayed_start_;
  int start_number_ = 0;
  QPointer<ChildProgram> last_program_;  // which the records are about
};

// The interpreter of the user's programs, by the name under which it was found: a virtual
// environment is known by it. Empty when there is none.
QString get_python_executable();
UiText no_interpreter_text();
UiText no_python_file_text();
