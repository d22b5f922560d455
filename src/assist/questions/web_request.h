#pragma once

#include <QtNetwork/QNetworkProxy>
#include <QtNetwork/QNetworkRequest>

// Whether nobody on the way to it can read what is sent.
bool is_safe_address(const QUrl& address);

// For another thread: the system may look for its proxy in the network.
QNetworkProxy find_proxy(const QUrl& address);

// Goes to no other place than its address, so it can hold a key.
QNetworkRequest web_request(const QUrl& address);
