#include "run/programs/project_runner.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QStandardPaths>

#include "base/background.h"
#include "base/paths.h"
#include "base/system_opener.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "canvas/search/scene_navigation.h"
#include "run/console/console_dock.h"
#include "run/console/console_links.h"

QString get_python_executable() {
  const QString python3 = QStandardPaths::findExecutable("python3");
  return python3.isEmpty() ? QStandardPaths::findExecutable("python") : python3;
}

UiText no_python_file_text() {
  return ui_text("No Python file to run.", "没有可以运行的Python文件。");
}

UiText no_interpreter_text() {
  return ui_text("No Python interpreter found. Install python3 and start the program again.",
                 "没有找到Python解释器，请安装python3后重新启动。");
}

ProjectRunner::ProjectRunner(CanvasHost& host, const std::function<ConsoleOutputDock&()>& console)
    : trace(host), host_(host), console_(console), delayed_start_(host, *this) {}

void ProjectRunner::run_folder_project() {
  in_running_program = true;
  const QString folder = host_.state.folder_path;
  const auto find_file = [folder, working = working_file()] {
    for (const char* name : {"/main.py", "/__main__.py"})
      if (QFileInfo(folder + name).isFile()) return folder + name;
    return is_path_inside_folder(folder, working) ? working : QString();
  };
  in_background(this, find_file, [this, folder, number = ++start_number_](const QString& file) {
    if (number != start_number_) return;  // something else has been started, or all stopped
    file.isEmpty() ? choose_file(folder) : run_python_project({file, folder});
  });
}

void ProjectRunner::run_current_file_project() { run_python_project({working_file()}); }

void ProjectRunner::select_and_run_other_py_project() { choose_file({}); }

void ProjectRunner::try_run_python_project(const QString& file_path) {
  if (!file_path.isEmpty()) trace.targets.trace_target_file = file_path;
  run_python_project({trace.targets.trace_target_file, {}, file_path.isEmpty()});
}

void ProjectRunner::choose_file(const QString& working_folder) {
  auto* dialog =
      new QFileDialog(host_.window(), ui_text("Open File", "打开文件").in(host_.state.language),
                      host_.state.folder_path, "Python (*.py)");
  dialog->setFileMode(QFileDialog::ExistingFile);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  connect(dialog, &QFileDialog::fileSelected, this, [=, this](const QString& file) {
    run_python_project({file, working_folder});
  });
  connect(dialog, &QFileDialog::rejected, this, [this] { in_running_program = running_program(); });
  dialog->open();
}

QString ProjectRunner::working_file() const {
  const CanvasScene* scene = host_.get_non_folder_the_last_paint_scene();
  return scene ? scene->pyfile_path : QString();
}

ChildProgram* ProjectRunner::running_program() const {
  const auto programs = findChildren<ChildProgram*>();
  const auto last = std::find_if(programs.rbegin(), programs.rend(),
                                 [](const ChildProgram* program) { return program->is_running(); });
  return last == programs.rend() ? nullptr : *last;
}

void ProjectRunner::tell_running() {
  const ChildProgram* program = running_program();
  emit running_changed(program ? QFileInfo(program->objectName()).fileName() : QString());
  emit password_wanted(program && program->awaits_password());
}

// One after the other: what the canvases hold goes to the disk, the same program ends if it still
// runs, the browser opens if this one needs it, and then it begins. A further start in the meantime
// takes its place.
void ProjectRunner::run_python_project(const Start& start) {
  in_running_program = true;
  ++start_number_;
  for (ChildProgram* program : findChildren<ChildProgram*>())
    if (program->objectName() == start.file) program->end();
  delayed_start_.begin([this, start] {
    const auto work = [wishes = trace.wishes_for(start.file), folder = scrapers.scraper_folder] {
      return prepare(wishes, folder);
    };
    in_background(this, work,
                  [this, start, number = start_number_](const Preparation& preparation) {
                    if (number != start_number_) return;
                    preparation.needs_browser ? open_browser(start, preparation)
                                              : start_program(start, preparation);
                  });
  });
}

