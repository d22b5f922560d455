#include "traced_programs.h"

#include <QProcess>
#include <QtTest>
#include <memory>
#include <set>

#include "base/files.h"
#include "run/processes/trace_folder.h"

namespace {

// The launchers that pyenv puts on the search path need the home folder, which tests replace.
QStringList folders_with_interpreters() {
  QStringList folders = qEnvironmentVariable("PATH").split(':');
  folders.removeIf([](const QString& folder) { return folder.endsWith("/shims"); });
  const QDir versions(qEnvironmentVariable("PYENV_ROOT") + "/versions");
  for (const QString& version : versions.entryList({"3.*"}, QDir::Dirs))
    folders += versions.filePath(version + "/bin");
  return folders;
}

const QStringList& interpreters() {
  static const QStringList all = [] {
    QStringList found{"/usr/bin/python3"};
    const QStringList folders = folders_with_interpreters();
    for (int minor = 8; minor <= 13; ++minor) {
      const QString python =
          QStandardPaths::findExecutable(QString("python3.%1").arg(minor), folders);
      if (!python.isEmpty() && QFileInfo(python) != QFileInfo(found.first()) &&
          QProcess::execute(python, {"-c", ""}) == 0)
        found += python;
    }
    return found;
  }();
  return all;
}

// Writes the files and gives the path of the one that is to run.
QString write_program(const QTemporaryDir& folder, const QByteArray& files) {
  QString run = folder.filePath("main.py");
  const QStringList parts = QString("main.py\n" + files).split("=== ");
  for (const QString& part : parts) {
    const qsizetype name_end = part.indexOf('\n');
    const QString path = folder.filePath(part.left(name_end));
    QDir().mkpath(QFileInfo(path).path());
    if (!write_file(path, part.sliced(name_end + 1).toUtf8()))
      QTest::qFail("A program could not be written.", __FILE__, __LINE__);
    if (path.endsWith("__main__.py")) run = path;
  }
  return run;
}

class Program {
 public:
  Program(const QString& python, const QStringList& arguments, const QString& folder) {
    process_.setWorkingDirectory(folder);
    process_.start(python, arguments);
    process_.closeWriteChannel();
  }

  QString ending() {
    if (!process_.waitForFinished(60'000))
      QTest::qFail("A program does not end.", __FILE__, __LINE__);
    const bool was_killed = process_.exitStatus() == QProcess::CrashExit;
    return QString("%1 %2\n%3\n%4")
        .arg(was_killed ? "killed by signal" : "exit code")
        .arg(process_.exitCode())
        .arg(process_.readAllStandardOutput(), process_.readAllStandardError());
  }

 private:
  QProcess process_;
};

JsonObject launcher_settings(const QString& run, const QString& folder, const QString& wishes) {
  JsonObject settings{{"run", run}, {"root", folder}, {"target", run}};
  const Result<Json> wished = parse_json(QString(wishes).replace('$', folder));
  if (!wished) QTest::qFail(qPrintable(wished.error().english), __FILE__, __LINE__);
  for (const auto& [key, value] : wished.value_or({}).to_object()) settings.set(key, value);
  return settings;
}

QString digest(const QString& reports) {
  QStringList told, errors, calls;
  QHash<QString, QString> files;
  QMap<QString, std::set<int>> lines;
  for (const QString& report : reports.split('\n', Qt::SkipEmptyParts)) {
    const QStringList words = report.split(' ');
    if (words[0] == "file")
      files[words[1]] = words[2];
    else if (words[0] == "ran")
      lines[files[words[1]]].insert(words[2].toInt());
    else if (report.startsWith("settrace_call : "))
      calls += "call " + words.sliced(4).join(' ');
    else if (report.startsWith("eval err: "))
      errors += report.section(" error:", 0, 0) + " error";
    else
      told += report;
  }
  errors.sort();
  QStringList digest = told + errors + calls;
  for (const auto& [file, numbers] : lines.asKeyValueRange()) {
    digest += "ran " + file;
    for (const int number : numbers) digest.last() += ' ' + QString::number(number);
  }
  return '\n' + digest.join('\n') + '\n';
}

}  // namespace

QList<ProgramRun> run_everywhere(const QByteArray& files, const QByteArray& settings) {
  const QTemporaryDir folder;
  const QString run = write_program(folder, files);
  const QString run_folder = QFileInfo(run).path();
  QStringList arguments{run};
  if (files.contains("\nfrom .")) {
    const QString package = QDir(folder.path()).relativeFilePath(run_folder);
    arguments = {"-m", QString(package).replace('/', '.')};
  }

  struct Pair {
    std::shared_ptr<const TraceFolder> trace;
    std::unique_ptr<Program> untraced;
    std::unique_ptr<Program> traced;
  };
  std::vector<Pair> pairs;  // all at the same time
  for (const QString& python : interpreters()) {
    const auto trace = *TraceFolder::make(launcher_settings(run, folder.path(), settings));
    pairs.push_back({trace, std::make_unique<Program>(python, arguments, folder.path()),
                     std::make_unique<Program>(python, trace->arguments(), run_folder)});
  }
  QList<ProgramRun> runs;
  for (const Pair& pair : pairs) {
    const QString untraced = pair.untraced->ending();
    const QString traced = pair.traced->ending();
    QString reports = read_text(pair.trace->report_file()).value_or({});
    runs += {interpreters()[runs.size()], untraced, traced,
             digest(reports.remove(folder.path() + '/'))};
  }
  return runs;
}

void check_run(const QByteArray& files, const QByteArray& settings, const QString& told) {
  for (const ProgramRun& run : run_everywhere(files, settings)) {
    QCOMPARE(run.traced, run.untraced);
    QVERIFY2(run.told == told, qPrintable(run.python + " told:" + run.told));
  }
}
