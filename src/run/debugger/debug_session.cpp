#include "run/debugger/debug_session.h"

#include <QFileInfo>
#include <QUuid>

#include "base/background.h"

namespace {

using std::chrono_literals::operator""ms;

constexpr auto attach_patience = 100'000ms;
constexpr auto exit_patience = 1000ms;

// Without what the debug server itself has done for it.
QString own_part(const QString& traceback) {
  const qsizetype start = traceback.lastIndexOf("  File \"<string>\"");
  return traceback.sliced(std::max<qsizetype>(start, 0)).trimmed();
}

// Or there would be nothing else to see at each stop.
QString beginning(const QString& value) {
  constexpr int enough = 1000;
  return value.size() > enough ? value.first(enough) + "..." : value;
}

}  // namespace

void DebugSession::follow_server() {
  connect(&client_.connection, &DapConnection::connected, this, [this] {
    emit noted(ui_text("Debugpy Process state: running", "调试进程状态：运行中"));
    client_.initialize([this](const Json&) { client_.attach_to_server(); });
  });
  connect(&client_.connection, &DapConnection::server_gone, this, &DebugSession::take_loss);
  connect(&client_.connection, &DapConnection::event_told, this, &DebugSession::response_feedback);
}

void DebugSession::start(const QString& interpreter, const QString& file,
                         const std::optional<ScraperSupport>& scrapers) {
  scrapers_ = scrapers;
  const QString access_token = QUuid::createUuid().toString(QUuid::Id128);
  const JsonObject settings{{"run", file},
                            {"root", QFileInfo(file).path()},
                            {"port", client_.connection.wait_for_server(access_token)},
                            {"access_token", access_token}};
  const auto write_files = [settings] { return TraceFolder::make(settings); };
  in_background(this, write_files, [=, this](const auto& folder) {
    if (state_ != State::Waiting) return;  // the user has left it
    if (!folder) {
      emit noted(folder.error());
      return end();
    }
    folder_ = *folder;
    start_process(interpreter, folder_->arguments(), file);
    QTimer::singleShot(attach_patience, this, &DebugSession::give_up_waiting);
  });
}

void DebugSession::start_pdb(const QString& interpreter, const QString& script_path) {
  start_process(interpreter, {"-m", "pdb", script_path}, script_path);
}

void DebugSession::start_process(const QString& interpreter, const QStringList& arguments,
                                 const QString& file) {
  interpreter_ = interpreter;
  program_ = new ChildProgram(this);
  program_->setObjectName(file);
  connect(program_, &ChildProgram::printed, this, &DebugSession::update_output);
  connect(program_, &ChildProgram::failed, this, [this](const QString& reason) {
    emit noted({reason, reason});
    finish();
  });
  connect(program_, &ChildProgram::finished, this, [this](int exit_code, int signal) {
    if (lacks_server_)
      emit noted(
          ui_text("%1 has no debug server. Install it with \"apt install python3-debugpy\" for "
                  "the system's Python, else with \"%1 -m pip install debugpy\".",
                  "%1 没有调试服务器。系统自带的Python请用 \"apt install python3-debugpy\" "
                  "安装，其他请用 \"%1 -m pip install debugpy\"。")
              .arg(interpreter_));
    emit noted(program_->end_line(exit_code, signal), program_->has_failed(exit_code, signal));
    finish();
  });
  if (scrapers_)
    answer_questions(*program_, *scrapers_, [this](const UiText& problem) { emit noted(problem); });
  ChildProgram::Command command{.program = interpreter,
                                .arguments = arguments,
                                .folder = QFileInfo(file).path(),
                                .report_file = folder_ ? folder_->report_file() : QString(),
                                .takes_input = true,
                                .asks_questions = scrapers_.has_value()};
  command.environment.insert("PYTHONIOENCODING", "utf-8");
  program_->start(command);
}

void DebugSession::update_output(const ProgramOutput& output) {
  if (state_ == State::Waiting && output.text.text().contains("No module named 'debugpy'"))
    lacks_server_ = true;
  if (!output.reports.isEmpty())  // the launcher tells nothing else
    emit noted(
        ui_text("The program has made a copy of itself (a forked process). Breakpoints stop "
                "only the program, not its copies.",
                "程序创建了自身的副本（fork 子进程）。断点只对主进程有效，对副本无效。"));
  emit printed(output.text);
  if (program_->was_stopped()) return;
  for (const QString& text : output.top_texts()) {
    has_top_text_ = true;
    emit top_text_told(text);
  }
}

void DebugSession::give_up_waiting() {
  if (state_ != State::Waiting) return;
  emit noted(ui_text("Failed to connect to the server within the timeout period.",
                     "未能在限定时间内连接到服务器。"));
  end();
}

void DebugSession::take_loss() {
  if (state_ == State::Paused) go_on();  // a program without its server runs through
  if (state_ == State::Attached) {
    emit noted(ui_text("The debug server has gone.", "调试服务器已退出。"));
    return end();
  }
  QTimer::singleShot(exit_patience, this, [this] {  // it may just be about to end
    if (state_ == State::Running && program_ && program_->is_running())
      emit noted(
          ui_text("The program has cut its line to the debugger: it runs past all breakpoints.",
                  "程序断开了与调试器的连接：断点不再有效。"));
  });
}

void DebugSession::response_feedback(const QString& event, const Json& body) {
  if (state_ == State::Ending) return;
  if (event == "initialized") {
    take_attached();
  } else if (event == "stopped") {
    thread_ = int(body["threadId"].to_integer(1));
    take_stop();
  } else if (event == "continued") {
    go_on();
  } else if (event == "terminated") {
    go_on();
    client_.connection.close_connection();
  }
}

