#pragma once

#include <QtNetwork/QTcpServer>
#include <QtNetwork/QTcpSocket>
#include <QtTest>

#include "http_request.h"

// Plays an AI provider on this computer. Each question gets the next reply, and the last one again
// and again.
class PlayedProvider {
 public:
  explicit PlayedProvider(const QByteArrayList& replies = {}) : replies_(replies) {
    server_.listen(QHostAddress::LocalHost);
    QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
      QTcpSocket* socket = server_.nextPendingConnection();
      QObject::connect(socket, &QTcpSocket::readyRead, &server_, [this, socket] { read(*socket); });
    });
  }

  // Whole, with its headers, as it was sent.
  const QByteArrayList& requests() const { return requests_; }
  QString address() const { return "http://127.0.0.1:" + QString::number(server_.serverPort()); }

  static QByteArray reply(int status, const QByteArray& body, const QByteArray& headers = {}) {
    return "HTTP/1.1 " + QByteArray::number(status) +
           " Status\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n" + headers +
           "\r\n" + body;
  }
  // Until say() breaks it.
  static QByteArray silence() { return {}; }
  void say(const QByteArray& reply) const {
    socket_->write(reply);
    socket_->disconnectFromHost();
  }

 private:
  void read(QTcpSocket& socket) {
    const QByteArray request = take_http_request(socket);
    if (request.isEmpty()) return;
    requests_.append(request);
    const QByteArray reply = replies_.value(qMin(requests_.size(), replies_.size()) - 1);
    socket_ = &socket;
    if (!reply.isEmpty()) say(reply);
  }

  const QByteArrayList replies_;
  QByteArrayList requests_;
  QTcpSocket* socket_ = nullptr;  // of the last question
  QTcpServer server_;
};
