#pragma once

#include <QPointer>

#include "run/debugger/dap_client.h"
#include "run/processes/child_program.h"
#include "run/processes/scraper_support.h"
#include "run/processes/trace_folder.h"

// One program under the debug server, from its start to its end.
class DebugSession : public QObject {
  Q_OBJECT
 public:
  enum class State {
    Waiting,   // for the wish to start, or for the server
    Attached,  // the program waits for run()
    Running,
    Paused,  // at a line
    Ending,  // the user has left it
    Over
  };

  explicit DebugSession(QObject* parent) : QObject(parent) { follow_server(); }
  // Ends the program within three seconds.
  ~DebugSession() override { delete program_; }

  State state() const { return state_; }

  // `scrapers` for a program that works in the browser.
  void start(const QString& interpreter, const QString& file,
             const std::optional<ScraperSupport>& scrapers = {});
  void start_pdb(const QString& interpreter, const QString& script_path);
  void set_breakpoints(const QString& path, const QList<int>& lines);
  void run();
  // What DapClient has for it: next_step and the like.
  void leave_pause(void (DapClient::*step)(int thread));
  void evaluate(const QString& command);
  void get_variables(int reference);
  // False when the program can't read it now.
  bool write(const QString& line) {
    return state_ == State::Running && program_ && program_->write(line.toUtf8() + '\n');
  }
  bool awaits_password() const {
    return state_ == State::Running && program_ && program_->awaits_password();
  }
  void end();
  // Deletes itself when nothing of the program runs any more.
  void leave();

 signals:
  void noted(const UiText& text, bool is_failure = false);
  void told(const QString& text);
  void printed(const PrintedText& text);
  void top_text_told(const QString& text);
  void attached();
  // The program runs and will stop at these lines, in the order of those that were asked for.
  void breakpoints_placed(const QString& path, const QList<int>& lines, const QList<int>& stops);
  void paused(const QString& path, int line);
  void scopes_told(const JsonArray& scopes);
  void variables_told(int reference, const JsonArray& variables);
  void values_changed();
  void continued();

 private:
  struct Value {
    int reference = 0;  // more is to be asked about it
    QString line = {};  // else it is told like this
  };

  static QList<Value> values_in(const JsonArray& variables);

  void follow_server();
  void start_process(const QString& interpreter, const QStringList& arguments, const QString& file);
  void update_output(const ProgramOutput& output);
  void give_up_waiting();
  void take_loss();
  void response_feedback(const QString& event, const Json& body);
  void take_attached();
  void take_stop();
  void take_frame(const Json& frame);
  void tell_values(QList<Value> waiting);
  void go_on();
  void finish();
  DapConnection::Reply at_this_stop(const std::function<void(const Json& body)>& then);

  State state_ = State::Waiting;
  DapClient client_;
  QPointer<ChildProgram> program_;
  QString interpreter_;
  std::optional<ScraperSupport> scrapers_;
  std::shared_ptr<const TraceFolder> folder_;  // until the program has ended
  bool lacks_server_ = false;                  // the interpreter has none
  bool has_top_text_ = false;
  int thread_ = 1;  // that has stopped last
  int current_stackFrame_id_ = 2;
  int stop_number_ = 0;  // what was asked at an earlier stop counts no more
};
