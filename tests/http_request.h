#pragma once

#include <QRegularExpression>
#include <QtNetwork/QTcpSocket>

// With headers and content. Empty while some of it is still on its way.
inline QByteArray take_http_request(QTcpSocket& socket) {
  const QByteArray request = socket.peek(socket.bytesAvailable());
  const qsizetype head_size = request.indexOf("\r\n\r\n") + 4;
  static const QRegularExpression length("content-length: (\\d+)",
                                         QRegularExpression::CaseInsensitiveOption);
  const int body_size = length.match(QString::fromLatin1(request)).captured(1).toInt();
  if (head_size < 4 || request.size() < head_size + body_size) return {};
  return socket.readAll();
}
