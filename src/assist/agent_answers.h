#pragma once

#include <QSet>

#include "analysis/run_records.h"
#include "assist/server_relay.h"

class CanvasHost;

// The main window as the answers of the server agent need it.
class AgentWindow {
 public:
  virtual ~AgentWindow() = default;

  // A note that needs no answer. Nothing takes the keys of whoever types.
  virtual void tell(const UiText& text) = 0;
  // Below its question, in the AI area.
  virtual void show_answer(const QString& text, const AgentRequest& request) = 0;
  // The same for code alone. Then it can be compared with the file for which it was asked, now if
  // the user is asked, or later.
  virtual void show_new_code(const QString& code, const AgentRequest& request,
                             bool offers_comparison) = 0;
  // Newer code is on its way, so the last one is no longer there to be compared.
  virtual void forget_new_code() = 0;
  // A file has come into the folder of the user's tools.
  virtual void tool_made() = 0;
  // The file is the one in which faults are looked for from now on. Its new text is on the canvas.
  virtual void run_target(const QString& file) = 0;
  // Calls back when the canvases' files are on disk, so that one can be changed.
  virtual void write_canvases(const std::function<void()>& written) = 0;
};

// What the answers of the server agent do. Code runs only when the user has agreed to it once for
// its file.
class AgentAnswers : public QObject {
  Q_OBJECT
 public:
  struct Records {
    DebugAgentState& agent;
    TraceTargets& targets;
  };
  AgentAnswers(ServerRelay& relay, CanvasHost& host, AgentWindow& window, const Records& records,
               const QString& scraper_folder);

  // For a running program. The new function is in its file, too, when `answer` is called, which
  // happens once. A question that still waits goes with `asker`.
  void ask_for_function(const FunctionQuestion& question, const QObject* asker,
                        const FunctionAnswer& answer);

 private:
  void receive_from_https(const Json& answer, const AgentRequest& request);
  void take_function(const Json& answer, const AgentRequest& request);
  void offer_function(const QString& function_str, const AgentRequest& request);
  void change_function(const QString& function_str, const AgentRequest& request);
  void take_new_code(const Json& answer, const AgentRequest& request);
  void offer_tool(const QString& file_name, const QString& code);
  void make_tool(const QString& file_name, const QString& code);
  void change_and_run(const QString& file, const QString& code);
  void process_fuwuqi_info(const Json& answer, const AgentRequest& request);
  // Asks the user unless he has agreed before. The question goes when the program does that waits.
  void ask_to_run(const QString& file, const UiText& question,
                  const std::function<void(bool)>& answer, const QObject* program = nullptr);

  ServerRelay& relay_;
  CanvasHost& host_;
  AgentWindow& window_;
  const Records records_;
  const QString scraper_folder_;
  QSet<QString> trusted_files_;              // whose new code may run
  QPointer<const QObject> refused_program_;  // goes on with its old functions
};
