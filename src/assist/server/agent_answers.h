#pragma once

#include <QHash>
#include <QPointer>

#include "assist/server/agent_window.h"

class CanvasHost;

// What the answers of the server agent do. Code runs only when the user has agreed to it once for
// its file.
class AgentAnswers : public QObject {
  Q_OBJECT
 public:
  AgentAnswers(ServerRelay& relay, CanvasHost& host, AgentWindow& window,
               const QString& scraper_folder);

  // For a running program. The new function is in its file, too, when `answer` is called, which
  // happens once. A question that still waits goes with `asker`.
  void ask_for_function(const FunctionQuestion& question, const QObject* asker,
                        const FunctionAnswer& answer);
  // What the user has agreed to goes with the file, and not to the next one with its name.
  void follow_files(const QString& old_path, const QString& new_path);

 signals:
  // Something else has come than a function or new code.
  void other_answered(const Json& answer, const AgentRequest& request);
  // New code stands in the file and is about to run.
  void code_changed(const QString& file);

 private:
  void receive_from_https(const Json& answer, const AgentRequest& request);
  void take_function(const Json& answer, const AgentRequest& request);
  void change_function(const QString& function_str, const AgentRequest& request);
  void take_new_code(const Json& answer, const AgentRequest& request);
  void offer_tool(const QString& file_name, const QString& code);
  void make_tool(const QString& file_name, const QString& code);
  void offer_code(const QString& code, const AgentRequest& request);
  void change_and_run(const QString& file, const QString& code);
  // Asks the user unless he has agreed before. The question goes together with `asker`.
  void ask_to_run(const QString& file, const UiText& question,
                  const std::function<void(bool)>& answer, const QObject* asker = nullptr);

  ServerRelay& relay_;
  CanvasHost& host_;
  AgentWindow& window_;
  const QString scraper_folder_;
  QHash<QString, QString> trusted_files_;    // whose new code may run; the last of it
  QPointer<const QObject> refused_program_;  // goes on with its old functions
};
