#include "run/debugger/dap_connection.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <QRandomGenerator>
#include <QtNetwork/QHostAddress>

#include "base/error_log.h"

namespace {

qint64 told_length(const QByteArray& header) {
  constexpr QByteArrayView name = "Content-Length:";
  for (const QByteArray& line : header.split('\n'))
    if (line.startsWith(name)) return line.mid(name.size()).trimmed().toLongLong();
  return 0;
}

}  // namespace

DapConnection::DapConnection() : msg_id_(QRandomGenerator::global()->bounded(1, 501)) {
  connect(&listener_, &QTcpServer::newConnection, this, &DapConnection::take_call);
}

int DapConnection::wait_for_server(const QString& access_token) {
  access_token_ = access_token;
  listener_.listen(QHostAddress::LocalHost);
  return listener_.serverPort();
}

// One after the other.
void DapConnection::take_call() {
  if (mysocket_ || !listener_.hasPendingConnections()) return;
  mysocket_ = listener_.nextPendingConnection();
  mysocket_->setSocketOption(QAbstractSocket::LowDelayOption, 1);
  connect(mysocket_, &QTcpSocket::readyRead, this, &DapConnection::recvMessage);
  connect(mysocket_, &QTcpSocket::disconnected, this, &DapConnection::take_end);
  doRequest({{"command", "pydevdAuthorize"},
             {"arguments", JsonObject{{"debugServerAccessToken", Json()}}}},
            [this](const Json& reply) { check_caller(reply); });
}

void DapConnection::check_caller(const Json& reply) {
  if (reply["body"]["clientAccessToken"] != Json(access_token_)) return take_end();
  listener_.close();
  emit connected();
}

void DapConnection::take_end() {
  close_connection();
  if (listener_.isListening()) return take_call();
  emit server_gone();
}

void DapConnection::doRequest(JsonObject msg, const Reply& reply) {
  const int seq = msg_id_++;
  msg.set("seq", seq);
  msg.set("type", "request");
  if (reply) replies_.insert(seq, reply);
  sendMessage(msg);
}

void DapConnection::sendMessage(const JsonObject& msg) {
  if (!mysocket_) return;
  const QByteArray text = json_text(msg).toUtf8();
  mysocket_->write("Content-Length: " + QByteArray::number(text.size()) + "\r\n\r\n" + text);
  mysocket_->flush();
  acknowledge_at_once();
}

// The server sends each message in two parts, and the second one only when the first has been
// acknowledged. The system would wait 40 ms with that, and takes it up again after every message.
void DapConnection::acknowledge_at_once() {
  const int yes = 1;
  ::setsockopt(int(mysocket_->socketDescriptor()), IPPROTO_TCP, TCP_QUICKACK, &yes, sizeof yes);
}

void DapConnection::recvMessage() {
  received_ += mysocket_->readAll();
  acknowledge_at_once();
  while (const std::optional<QByteArray> text = take_message()) {
    const Result<Json> parsed = parse_json(*text);
    if (!parsed) {
      log_error("The debug server has sent a broken message: " +
                QString::fromUtf8(text->left(500)));
      continue;
    }
    const Json& message = *parsed;
    if (message["type"] == Json("event")) {
      if (!listener_.isListening()) emit event_told(message["event"].to_string(), message["body"]);
    } else if (const Reply reply = replies_.take(int(message["request_seq"].to_integer()))) {
      reply(message);
    }
  }
}

std::optional<QByteArray> DapConnection::take_message() {
  constexpr QByteArrayView separator = "\r\n\r\n";
  const qsizetype header_end = received_.indexOf(separator);
  const bool has_header = header_end >= 0;
  const qint64 length = has_header ? told_length(received_.first(header_end)) : received_.size();
  // Until the server has come, strangers can call as well.
  const qint64 longest = listener_.isListening() ? 1'000'000 : 1'000'000'000;
  if (length < 0 || length > longest) {
    take_end();
    return std::nullopt;
  }
  const qsizetype start = header_end + separator.size();
  if (!has_header || received_.size() < start + length) return std::nullopt;
  const QByteArray text = received_.sliced(start, length);
  received_.remove(0, start + length);
  return text;
}

void DapConnection::close_connection() {
  replies_.clear();
  received_.clear();
  if (QTcpSocket* socket = std::exchange(mysocket_, nullptr)) {
    socket->disconnect(this);
    socket->abort();
    socket->deleteLater();
  }
}
