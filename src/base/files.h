#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

#include "base/result.h"

Error could_not_save(const QString& path, const QString& reason);

// The whole content of a file; a folder or an unreadable file is an error.
Result<QByteArray> read_file(const QString& path);

// Replaces a file in one step: whatever goes wrong, the old content stays. Behind a link, the
// linked file is replaced and not the link.
Result<> write_file(const QString& path, const QByteArray& content);
// Only the user can read it, at no moment anybody else.
Result<> write_private_file(const QString& path, const QByteArray& content);
void make_private(const QString& path);

// Text from UTF-8 without any repair: nothing when the bytes are no UTF-8. A byte-order mark stays.
std::optional<QString> decode_utf8(const QByteArray& bytes);
// The same for the content of a file, which the error names.
Result<QString> decode_utf8(const QByteArray& content, const QString& path);

// A UTF-8 text file with every line end as a line feed.
Result<QString> read_text(const QString& path);
