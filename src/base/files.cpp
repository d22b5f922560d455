/*
 * Reads and replaces whole files and turns their bytes into text. Reading goes from bytes through
 * strict UTF-8 decoding to uniform line ends, and stops with an error naming the file at the first
 * step that fails. Private writing prepares the file's rights and then hands over to the ordinary
 * replacement.
 */
#include "base/files.h"

#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <QStringDecoder>

#include "base/python_text.h"

namespace {

constexpr QFileDevice::Permissions owner_only = QFileDevice::ReadOwner | QFileDevice::WriteOwner;

}  // namespace

Error could_not_save(const QString& path, const QString& reason) {
  return {ui_text("Could not save %1: %2", "无法保存 %1：%2").arg(path, reason)};
}

Result<QByteArray> read_file(const QString& path) {
  const auto failed = [&path](const QString& reason) {
    return Error{ui_text("Could not read %1: %2", "无法读取 %1：%2").arg(path, reason)};
  };
  if (QFileInfo(path).isDir()) return failed("Is a directory");
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return failed(file.errorString());
  // readAll() returns what it got even when reading broke off, so only the error state tells
  // whether the content is complete.
  QByteArray content = file.readAll();
  if (file.error() != QFileDevice::NoError) return failed(file.errorString());
  return content;
}

Result<> write_file(const QString& path, const QByteArray& content) {
  QSaveFile file(path);
  // Without flush(), commit() misses a full disk when the content is small, and cuts the file.
  if (file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.flush() &&
      file.commit())
    return {};
  // Of a disk that filled up midway only the next byte tells it.
  if (file.isOpen() && file.write(" ") >= 0) file.flush();
  return could_not_save(path, file.errorString());
}

Result<> write_private_file(const QString& path, const QByteArray& content) {
  // The new file has the old one's rights before anything is written into it.
  QFile file(path);
  // Append makes a missing file but leaves the content of an existing one alone, so a failure here
  // loses nothing.
  if (!file.open(QIODevice::Append) || !file.setPermissions(owner_only))
    return could_not_save(path, file.errorString());
  return write_file(path, content);
}

void make_private(const QString& path) { QFile::setPermissions(path, owner_only); }

std::optional<QString> decode_utf8(const QByteArray& bytes) {
  // Stateless, because all the bytes are there: a character cut off at the end is an error and
  // isn't kept for a next call.
  QStringDecoder decoder(QStringDecoder::Utf8,
                         QStringDecoder::Flag::Stateless | QStringDecoder::Flag::ConvertInitialBom);
  QString text = decoder(bytes);
  if (decoder.hasError()) return std::nullopt;
  return text;
}

Result<QString> decode_utf8(const QByteArray& content, const QString& path) {
  std::optional<QString> text = decode_utf8(content);
  if (text) return *std::move(text);
  return Error{ui_text("%1 is no UTF-8 text.", "%1 不是 UTF-8 文本。").arg(path)};
}

Result<QString> read_text(const QString& path) {
  const Result<QByteArray> content = read_file(path);
  // An unreadable file is reported as such and never reaches the decoder.
  if (!content) return Error{content.error()};
  Result<QString> text = decode_utf8(*content, path);
  return text ? with_line_feeds(*std::move(text)) : text;
}
