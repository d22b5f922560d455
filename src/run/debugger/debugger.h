#pragma once

#include <QElapsedTimer>
#include <QPointer>

#include "canvas/canvas_host.h"
#include "run/debugger/debug_session.h"
#include "run/processes/delayed_start.h"
#include "run/programs/file_moves.h"

// Debugs one of the user's programs at a time: what the panel's buttons and the canvases' menus do.
class Debugger : public QObject {
  Q_OBJECT
 public:
  Debugger(CanvasHost& host, const ScraperSupport& scrapers);

  // From the wish to debug something until the user leaves it.
  bool in_debugging = false;
  // What has moved keeps its breakpoints until a restart: the server takes none for a missing file.
  FileMoves moves;

  // Over also when there is no program.
  DebugSession::State state() const {
    return session_ ? session_->state() : DebugSession::State::Over;
  }
  bool can_restart() const { return !debug_file_path_.isEmpty(); }
  bool has_breakpoints() const;

  // Without a path the file that the user works on. The breakpoints of an earlier program stay.
  void debug_current_file(const QString& file_path = {});
  // Breakpoints can be set and taken away; also when the program has ended, for the next one.
  bool check_debugpy_started() const;
  // Of one canvas; they are in force at once.
  void breakpoints_changed(CanvasScene& scene);
  void clear_all_breakpoints();

  // These tell the user why they can't be done now; nothing when all is well.
  UiText start_debugging_run();
  UiText restart_debug();
  UiText step_over();
  UiText step_into();
  UiText step_out();
  UiText continue_execution();
  // For the line at which the program waits. A program that runs reads it as its input.
  UiText send_command(const QString& command);
  // The program reads one next, which nobody is to see.
  bool awaits_password() const { return session_ && session_->awaits_password(); }

  // Asks for the values in a variable; variables_told() brings them.
  void get_variables(int reference);

  // The user speaks: like typing, it keeps the canvas in front.
  void text_spoken() { last_key_.start(); }

  // The user leaves the debugger: the program ends, and the breakpoints go.
  void close_process();
  // Until nothing runs any more; for the end of the window.
  void wait_for_program();

 signals:
  // The program does something else now, or other breakpoints are set.
  void state_changed();
  // A program is to be debugged, or is already; what follows is for the panel.
  void starting();
  // How things go, in a line of its own.
  void noted(const QString& line, bool is_failure = false);
  void told(const QString& line);  // what the user has asked for, likewise
  void printed(const PrintedText& text);
  // As in ProjectRunner.
  void top_text_told(const QString& text);
  // The program waits. Scopes and variables are the debug server's own records: "name", "value",
  // "type" and, when there is more in them, a "variablesReference" above 0.
  void paused(const JsonArray& scopes);
  void variables_told(int reference, const JsonArray& variables);
  // A command may have changed values; the references still hold.
  void values_changed();
  // It goes on or has ended, and no reference holds any more.
  void continued();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  CanvasScene* get_canvas_scene_by_path(const QString& path) const;
  void start_debug_dialog();
  void open_browser(const QString& interpreter);
  void start_process(const QString& interpreter, bool has_browser);
  void follow(DebugSession& session);
  void let_session_go();
  void reset_breakpoints_for_scenes();
  UiText why_not_paused() const;
  UiText leave_pause(void (DapClient::*step)(int thread));
  void move_breakpoints(const QString& path, const QList<int>& lines, const QList<int>& stops);
  void show_pause(const QString& path, int line);
  bool is_typing() const;
  void show_pause_behind(const QString& path, int line);
  void mark_pause(CanvasScene& scene, int line, const QPointer<QWidget>& focus);
  void bring_pause_into_sight();
  void end_pause();

  CanvasHost& host_;
  const ScraperSupport& scrapers_;
  DebugSession* session_ = nullptr;  // earlier ones may still be ending
  QString debug_file_path_;
  QPointer<CanvasScene> debug_canvas_scene_;  // knows when the file is renamed
  QPointer<CanvasScene> pause_canvas_scene_;
  int pause_number_ = 0;
  QElapsedTimer last_key_;  // since the user has led the program on
  DelayedStart delayed_start_;
};
