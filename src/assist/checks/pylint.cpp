#include "assist/checks/pylint.h"

#include <unistd.h>

#include <QDeadlineTimer>
#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QStandardPaths>
#include <csignal>

#include "analysis/definitions/module_lookup.h"
#include "base/files.h"

// Outside the anonymous namespace, where the toolkit's macro would not link.
static QString pylint_hook() {
  Q_INIT_RESOURCE(pylint);
  return QString::fromUtf8(*read_file(":/pylint_hook.py"));
}

namespace {

using std::chrono_literals::operator""s;

constexpr auto pylint_patience = 90s;  // 10,000 lines take 5 seconds, more on a busy computer
constexpr qint64 longest_report = 10'000'000;  // 3,000 messages take 150,000 bytes

// As a Python expression. JSON writes texts and lists like Python.
QString hook_call(const QString& folder_path) {
  QStringList folders = {folder_path};
  folders += qEnvironmentVariable("PYTHONPATH").split(':');
  const PythonInstallation python = python_installation();
  folders += python.folders;
  folders.removeIf([](const QString& folder) { return !QDir::isAbsolutePath(folder); });
  const QJsonArray arguments = {
      pylint_hook(),
      QJsonObject{{"folders", QJsonArray::fromStringList(folders)},
                  {"suffixes", QJsonArray::fromStringList(python.compiled_suffixes)}}};
  return "exec(*" + QString::fromUtf8(QJsonDocument(arguments).toJson(QJsonDocument::Compact)) +
         ')';
}

QProcessEnvironment pylint_environment() {
  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  environment.remove("PYTHONPATH");  // can lead into the project
  environment.insert("PYTHONSAFEPATH", "1");
  environment.insert("PYTHONDONTWRITEBYTECODE", "1");
  environment.insert("PYTHONIOENCODING", "utf-8:backslashreplace");
  return environment;
}

}  // namespace

Result<QString> find_pylint() {
  const QString program = QStandardPaths::findExecutable("pylint");
  if (!program.isEmpty()) return program;
  return Error{ui_text("Only syntax errors are found: pylint is not installed.",
                       "只能找到语法错误：未安装 pylint。")};
}

Result<QString> run_pylint(const QString& program, const LintJob& job,
                           const std::atomic<bool>& is_outdated) {
  QProcess process;
  process.setWorkingDirectory(QDir::rootPath());
  process.setProcessEnvironment(pylint_environment());
  process.setChildProcessModifier([] {
    ::setsid();  // a group that can be ended as a whole
    [[maybe_unused]] const int priority = ::nice(10);
  });
  process.start(program,
                {"--rcfile=" + QProcess::nullDevice(), "--init-hook=" + hook_call(job.folder_path),
                 "--disable=C,R,I", "--msg-template=-:{line}:{column}: {msg_id} {msg}", "--score=n",
                 "--persistent=n", "--exit-zero", "--from-stdin", job.file_path});
  const QDeadlineTimer patience(pylint_patience);
  if (process.waitForStarted()) {
    const bool has_mark = job.text.startsWith(QChar::ByteOrderMark);
    process.write(QStringView(job.text).sliced(has_mark ? 1 : 0).toUtf8());
    process.closeWriteChannel();
    while (!process.waitForFinished(50) && process.state() != QProcess::NotRunning) {
      const bool is_endless = patience.hasExpired() || process.bytesAvailable() > longest_report;
      if (!is_outdated && !is_endless) continue;
      ::kill(-pid_t(process.processId()), SIGKILL);
      process.waitForFinished();
      return Error{ui_text("Only syntax errors are found: pylint does not come to an end.",
                           "只能找到语法错误：pylint 一直没有结束。")};
    }
    if (process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0)
      return QString::fromUtf8(process.read(longest_report));
  }
  const QString message = QString::fromUtf8(process.readAllStandardError()).trimmed();
  return Error{ui_text("Only syntax errors are found: pylint fails. %1",
                       "只能找到语法错误：pylint 运行失败。%1")
                   .arg(message.isEmpty() ? process.errorString() : message.section('\n', -1))};
}
