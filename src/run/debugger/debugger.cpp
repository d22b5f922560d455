#include "run/debugger/debugger.h"

#include <QApplication>
#include <QFileInfo>
#include <QTimer>

#include "base/background.h"
#include "base/paths.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "canvas/marks/breakpoints.h"
#include "run/programs/project_runner.h"

namespace {

using State = DebugSession::State;

constexpr int typing_pause = 2000;

// In one of its views, which can also be in a window of its own, or in its search bar.
bool has_keyboard(const CanvasWidget* canvas) {
  return canvas->isAncestorOf(QApplication::focusWidget()) ||
         std::ranges::any_of(canvas->canvas_scene()->views(), &QWidget::hasFocus);
}

}  // namespace

Debugger::Debugger(CanvasHost& host, const ScraperSupport& scrapers)
    : host_(host), scrapers_(scrapers), delayed_start_(host, *this) {
  qApp->installEventFilter(this);
}

bool Debugger::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() == QEvent::KeyPress || event->type() == QEvent::InputMethod) last_key_.start();
  // A canvas that is shown for the first time has its size only then.
  if (event->type() == QEvent::Show && !event->spontaneous() && pause_canvas_scene_ &&
      watched == pause_canvas_scene_->canvas_widget())
    QTimer::singleShot(0, this, &Debugger::bring_pause_into_sight);
  return false;
}

bool Debugger::is_typing() const {
  return last_key_.isValid() && !last_key_.hasExpired(typing_pause) &&
         std::ranges::any_of(host_.canvas_widgets(), has_keyboard);
}

CanvasScene* Debugger::get_canvas_scene_by_path(const QString& path) const {
  for (const CanvasWidget* canvas : host_.canvas_widgets())
    if (canvas->widget_file_path == path) return canvas->canvas_scene();
  return nullptr;
}

void Debugger::debug_current_file(const QString& file_path) {
  CanvasScene* scene = file_path.isEmpty() ? host_.get_non_folder_the_last_paint_scene()
                                           : get_canvas_scene_by_path(file_path);
  if (!scene || scene->pyfile_path.isEmpty())
    return host_.show_message(host_.window(), no_python_file_text());
  if (session_ && session_->state() != State::Over) {
    emit starting();
    return host_.show_message(host_.window(), ui_text("Debugging yet.", "已经在调试中。"));
  }
  debug_canvas_scene_ = scene;
  start_debug_dialog();
}

void Debugger::start_debug_dialog() {
  in_debugging = true;
  if (debug_canvas_scene_) debug_file_path_ = debug_canvas_scene_->pyfile_path;
  let_session_go();
  moves.program_begins();
  session_ = new DebugSession(this);
  follow(*session_);
  emit starting();
  emit state_changed();
  emit noted(
      ui_text("Please wait a moment to start debugpy server..", "请稍候，正在启动调试服务器..")
          .in(host_.state.language));
  delayed_start_.begin([this] {
    const auto look = [file = debug_file_path_, scraper_folder = scrapers_.scraper_folder] {
      return std::pair(get_python_executable(), needs_browser(file, scraper_folder));
    };
    in_background(this, look, [this, session = QPointer(session_)](const auto& found) {
      if (!session || session != session_) return;
      const auto& [interpreter, needs_browser] = found;
      needs_browser ? open_browser(interpreter) : start_process(interpreter, false);
    });
  });
}

void Debugger::open_browser(const QString& interpreter) {
  scrapers_.open_browser([=, this, session = QPointer(session_)](const Result<>& opened) {
    if (!session || session != session_) return;
    if (opened) return start_process(interpreter, true);
    const QString reason = opened.error().in(host_.state.language);
    if (!reason.isEmpty()) emit noted(reason, true);  // else the user has given up
    session_->end();
  });
}

void Debugger::start_process(const QString& interpreter, bool has_browser) {
  if (!interpreter.isEmpty())
    return session_->start(interpreter, debug_file_path_,
                           has_browser ? std::optional(scrapers_) : std::nullopt);
  emit noted(no_interpreter_text().in(host_.state.language));
  session_->end();
}

