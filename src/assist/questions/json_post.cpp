#include "assist/questions/json_post.h"

#include <QtNetwork/QNetworkAccessManager>
#include <QtNetwork/QNetworkReply>

#include "assist/questions/web_request.h"
#include "base/background.h"

namespace {

JsonObject post_error(const QString& message) {
  return {{"status", "error"}, {"message", message}};
}

JsonObject post_result(QNetworkReply& reply) {
  const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
  if (status >= 400) return post_error("HTTP error: " + reply.errorString());
  if (reply.error() == QNetworkReply::OperationCanceledError) return post_error("Request timeout");
  if (reply.error() > 0 && reply.error() < QNetworkReply::ContentAccessDenied)
    return post_error("Connection error: Check network or URL");
  if (reply.error() != QNetworkReply::NoError)
    return post_error("Request error: " + reply.errorString());
  const Result<Json> response = parse_json(reply.readAll());
  if (!response) return post_error("Request error: " + response.error().english);
  return {{"status", "success"}, {"response", *response}};
}

}  // namespace

void send_data(QObject* owner, const JsonPost& post,
               const std::function<void(const JsonObject& result)>& done) {
  const QUrl address(post.url);
  in_background(
      owner, [address] { return find_proxy(address); },
      [=](const QNetworkProxy& proxy) {
        auto* network = new QNetworkAccessManager(owner);
        network->setProxy(proxy);
        QNetworkRequest request = web_request(address);
        request.setTransferTimeout(int(post.silence.count()));
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
        request.setRawHeader("Authorization", "Bearer " + post.client_id.toUtf8());
        QNetworkReply* reply = network->post(request, json_text(post.dicta).toUtf8());
        const auto finish = [network, reply, done] {
          network->deleteLater();
          done(post_result(*reply));
        };
        // Queued, so that the owner can be deleted then.
        QObject::connect(reply, &QNetworkReply::finished, owner, finish, Qt::QueuedConnection);
      });
}