ProjectRunner::Preparation ProjectRunner::prepare(const TraceWishes& wishes,
                                                  const QString& scraper_folder) {
  if (!QFileInfo(wishes.file).isFile()) return {.problem = no_python_file_text()};
  Preparation preparation{.agent = wishes.agent, .interpreter = get_python_executable()};
  if (preparation.interpreter.isEmpty()) return {.problem = no_interpreter_text()};
  preparation.needs_browser = needs_browser(wishes.file, scraper_folder);
  preparation.trace = prepare_trace(wishes);
  const auto folder = TraceFolder::make(preparation.trace.settings);
  if (folder)
    preparation.folder = *folder;
  else
    preparation.problem = {"Running without tracing: " + folder.error().english,
                           "未追踪运行: " + folder.error().chinese};
  return preparation;
}

void ProjectRunner::write_note(const UiText& note) const {
  console_().console_output->write_note(note.in(host_.state.language));
}

void ProjectRunner::refuse(const UiText& reason) {
  write_note(reason);
  host_.show_message(host_.window(), reason);
  in_running_program = running_program();
}

void ProjectRunner::open_browser(const Start& start, const Preparation& preparation) {
  const auto go_on = [=, this, guard = QPointer(this),
                      number = start_number_](const Result<>& opened) {
    if (!guard || number != start_number_) return;
    if (opened) return start_program(start, preparation);
    in_running_program = running_program();
    if (opened.error().english.isEmpty()) return;  // the user has given up
    console_().show();                             // a toast is soon gone
    refuse(opened.error());
  };
  scrapers.open_browser(go_on);
}

void ProjectRunner::start_program(const Start& start, const Preparation& preparation) {
  if (preparation.interpreter.isEmpty()) return refuse(preparation.problem);
  // Meanwhile the agent has asked for a run, or for another one.
  if (preparation.agent != trace.agent) return run_python_project(start);
  ConsoleOutputDock& console = console_();
  console.console_output->clear_content();
  console.show();
  if (preparation.problem != UiText()) write_note(preparation.problem);
  for (const UiText& failure : preparation.trace.failures) write_note(failure);
  trace.begin(preparation.trace);
  moves.program_begins();

  last_program_ = new ChildProgram(this);
  last_program_->setObjectName(start.file);
  follow(last_program_, start, preparation.folder);
  if (preparation.needs_browser)
    answer_questions(*last_program_, scrapers,
                     [this](const UiText& problem) { write_note(problem); });
  ChildProgram::Command command{.program = preparation.interpreter,
                                .arguments = {"-u", start.file},  // what it prints comes at once
                                .folder = start.folder,
                                .takes_input = true,
                                .asks_questions = preparation.needs_browser};
  if (command.folder.isEmpty()) command.folder = QFileInfo(start.file).path();
  if (preparation.folder) {
    command.arguments = preparation.folder->arguments();
    command.report_file = preparation.folder->report_file();
    connect(last_program_, &ChildProgram::started, this,
            [this, settings = preparation.trace.settings] { tell_traced(settings); });
  }
  command.environment.insert("PYTHONIOENCODING", "utf-8");
  last_program_->start(command);
}

void ProjectRunner::tell_traced(const JsonObject& settings) {
  const bool has_values = settings["locals"].size() > 0 || settings["watches"].size() > 0 ||
                          !settings["stops"].to_object().isEmpty();
  const bool has_paths = settings["paths"].size() > 0;
  if (has_values || has_paths) emit traced(has_values, has_paths);
}

// The folder of the run goes when the program has ended.
void ProjectRunner::follow(ChildProgram* program, const Start& start,
                           const std::shared_ptr<const TraceFolder>& folder) {
  connect(program, &ChildProgram::started, this, [this, start] {
    if (trace.records.awaited_file.isEmpty()) trace.targets.runed_times = true;
    if (trace.targets.trace_target_file.isEmpty()) trace.targets.trace_target_file = start.file;
    tell_running();
  });
  connect(program, &ChildProgram::failed, this, [this](const QString& reason) {
    write_note({reason, reason});
    in_running_program = running_program();
  });
  connect(program, &ChildProgram::printed, this, [this, program](const ProgramOutput& output) {
    console_().console_output->write(output.text);
    if (output.asks_for_password) tell_running();
    if (!program->was_stopped())
      for (const QString& text : output.top_texts()) emit top_text_told(text);
    if (program != last_program_) return;
    trace.records.printed_info.append(output.text);
    const bool was_incomplete = trace.records.marks_are_incomplete;
    trace.take_reports(output.marked_lines + output.reports);
    if (trace.records.marks_are_incomplete && !was_incomplete)
      write_note(ui_text("Line marks may be incomplete: a busy part runs untraced.",
                         "行标记可能不完整：繁忙部分未被追踪。"));
  });
  connect(program, &ChildProgram::finished, this,
          [=, this, folder = folder](int exit_code, int signal) mutable {
            folder.reset();
            finish(*program, start, exit_code, signal);
          });
}

