#pragma once

#include <QByteArray>
#include <QString>

// One small program on one interpreter: how it ended and all that it printed, when Python itself
// runs it and when the launcher does.
struct ProgramRun {
  QString python;
  QString untraced;
  QString traced;
  // What the launcher reported, then expressions that failed, calls, and the lines of each file.
  // Left out are the wording of errors and what differs from run to run.
  QString told;
};

// Runs a program on Debian's Python and on each other from 3.8 to 3.13 that is here. The text holds
// main.py and then, each below a line "=== NAME", further files; a "__main__.py" runs instead of
// main.py, untraced with `python3 -m` if there are relative imports. The settings are the
// launcher's, as JSON with "$" for the folder.
QList<ProgramRun> run_everywhere(const QByteArray& files, const QByteArray& settings = "{}");

// The program has to run as without the launcher, and the launcher to tell this.
void check_run(const QByteArray& files, const QByteArray& settings, const QString& told);
