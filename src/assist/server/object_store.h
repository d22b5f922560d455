#pragma once

#include <QDateTime>
#include <QtNetwork/QNetworkAccessManager>
#include <chrono>
#include <functional>
#include <optional>

// A bucket of an S3 service, and who may use it.
struct StoreAccess {
  QString endpoint;  // such as https://storage.example.com
  QString region;
  QString bucket;
  QString access_key_id;
  QString access_key_secret;
};

struct StoreLimits {
  std::chrono::milliseconds silence = std::chrono::seconds(10);
  qint64 answer_size = 16'000'000;
};

// Small files in such a bucket. No call waits: each calls back once, unless the store has gone.
class ObjectStore : public QObject {
 public:
  explicit ObjectStore(const StoreAccess& access, QObject* parent = nullptr,
                       const StoreLimits& limits = {});

  enum class Outcome { Done, Missing, Refused, Failed };
  using Done = std::function<void(Outcome outcome, const QByteArray& content)>;
  void put_object(const QString& key, const QByteArray& content, const Done& done);
  // Gives the whole content, or none: half of one has failed.
  void get_object(const QString& key, const Done& done);
  void delete_object(const QString& key, const Done& done);

 private:
  void send(const QByteArray& method, const QString& key, const QByteArray& content,
            const Done& done);
  void receive(QNetworkReply* reply, const Done& done, const std::function<void()>& send_again);

  const StoreAccess access_;
  const StoreLimits limits_;
  QNetworkAccessManager network_;
  std::optional<qint64> seconds_behind_;  // by which this computer's clock is wrong, once known
};

// What the service wants to see of a request (AWS Signature Version 4), by the names of headers.
QList<std::pair<QByteArray, QByteArray>> signed_headers(const StoreAccess& access,
                                                        const QByteArray& method,
                                                        const QUrl& address,
                                                        const QByteArray& content,
                                                        const QDateTime& time);