void DebugSession::take_attached() {
  state_ = State::Attached;
  emit noted(ui_text("Successfully connected to the server.", "已成功连接到服务器。"));
  emit noted(ui_text("You can now add breakpoints by right-clicking on a line.",
                     "现在可以右键单击代码行来添加断点。"));
  emit noted(ui_text("Then press \"Run Code\" to run the program.", "然后按“运行代码”运行程序。"));
  emit attached();
}

void DebugSession::set_breakpoints(const QString& path, const QList<int>& lines) {
  client_.set_breakpoints(path, lines, [=, this](const Json& reply) {
    // Before it runs, the file may still change.
    if (state_ != State::Running && state_ != State::Paused) return;
    QList<int> stops;
    for (const Json& breakpoint : reply["body"]["breakpoints"].to_array())
      stops += int(breakpoint["line"].to_integer());
    emit breakpoints_placed(path, lines, stops);
  });
}

void DebugSession::run() {
  client_.configurationDone();
  state_ = State::Running;
}

void DebugSession::leave_pause(void (DapClient::*step)(int thread)) {
  (client_.*step)(thread_);
  go_on();
}

void DebugSession::go_on() {
  if (state_ == State::Paused) state_ = State::Running;
  ++stop_number_;
  emit continued();
}

DapConnection::Reply DebugSession::at_this_stop(const std::function<void(const Json& body)>& then) {
  return [this, then, number = stop_number_](const Json& reply) {
    if (number == stop_number_) then(reply["body"]);
  };
}

void DebugSession::take_stop() {
  state_ = State::Paused;
  ++stop_number_;
  client_.get_stack_trace(thread_, at_this_stop([this](const Json& body) {
                            const JsonArray frames = body["stackFrames"].to_array();
                            if (!frames.isEmpty()) take_frame(frames.first());
                          }));
}

void DebugSession::take_frame(const Json& frame) {
  const QString path = frame["source"]["path"].to_string();
  const int line = int(frame["line"].to_integer());
  current_stackFrame_id_ = int(frame["id"].to_integer(-1));
  emit paused(path, line);
  if (current_stackFrame_id_ == -1) return;
  const bool is_outermost = frame["name"].to_string() == "<module>";
  const auto take_scopes = [this, is_outermost](const Json& body) {
    JsonArray scopes = body["scopes"].to_array();
    if (is_outermost && scopes.size() > 1) scopes.removeFirst();  // the global ones are the same
    emit scopes_told(scopes);
    QList<Value> values;
    for (const Json& scope : scopes) values += Value{int(scope["variablesReference"].to_integer())};
    tell_values(values);
  };
  client_.get_scopes(current_stackFrame_id_, at_this_stop(take_scopes));
}

// One after the other, so that the lines come in a fixed order.
void DebugSession::tell_values(QList<Value> waiting) {
  while (!waiting.isEmpty() && waiting.first().reference == 0) emit told(waiting.takeFirst().line);
  if (waiting.isEmpty()) return;
  const int reference = waiting.takeFirst().reference;
  client_.get_variables(reference, at_this_stop([=, this](const Json& body) {
                          const JsonArray variables = body["variables"].to_array();
                          emit variables_told(reference, variables);
                          tell_values(values_in(variables) + waiting);
                        }));
}

// Plain values are told. Of all others only the program's list of users is followed, down to what
// its elements hold.
QList<DebugSession::Value> DebugSession::values_in(const JsonArray& variables) {
  static const QRegularExpression element("^users_list\\[\\d+\\]$");
  static const QRegularExpression private_member("^users_list\\[\\d+\\]\\._\\w+$");
  QList<Value> plain;
  QList<Value> lists;
  QList<Value> elements;
  QList<Value> members;
  for (const Json& variable : variables) {
    const int reference = int(variable["variablesReference"].to_integer());
    const QString type = variable["type"].to_string();
    const QString name = variable["name"].to_string();
    const QString value = variable["value"].to_string();
    const QString path = variable["evaluateName"].to_string();
    if (reference == 0) {
      if (!value.isEmpty()) plain += Value{.line = type + ' ' + name + " = " + beginning(value)};
    } else if (path == "users_list") {
      lists = {{reference}};
    } else if (path.contains(element)) {
      elements += Value{reference};
    } else if (path.contains(private_member)) {
      members += Value{.line = type + ' ' + name + '=' + beginning(value)};
    }
  }
  return plain + lists + elements + members;
}

void DebugSession::evaluate(const QString& command) {
  client_.send_command(command, current_stackFrame_id_, [this](const Json& reply) {
    const bool is_good = reply["success"].to_bool();
    const QString text =
        is_good ? reply["body"]["result"].to_string() : own_part(reply["message"].to_string());
    if (!text.isEmpty()) emit told(text);
    emit values_changed();
  });
  emit told(command);
}

void DebugSession::get_variables(int reference) {
  client_.get_variables(reference, at_this_stop([=, this](const Json& body) {
                          emit variables_told(reference, body["variables"].to_array());
                        }));
}

void DebugSession::end() {
  if (state_ == State::Ending || state_ == State::Over) return;
  go_on();
  state_ = State::Ending;
  program_ ? program_->end() : finish();
}

void DebugSession::leave() {
  end();
  if (std::exchange(has_top_text_, false)) emit top_text_told({});
  if (!program_) return deleteLater();
  program_->end();  // what it has started may go on without it
  connect(program_, &QObject::destroyed, this, &QObject::deleteLater);
}

void DebugSession::finish() {
  client_.connection.close_connection();
  folder_.reset();
  state_ = State::Over;
  emit continued();
}
