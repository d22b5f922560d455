#include "run/processes/trace_folder.h"

#include <QDirIterator>

namespace {

// Without the wait for the disk by which write_file() outlives a crash of the machine.
Result<> write_new_file(const QString& path, const QByteArray& content) {
  QFile file(path);
  if (file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.flush())
    return {};
  return Error{ui_text("Could not write %1: %2", "无法写入 %1：%2").arg(path, file.errorString())};
}

// Python finds the launcher through a list of folders, in which no name can hold the separator.
QString folder_template() {
  const QString folder = QDir::tempPath();
  return (folder.contains(QDir::listSeparator()) ? "/tmp" : folder) + "/trace-XXXXXX";
}

}  // namespace

TraceFolder::TraceFolder() : folder_(folder_template()) {}

Result<std::shared_ptr<const TraceFolder>> TraceFolder::make(JsonObject settings) {
  Q_INIT_RESOURCE(launcher);
  auto folder = std::make_shared<const TraceFolder>();
  if (!folder->folder_.isValid())
    return Error{ui_text("%1", "%1").arg(folder->folder_.errorString())};
  settings.set("report", folder->report_file());
  if (const Result<> written = folder->write_files(settings); !written)
    return Error{written.error()};
  return folder;
}

QStringList TraceFolder::arguments() const {
  // The launcher needs neither the user's modules nor what Python runs at each start.
  // Python tells its warnings about the user's files when it runs them.
  return {"-I", "-S", "-Wignore", folder_.filePath("trace_launcher.py"),
          folder_.filePath("settings")};
}

Result<> TraceFolder::write_files(const JsonObject& settings) const {
  for (QDirIterator sources(":/launcher"); sources.hasNext();) {
    QFile source(sources.next());
    source.open(QIODevice::ReadOnly);
    const QString path = folder_.filePath(sources.fileName());
    if (Result<> written = write_new_file(path, source.readAll()); !written) return written;
  }
  if (Result<> written = write_new_file(report_file(), {}); !written) return written;
  return write_new_file(folder_.filePath("settings"), json_text(settings).toUtf8());
}
