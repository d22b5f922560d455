#include "run/console/console_links.h"

#include <QRegularExpression>
#include <QUrl>

QString link_address(const ConsoleLink& link) {
  const QString path = QUrl::toPercentEncoding(link.path, "/");
  return "file://" + path + (link.line > 0 ? '#' + QString::number(link.line) : QString());
}

ConsoleLink link_target(const QUrl& address) {
  return {address.path(QUrl::FullyDecoded), address.fragment().toInt()};
}

// Other names than whole paths, such as <string>, lead nowhere.
QList<LinkInLine> find_references(const QString& line) {
  static const QRegularExpression reference("File \"(/.*?)\", line ([0-9]{1,9})");
  QList<LinkInLine> links;
  for (const auto& match : reference.globalMatch(line))
    links += {int(match.capturedStart()),
              int(match.capturedLength()),
              {match.captured(1), match.captured(2).toInt()}};
  return links;
}