void ProjectRunner::finish(const ChildProgram& program, const Start& start, int exit_code,
                           int signal) {
  const bool was_stopped = program.was_stopped();
  QString end = program.end_line(exit_code, signal).in(host_.state.language);
  tell_running();
  const bool is_shown = &program == last_program_;  // else the console shows another one
  if (!is_shown) end.prepend(QFileInfo(start.file).fileName() + ": ");
  console_().console_output->write_note(end, program.has_failed(exit_code, signal));
  if (!is_shown) return;
  trace.mark_executed_lines();
  if (host_.state.vibe_coding && !was_stopped && start.is_for_agent && trace.agent.awaits_run() &&
      trace.targets.runed_times)
    emit upload_debug_result_Signal();
}

bool ProjectRunner::write_line(const QString& line) {
  ChildProgram* program = running_program();
  if (!program)
    host_.show_message(host_.window(), ui_text("No program is running.", "没有程序在运行。"));
  const bool is_password = program && program->awaits_password();
  if (!program || !program->write(line.toUtf8() + '\n')) return false;
  if (!is_password) console_().console_output->write(line + '\n');
  console_().console_output->show_end();  // the user may have scrolled back
  if (is_password) emit password_wanted(false);
  return true;
}

void ProjectRunner::close_input() {
  if (ChildProgram* program = running_program()) program->close_input();
}

void ProjectRunner::stop() {
  const ChildProgram* program = running_program();
  const bool runs_command = !program && console_().findChild<ChildProgram*>();
  if (!runs_command) emit stop_wanted(program ? program->objectName() : QString());
  console_().close_processes();
}

void ProjectRunner::close_processes() {
  ++start_number_;
  delayed_start_.cancel();
  for (ChildProgram* program : findChildren<ChildProgram*>()) program->end();
  in_running_program = false;
  emit top_text_told({});
}

void ProjectRunner::wait_for_programs() {
  close_processes();
  qDeleteAll(findChildren<ChildProgram*>());
}

void ProjectRunner::print_trace_record() {
  ConsoleOutputDock& console = console_();
  console.show();
  console.console_output->write(trace.record_text());
  console.console_output->show_end();
  console.search_line_edit->setFocus();
}

void ProjectRunner::open_file_at_line(const QUrl& link) {
  const auto [named_path, line] = link_target(link);
  const auto jump = [line = line](const CanvasWidget* canvas) {
    const CanvasScene& scene = *canvas->canvas_scene();
    if (scene.navigation().jump_to_pylineno(line))
      scene.edit().enter({scene.navigation().matched_item_need_show, 0});
  };
  if (named_path.isEmpty()) {
    if (CanvasScene* scene = host_.get_non_folder_the_last_paint_scene())
      jump(scene->canvas_widget());
    return;
  }
  // Commands and the debugger name files, too, perhaps a new one with the name of one that moved.
  const auto look = [path = named_path, moved_path = moves.present_path(named_path)] {
    QFileInfo found(QFileInfo::exists(path) ? path : moved_path);
    found.stat();
    return found;
  };
  in_background(this, look, [=, this](const QFileInfo& found) {
    const QString path = found.filePath();
    if (!found.exists())
      return host_.show_message(host_.window(),
                                ui_text("File not found: %1", "文件未找到: %1").arg(path));
    if (!found.isDir() && path.endsWith(".py")) return host_.open_py_file(path, jump);
    // The folder of another file, which might be a program.
    open_path_in_system(found.isDir() ? path : found.path(), this,
                        [this](const UiText& error) { host_.message_box(error); });
  });
}