void Debugger::follow(DebugSession& session) {
  connect(&session, &DebugSession::noted, this, [this](const UiText& text, bool is_failure) {
    emit noted(text.in(host_.state.language), is_failure);
  });
  connect(&session, &DebugSession::told, this, &Debugger::told);
  connect(&session, &DebugSession::printed, this, &Debugger::printed);
  connect(&session, &DebugSession::top_text_told, this, &Debugger::top_text_told);
  // The server reads a file at its first breakpoints, which would hold up the start later.
  connect(&session, &DebugSession::attached, this, &Debugger::reset_breakpoints_for_scenes);
  connect(&session, &DebugSession::breakpoints_placed, this, &Debugger::move_breakpoints);
  connect(&session, &DebugSession::paused, this,
          [this](const QString& path, int line) { show_pause(moves.present_path(path), line); });
  connect(&session, &DebugSession::scopes_told, this, &Debugger::paused);
  connect(&session, &DebugSession::variables_told, this, &Debugger::variables_told);
  connect(&session, &DebugSession::values_changed, this, &Debugger::values_changed);
  connect(&session, &DebugSession::continued, this, &Debugger::end_pause);
  connect(&session, &DebugSession::attached, this, &Debugger::state_changed);
  connect(&session, &DebugSession::paused, this, &Debugger::state_changed);
  connect(&session, &DebugSession::continued, this, &Debugger::state_changed);
}

void Debugger::let_session_go() {
  if (DebugSession* session = std::exchange(session_, nullptr)) session->leave();
}

bool Debugger::check_debugpy_started() const {
  return session_ && session_->state() != State::Waiting;
}

bool Debugger::has_breakpoints() const {
  return std::ranges::any_of(host_.canvas_widgets(), [](const CanvasWidget* canvas) {
    return !canvas->canvas_scene()->breakpoints().breakpoint_lines.isEmpty();
  });
}

void Debugger::breakpoints_changed(CanvasScene& scene) {
  emit state_changed();
  if (!check_debugpy_started() || session_->state() == State::Over) return;
  const QString& path = scene.pyfile_path;
  const QList<int> lines = scene.breakpoints().breakpoint_linenos();
  session_->set_breakpoints(path, lines);
  // The server takes none for a file that is gone, but forgets those that it has.
  if (const QString old_path = moves.path_at_start(path); lines.isEmpty() && old_path != path)
    session_->set_breakpoints(old_path, {});
}

void Debugger::reset_breakpoints_for_scenes() {
  for (const CanvasWidget* canvas : host_.canvas_widgets())
    if (!canvas->canvas_scene()->breakpoints().breakpoint_lines.isEmpty())
      breakpoints_changed(*canvas->canvas_scene());
}

void Debugger::clear_all_breakpoints() {
  for (const CanvasWidget* canvas : host_.canvas_widgets())
    if (!canvas->canvas_scene()->breakpoints().breakpoint_lines.isEmpty())
      canvas->canvas_scene()->breakpoints().clear_all_breakpoints();
}

// What was edited since the server has come is run, too, and lines may have other numbers now.
UiText Debugger::start_debugging_run() {
  if (!session_ || session_->state() == State::Over) return why_not_paused();
  if (session_->state() == State::Waiting)
    return ui_text("The debug server is not ready yet.", "调试服务器还没有准备好。");
  if (session_->state() != State::Attached) return ui_text("Running Yet.", "已经在运行。");
  delayed_start_.begin([this] {
    if (session_->state() != State::Attached) return;  // it has ended meanwhile
    for (const CanvasWidget* canvas : host_.canvas_widgets())
      canvas->canvas_scene()->breakpoints().begin_run();
    reset_breakpoints_for_scenes();
    last_key_.invalidate();
    session_->run();
    emit state_changed();
  });
  return {};
}

UiText Debugger::restart_debug() {
  if (debug_file_path_.isEmpty()) return why_not_paused();
  start_debug_dialog();
  return {};
}

UiText Debugger::why_not_paused() const {
  if (!session_ || session_->state() == State::Over)
    return ui_text("No program is being debugged.", "没有正在调试的程序。");
  return ui_text("The program is not paused.", "程序没有暂停。");
}

UiText Debugger::leave_pause(void (DapClient::*step)(int thread)) {
  if (!session_ || session_->state() != State::Paused) return why_not_paused();
  last_key_.invalidate();
  session_->leave_pause(step);
  return {};
}

UiText Debugger::step_over() { return leave_pause(&DapClient::next_step); }
UiText Debugger::step_into() { return leave_pause(&DapClient::step_in); }
UiText Debugger::step_out() { return leave_pause(&DapClient::step_out); }
UiText Debugger::continue_execution() { return leave_pause(&DapClient::continue_execution); }

