#pragma once

#include <QtTest>

#include "base/platform_names.h"

// Puts the script that plays the completion agent where the real one would be.
class PlayedAgent {
 public:
  // How it misbehaves, as the script names it.
  explicit PlayedAgent(const QByteArray& does = {}) {
    qputenv("XDG_DATA_HOME", folder_.path().toUtf8());
    qputenv("AGENT_DOES", does);
    QDir().mkpath(QFileInfo(path()).path());
    QFile::link(QCoreApplication::applicationDirPath() + "/completion_agent.py", path());
  }
  ~PlayedAgent() { qunsetenv("XDG_DATA_HOME"); }

  QString path() const {
    return folder_.path() + "/supermaven/binary/v20/" + detect_os_name() + '-' + detect_cpu_arch() +
           "/sm-agent";
  }
  // All that it has been told.
  QByteArray input() const {
    QFile file(folder_.filePath("agent_input"));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  }
  bool has_been_asked(int state_id) const {
    return input().contains("\"newId\": \"" + QByteArray::number(state_id) + '"');
  }

 private:
  QTemporaryDir folder_;
};
