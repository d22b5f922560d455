#pragma once

#include <QList>
#include <QString>

class QUrl;

// A place that the console's text names.
struct ConsoleLink {
  QString path;
  int line = 0;  // 0: none is named

  bool operator==(const ConsoleLink&) const = default;
};

// What stands behind a link of the console: a file's address, whatever the text holds.
QString link_address(const ConsoleLink& link);
ConsoleLink link_target(const QUrl& address);

struct LinkInLine {
  int start = 0;
  int length = 0;
  ConsoleLink link;

  bool operator==(const LinkInLine&) const = default;
};

// The references that Python's error messages have: File "PATH", line N
QList<LinkInLine> find_references(const QString& line);
