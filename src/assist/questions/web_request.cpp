#include "assist/questions/web_request.h"

namespace {

bool is_this_computer(const QUrl& address) {
  return QStringList{"localhost", "127.0.0.1", "::1"}.contains(address.host());
}

}  // namespace

bool is_safe_address(const QUrl& address) {
  if (address.scheme() == "http") return is_this_computer(address);
  return address.scheme() == "https" && !address.host().isEmpty();
}

QNetworkProxy find_proxy(const QUrl& address) {
  if (is_this_computer(address)) return QNetworkProxy::NoProxy;
  return QNetworkProxyFactory::systemProxyForQuery(QNetworkProxyQuery(address))
      .value(0, QNetworkProxy::NoProxy);
}

QNetworkRequest web_request(const QUrl& address) {
  QNetworkRequest request(address);
  // With some servers that of Qt 6.4 never ends (QTBUG-111417).
  request.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
  request.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                       QNetworkRequest::SameOriginRedirectPolicy);
  return request;
}
