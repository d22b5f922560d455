#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

#include "base/result.h"

// Fernet tokens: encrypted and signed, so that a changed one is noticed. A key is 32 bytes as
// URL-safe Base64.

Result<QByteArray> encrypt_fernet(const QByteArray& plain, const QByteArray& key);
// With a given time, in seconds since 1970, and 16 random bytes that no other token has.
Result<QByteArray> encrypt_fernet(const QByteArray& plain, const QByteArray& key, qint64 seconds,
                                  const QByteArray& initial_vector);

// However old the token is.
Result<QByteArray> decrypt_fernet(const QByteArray& token, const QByteArray& key);
// The text in a token, or nothing for whatever reason.
std::optional<QString> decrypt_text(const QByteArray& encrypted_bytes, const QByteArray& key);
