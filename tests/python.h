#pragma once

#include <QByteArray>
#include <QProcess>
#include <QStringList>
#include <QtTest>

// What a script prints that gets `input` as its standard input. Debian's interpreter, because the
// first python3 of the search path can be any other.
inline QByteArray run_python(const QString& script, const QByteArray& input = {},
                             const QStringList& arguments = {}) {
  QProcess python;
  python.setProcessChannelMode(QProcess::ForwardedErrorChannel);
  python.start("/usr/bin/python3", QStringList{"-X", "utf8", "-c", script} + arguments);
  python.write(input);
  python.closeWriteChannel();
  constexpr int patience = 120'000;
  if (!python.waitForFinished(patience) || python.exitCode() != 0)
    QTest::qFail("The Python script failed.", __FILE__, __LINE__);
  return python.readAllStandardOutput();
}
