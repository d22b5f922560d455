#include "assist/suggestions/agent_client.h"

#include <QDir>
#include <QFileInfo>

#include "base/background.h"
#include "base/ordered_json.h"
#include "base/platform_names.h"

namespace {

using std::chrono_literals::operator""ms;

// Where the service keeps its agent; none for a machine that it is not made for.
std::optional<QString> place_of_agent() {
  const QString system = detect_os_name();
  const QString processor = detect_cpu_arch();
  if (system.isEmpty() || processor.isEmpty()) return std::nullopt;
  const QString data_home = qEnvironmentVariable("XDG_DATA_HOME");
  return (data_home.isEmpty() ? QDir::homePath() + "/.supermaven" : data_home + "/supermaven") +
         "/binary/v20/" + system + '-' + processor +
         (system == "windows" ? "/sm-agent.exe" : "/sm-agent");
}

Result<QString> find_sm_agent_binary() {
  const std::optional<QString> place = place_of_agent();
  if (!place)
    return Error{ui_text("Supermaven not found. It does not exist for this kind of machine.",
                         "未找到 Supermaven。它不支持这种电脑。")};
  if (QFileInfo(*place).isFile() && QFileInfo(*place).isExecutable()) return *place;
  return Error{ui_text("Supermaven not found. This program is missing or can't be run: %1",
                       "未找到 Supermaven。此程序缺失或无法运行：%1")
                   .arg(*place)};
}

QByteArray state_update(const CompletionAgentClient::Request& request) {
  const JsonObject cursor{
      {"kind", "cursor_update"}, {"offset", request.offset}, {"path", request.path}};
  const JsonObject file{
      {"kind", "file_update"}, {"content", request.content}, {"path", request.path}};
  const JsonObject message{{"kind", "state_update"},
                           {"newId", QString::number(request.state_id)},
                           {"updates", JsonArray{cursor, file}}};
  return json_text(message).toLatin1() + '\n';
}

}  // namespace

CompletionAgentClient::CompletionAgentClient(QObject* parent, std::chrono::milliseconds patience,
                                             std::chrono::milliseconds longest_answer)
    : QObject(parent) {
  connecting_.setSingleShot(true);
  connecting_.setInterval(patience);
  connect(&connecting_, &QTimer::timeout, this, [this] {
    fail(ui_text("No connection to Supermaven: its program does not answer.",
                 "无法连接 Supermaven：其程序没有响应。"));
  });
  answering_.setSingleShot(true);
  answering_.setInterval(longest_answer);
  connect(&answering_, &QTimer::timeout, this, &CompletionAgentClient::send_next);
}

CompletionAgentClient::~CompletionAgentClient() { close(QDeadlineTimer(0)); }

void CompletionAgentClient::start_binary() {
  stop_binary();
  connecting_.start();
  process_ = new QProcess(this);
  in_background(process_, find_sm_agent_binary,
                [this, process = process_](const Result<QString>& agent) {
                  if (process != process_) return;
                  agent ? greet(*agent) : fail(agent.error());
                });
}

void CompletionAgentClient::greet(const QString& agent) {
  const auto report_end = [this] {
    fail(ui_text("Supermaven has ended unexpectedly.", "Supermaven 意外退出。"));
  };
  connect(process_, &QProcess::readyReadStandardOutput, this, &CompletionAgentClient::read_lines);
  connect(process_, &QProcess::finished, this, report_end);
  connect(process_, &QProcess::errorOccurred, this, [=, this](QProcess::ProcessError error) {
    if (error != QProcess::FailedToStart) return report_end();
    fail(ui_text("Failed to start sm-agent process: %1", "无法启动 sm-agent 进程：%1")
             .arg(process_->errorString()));
  });
  process_->setStandardErrorFile(QProcess::nullDevice());
  process_->start(agent, {"stdio"});
  if (!process_) return;  // it has failed at once
  process_->write(
      "{\"allowGitignore\": false, \"kind\": \"greeting\"}\n"
      "{\"path\": \"~/.cache/nvim/supermaven-nvim.log\", \"kind\": \"inform_file_changed\"}\n");
}

void CompletionAgentClient::stop_binary() {
  connecting_.stop();
  answering_.stop();
  conversation_ = {};
  QProcess* const process = std::exchange(process_, nullptr);
  if (!process) return;
  process->disconnect(this);
  process->closeReadChannel(QProcess::StandardOutput);  // or all that still comes is kept
  const auto delete_when_over = [process] {
    if (process->state() == QProcess::NotRunning) process->deleteLater();
  };
  connect(process, &QProcess::stateChanged, process, delete_when_over);
  process->terminate();
  QTimer::singleShot(1000ms, process, &QProcess::kill);
  delete_when_over();
}

