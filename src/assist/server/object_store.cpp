#include "assist/server/object_store.h"

#include <QCryptographicHash>
#include <QMessageAuthenticationCode>
#include <QtNetwork/QNetworkReply>

#include "assist/questions/web_request.h"
#include "base/background.h"

namespace {

QByteArray sha256_hex(const QByteArray& content) {
  return QCryptographicHash::hash(content, QCryptographicHash::Sha256).toHex();
}

QUrl object_address(const StoreAccess& access, const QString& key) {
  QUrl address(access.endpoint);
  const bool is_host_of_bucket = address.host().startsWith(access.bucket + '.');
  const QString path = '/' + (is_host_of_bucket ? key : access.bucket + '/' + key);
  // With "+" encoded, too, which some services take for a blank.
  address.setPath(QString::fromLatin1(QUrl::toPercentEncoding(path, "/")), QUrl::TolerantMode);
  return address;
}

// When the service has answered.
QDateTime service_time(const QNetworkReply& reply) {
  QDateTime time = QLocale::c().toDateTime(QString::fromLatin1(reply.rawHeader("Date")),
                                           "ddd, dd MMM yyyy hh:mm:ss 'GMT'");
  time.setTimeSpec(Qt::UTC);
  return time;
}

ObjectStore::Outcome outcome_of(const QNetworkReply& reply) {
  const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
  if (status == 403) return ObjectStore::Outcome::Refused;
  if (status == 404) return ObjectStore::Outcome::Missing;
  const bool is_done = reply.error() == QNetworkReply::NoError && status / 100 == 2;
  return is_done ? ObjectStore::Outcome::Done : ObjectStore::Outcome::Failed;
}

}  // namespace

ObjectStore::ObjectStore(const StoreAccess& access, QObject* parent, const StoreLimits& limits)
    : QObject(parent), access_(access), limits_(limits) {
  network_.setTransferTimeout(int(limits.silence.count()));
}

void ObjectStore::put_object(const QString& key, const QByteArray& content, const Done& done) {
  send("PUT", key, content, done);
}

void ObjectStore::get_object(const QString& key, const Done& done) { send("GET", key, {}, done); }

void ObjectStore::delete_object(const QString& key, const Done& done) {
  send("DELETE", key, {}, done);
}

void ObjectStore::send(const QByteArray& method, const QString& key, const QByteArray& content,
                       const Done& done) {
  const QUrl address = object_address(access_, key);
  const auto prepare = [=, access = access_, behind = seconds_behind_.value_or(0)] {
    const QNetworkProxy proxy = find_proxy(address);
    const QDateTime now = QDateTime::currentDateTimeUtc().addSecs(behind);
    return std::pair(proxy, signed_headers(access, method, address, content, now));
  };
  in_background(this, prepare, [=, this](const auto& prepared) {
    const auto& [proxy, headers] = prepared;
    network_.setProxy(proxy);
    QNetworkRequest request = web_request(address);
    // Another address needs another signature.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                         QNetworkRequest::ManualRedirectPolicy);
    for (const auto& [name, value] : headers) request.setRawHeader(name, value);
    receive(network_.sendCustomRequest(request, method, content), done,
            [=, this] { send(method, key, content, done); });
  });
}

void ObjectStore::receive(QNetworkReply* reply, const Done& done,
                          const std::function<void()>& send_again) {
  connect(reply, &QNetworkReply::readyRead, this, [this, reply] {
    if (reply->bytesAvailable() > limits_.answer_size) reply->abort();
  });
  const auto finish = [=, this] {
    reply->deleteLater();
    const Outcome outcome = outcome_of(*reply);
    const QByteArray body = reply->readAll();
    // A signature holds for some minutes only.
    if (outcome == Outcome::Refused && !seconds_behind_ && body.contains("RequestTimeTooSkewed")) {
      seconds_behind_ = QDateTime::currentDateTimeUtc().secsTo(service_time(*reply));
      return send_again();
    }
    done(outcome, outcome == Outcome::Done ? body : QByteArray());
  };
  // Queued, so that the store can be deleted then.
  connect(reply, &QNetworkReply::finished, this, finish, Qt::QueuedConnection);
}

QList<std::pair<QByteArray, QByteArray>> signed_headers(const StoreAccess& access,
                                                        const QByteArray& method,
                                                        const QUrl& address,
                                                        const QByteArray& content,
                                                        const QDateTime& time) {
  const QByteArray time_stamp = time.toUTC().toString("yyyyMMdd'T'HHmmss'Z'").toLatin1();
  const QByteArray path = QUrl::toPercentEncoding(address.path(QUrl::FullyDecoded), "/");
  const QByteArray host = address.authority(QUrl::FullyEncoded).toLatin1();
  const QByteArray names = "host;x-amz-content-sha256;x-amz-date";
  const QByteArray request =
      method + '\n' + path + "\n\nhost:" + host + "\nx-amz-content-sha256:" + sha256_hex(content) +
      "\nx-amz-date:" + time_stamp + "\n\n" + names + '\n' + sha256_hex(content);

  const QByteArrayList scope = {time_stamp.first(8), access.region.toUtf8(), "s3", "aws4_request"};
  const auto sign = [](const QByteArray& key, const QByteArray& text) {
    return QMessageAuthenticationCode::hash(text, key, QCryptographicHash::Sha256);
  };
  QByteArray key = "AWS4" + access.access_key_secret.toUtf8();
  for (const QByteArray& part : scope) key = sign(key, part);
  const QByteArray text =
      "AWS4-HMAC-SHA256\n" + time_stamp + '\n' + scope.join('/') + '\n' + sha256_hex(request);
  return {{"X-Amz-Date", time_stamp},
          {"X-Amz-Content-SHA256", sha256_hex(content)},
          {"Authorization", "AWS4-HMAC-SHA256 Credential=" + access.access_key_id.toUtf8() + '/' +
                                scope.join('/') + ", SignedHeaders=" + names +
                                ", Signature=" + sign(key, text).toHex()}};
}
