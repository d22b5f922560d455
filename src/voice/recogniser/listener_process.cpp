#include "voice/recogniser/listener_process.h"

#include <QCoreApplication>

ListenerProcess::ListenerProcess(const QStringList& arguments, QObject* parent,
                                 std::chrono::milliseconds patience)
    : QObject(parent) {
  connect(&process_, &QProcess::readyReadStandardOutput, this, &ListenerProcess::read_lines);
  connect(&process_, &QProcess::readyReadStandardError, this, &ListenerProcess::read_complaints);
  const auto report_missing = [this] {
    emit complained(ui_text("The program that listens, or a library that it needs, is missing: %1",
                            "缺少负责聆听的程序或其所需的库：%1")
                        .arg(process_.program()));
    emit ended(false);
  };
  connect(&process_, &QProcess::finished, this, [=, this](int code, QProcess::ExitStatus status) {
    constexpr int without_library = 127;  // the system's own code
    if (code == without_library) return report_missing();
    read_lines();
    read_complaints();
    emit ended(status == QProcess::CrashExit);
  });
  connect(&process_, &QProcess::errorOccurred, this, [=](QProcess::ProcessError error) {
    if (error == QProcess::FailedToStart) report_missing();
  });
  patience_.setSingleShot(true);
  connect(&patience_, &QTimer::timeout, this, [this] {
    emit complained(ui_text("Voice input can't start: the program that listens doesn't answer.",
                            "语音输入无法启动：负责聆听的程序没有响应。"));
    emit ended(false);
  });
  patience_.start(patience);
  process_.start(QCoreApplication::applicationDirPath() + "/dromble_listener", arguments);
}

ListenerProcess::~ListenerProcess() {
  constexpr int patience = 300;
  process_.disconnect(this);
  process_.closeWriteChannel();
  if (process_.state() == QProcess::NotRunning || process_.waitForFinished(patience)) return;
  process_.kill();
  process_.waitForFinished(patience);
}

void ListenerProcess::leave() {
  patience_.stop();
  process_.disconnect(this);
  process_.closeWriteChannel();
  if (process_.state() == QProcess::NotRunning) return deleteLater();
  connect(&process_, &QProcess::finished, this, &QObject::deleteLater);
  QTimer::singleShot(1000, &process_, &QProcess::kill);
}

void ListenerProcess::tell(const QString& order) { process_.write(order.toUtf8() + '\n'); }

void ListenerProcess::read_lines() {
  patience_.stop();
  while (process_.canReadLine()) emit printed(process_.readLine().trimmed());
}

void ListenerProcess::read_complaints() {
  process_.setReadChannel(QProcess::StandardError);
  while (process_.canReadLine()) {
    const QStringList sentences = QString::fromUtf8(process_.readLine().trimmed()).split('\t');
    if (sentences.size() == 2) emit complained({sentences[0], sentences[1]});
  }
  process_.setReadChannel(QProcess::StandardOutput);
}