void CompletionAgentClient::close(QDeadlineTimer deadline) {
  stop_binary();
  for (QProcess* process : findChildren<QProcess*>()) {
    process->waitForFinished(int(deadline.remainingTime()));
    process->kill();
    process->waitForFinished();
  }
}

void CompletionAgentClient::send(const Request& request) {
  if (!process_) return;
  conversation_.waiting = request;
  send_next();
}

void CompletionAgentClient::send_next() {
  if (!conversation_.is_connected || !conversation_.waiting || answering_.isActive()) return;
  answering_.start();
  if (process_->bytesToWrite() > 0) return;  // it has not even read the last one
  const Request request = *std::exchange(conversation_.waiting, std::nullopt);
  conversation_.state_id = request.state_id;
  conversation_.answer.clear();
  conversation_.answer_is_complete = false;
  // A file of 10,000 lines takes longer than a key press may.
  in_background(
      process_, [request] { return state_update(request); },
      [this, process = process_](const QByteArray& line) {
        if (process == process_) process->write(line);
      },
      computing_threads());
}

void CompletionAgentClient::read_lines() {
  constexpr qsizetype too_much = 1'000'000;  // in a second, or without a line end
  constexpr qsizetype longest_answer = 20'000;
  if (conversation_.second.hasExpired()) {
    conversation_.second.setRemainingTime(1000);
    conversation_.bytes_in_second = 0;
  }
  QProcess* const process = process_;
  while (process == process_ && process->canReadLine()) {
    const QByteArray line = process->readLine();
    conversation_.bytes_in_second += line.size();
    take_line(line);
  }
  if (process != process_) return;
  if (conversation_.bytes_in_second + process->bytesAvailable() > too_much ||
      conversation_.answer.size() > longest_answer)
    fail(ui_text("Supermaven was ended because it did not stop sending.",
                 "Supermaven 不停地发送数据，已被结束。"));
}

void CompletionAgentClient::take_line(const QByteArray& line) {
  const QByteArray prefix = "SM-MESSAGE ";
  const bool is_message = line.startsWith(prefix);  // others may be there for people
  const Json message = is_message ? parse_json(line.sliced(prefix.size())).value_or({}) : Json();
  const QString kind = message["kind"].to_string();
  const QByteArray state_id = QByteArray::number(conversation_.state_id);
  const bool tells_connection = line.contains("is_connected\":true");
  const bool tells_finish =
      line.contains("\"kind\":\"finish_edit\"") && line.contains("\"stateId\":\"" + state_id + '"');
  const bool is_readable = !kind.isEmpty() || tells_connection || tells_finish;
  if (is_readable) conversation_.unreadable_lines = 0;
  if (is_message && !is_readable) ++conversation_.unreadable_lines;
  if (conversation_.unreadable_lines == 10)
    return fail(ui_text("Supermaven was ended because its answers can't be understood.",
                        "无法理解 Supermaven 的回答，已将其结束。"));

  if (tells_connection && !std::exchange(conversation_.is_connected, true)) {
    connecting_.stop();
    emit connected();
    send_next();
  }
  if (kind == "activation_request") {
    const QUrl address(message["activateUrl"].to_string(), QUrl::StrictMode);
    const bool is_web_address = address.scheme() == "https" || address.scheme() == "http";
    if (!is_web_address || address == conversation_.activation_address) return;
    conversation_.activation_address = address;
    connecting_.stop();  // now it waits for the user
    emit activation_wanted(address);
  }
  if (kind == "response" && message["stateId"].to_string() == state_id)
    take_items(message["items"]);
  if (tells_finish || conversation_.answer_is_complete) {
    answering_.stop();
    send_next();
  }
}

void CompletionAgentClient::take_items(const Json& items) {
  const qsizetype earlier_size = conversation_.answer.size();
  for (const Json& item : items) {
    const QString kind = item["kind"].to_string();
    if (conversation_.answer_is_complete) break;
    if (kind == "text") conversation_.answer += item["text"].to_string();
    if (kind == "end") conversation_.answer_is_complete = true;
  }
  if (conversation_.answer.size() > earlier_size)
    emit answered(conversation_.state_id, conversation_.answer);
}

void CompletionAgentClient::fail(const UiText& reason) {
  process_->kill();
  stop_binary();
  emit failed(reason);
}