UiText Debugger::send_command(const QString& command) {
  if (session_ && session_->state() == State::Paused) {
    session_->evaluate(command);
  } else {
    const bool is_password = awaits_password();
    if (!session_ || !session_->write(command)) return why_not_paused();
    PrintedText answer;  // as on a terminal, after the program's question
    if (!is_password) answer.append(command + '\n');
    emit printed(answer);
  }
  return {};
}

void Debugger::get_variables(int reference) {
  if (session_ && session_->state() == State::Paused) session_->get_variables(reference);
}

// Where nothing can run, such as at a comment, the server takes another line.
void Debugger::move_breakpoints(const QString& path, const QList<int>& lines,
                                const QList<int>& stops) {
  CanvasScene* scene = get_canvas_scene_by_path(path);
  if (!scene || scene->breakpoints().breakpoint_linenos() != lines) return;  // changed meanwhile
  scene->breakpoints().move_breakpoints(stops);
}

void Debugger::show_pause(const QString& path, int line) {
  emit told(ui_text("path：%1, line no：%2", "路径：%1，行号：%2")
                .arg(path, QString::number(line))
                .in(host_.state.language));
  CanvasScene* open_scene = get_canvas_scene_by_path(path);
  if (!open_scene && !is_path_inside_folder(host_.state.folder_path, path)) return;
  if (is_typing()) return show_pause_behind(path, line);
  const QWidget* window = host_.window();
  const QPointer<QWidget> focus = window ? window->focusWidget() : nullptr;
  if (open_scene) return mark_pause(*open_scene, line, focus);
  host_.open_py_file(path, [this, line, focus, number = ++pause_number_](CanvasWidget* canvas) {
    if (number != pause_number_) return;
    CanvasScene& scene = *canvas->canvas_scene();
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(line), 0});
    mark_pause(scene, line, focus);
  });
}

// Who types goes on where they are.
void Debugger::show_pause_behind(const QString& path, int line) {
  host_.open_behind(path, [this, line, number = ++pause_number_](CanvasWidget* canvas) {
    if (number != pause_number_) return;
    CanvasScene& scene = *canvas->canvas_scene();
    pause_canvas_scene_ = &scene;
    const LinePtr pause_line = scene.breakpoints().show_pause(line);
    host_.show_message(
        host_.window(),
        ui_text("The program waits in %1, line %2", "程序停在 %1 第 %2 行")
            .arg(QFileInfo(canvas->widget_file_path).fileName(),
                 QString::number(pause_line ? pause_line->codelineno_with_comment() : line)));
    if (has_keyboard(canvas)) return;
    if (pause_line && !scene.edit().now_cursor_info)
      scene.edit().now_cursor_info = {pause_line, 0};  // typing begins there
    bring_pause_into_sight();
  });
}

void Debugger::bring_pause_into_sight() {
  if (!pause_canvas_scene_) return;
  if (const LinePtr line = pause_canvas_scene_->breakpoints().pause_line)
    pause_canvas_scene_->canvas_widget()->canvas_view()->jump_to_item_line(line);
}

void Debugger::mark_pause(CanvasScene& scene, int line, const QPointer<QWidget>& focus) {
  CanvasWidget& canvas = *scene.canvas_widget();
  const bool is_in_other_canvas = std::ranges::any_of(
      host_.canvas_widgets(),
      [&](const CanvasWidget* other) { return other != &canvas && other->isAncestorOf(focus); });
  if (!canvas.isVisible() || &scene != host_.get_non_folder_the_last_paint_scene())
    host_.show_hidden_canvas(&canvas);
  pause_canvas_scene_ = &scene;
  scene.breakpoints().show_pause(line);
  bring_pause_into_sight();
  // Who types an expression, an answer or another file would go on in this one.
  if (is_in_other_canvas)
    scene.edit().leave();
  else if (focus)
    focus->setFocus();
}

void Debugger::end_pause() {
  ++pause_number_;
  if (pause_canvas_scene_) pause_canvas_scene_->breakpoints().show_pause(0);
  pause_canvas_scene_ = nullptr;
  emit continued();
}

void Debugger::close_process() {
  in_debugging = false;
  delayed_start_.cancel();
  clear_all_breakpoints();
  let_session_go();
  emit state_changed();
}

void Debugger::wait_for_program() {
  close_process();
  qDeleteAll(findChildren<DebugSession*>());
}
