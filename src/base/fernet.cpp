#include "base/fernet.h"

#include <openssl/crypto.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <QDateTime>
#include <QMessageAuthenticationCode>
#include <QtEndian>
#include <memory>

#include "base/files.h"

namespace {

// A token is the version, 8 bytes of time, the initial vector, the cipher text and the signature.
constexpr char version = '\x80';
constexpr qsizetype vector_start = 9;
constexpr qsizetype block_size = 16;
constexpr qsizetype signature_size = 32;

Error no_encryption() {
  return {ui_text("Encryption does not work on this computer.", "此计算机无法进行加密。")};
}

struct Keys {
  QByteArray signing;
  QByteArray encryption;
};

Result<Keys> read_key(const QByteArray& key) {
  const auto bytes = QByteArray::fromBase64Encoding(
      key, QByteArray::Base64UrlEncoding | QByteArray::AbortOnBase64DecodingErrors);
  if (key.size() == 44 && bytes && bytes.decoded.size() == 32)
    return Keys{bytes.decoded.first(16), bytes.decoded.last(16)};
  return Error{ui_text("The encryption key is not 32 bytes in URL-safe Base64.",
                       "加密密钥不是以 URL 安全 Base64 编码的 32 个字节。")};
}

Result<QByteArray> random_bytes(int count) {
  QByteArray bytes(count, '\0');
  if (RAND_bytes(reinterpret_cast<uchar*>(bytes.data()), count) != 1) return no_encryption();
  return bytes;
}

QByteArray signature(const QByteArray& content, const Keys& keys) {
  return QMessageAuthenticationCode::hash(content, keys.signing, QCryptographicHash::Sha256);
}

enum class Direction { Decrypt, Encrypt };

// AES-128 in CBC mode; fails when the text to decrypt has no valid padding.
std::optional<QByteArray> run_cipher(Direction direction, const QByteArray& text, const Keys& keys,
                                     const QByteArray& initial_vector) {
  const auto bytes = [](const QByteArray& data) {
    return reinterpret_cast<const uchar*>(data.constData());
  };
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(
      EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  QByteArray result(text.size() + block_size, '\0');
  auto* const output = reinterpret_cast<uchar*>(result.data());
  int size = 0;
  int last_size = 0;
  if (EVP_CipherInit_ex2(context.get(), EVP_aes_128_cbc(), bytes(keys.encryption),
                         bytes(initial_vector), direction == Direction::Encrypt, nullptr) &&
      EVP_CipherUpdate(context.get(), output, &size, bytes(text), int(text.size())) &&
      EVP_CipherFinal_ex(context.get(), output + size, &last_size))
    return result.first(size + last_size);
  ERR_clear_error();  // or this thread's next TLS connection takes the error for its own
  return std::nullopt;
}

}  // namespace

Result<QByteArray> encrypt_fernet(const QByteArray& plain, const QByteArray& key) {
  const Result<QByteArray> initial_vector = random_bytes(block_size);
  if (!initial_vector) return initial_vector;
  return encrypt_fernet(plain, key, QDateTime::currentSecsSinceEpoch(), *initial_vector);
}

Result<QByteArray> encrypt_fernet(const QByteArray& plain, const QByteArray& key, qint64 seconds,
                                  const QByteArray& initial_vector) {
  Q_ASSERT(initial_vector.size() == block_size);
  const Result<Keys> keys = read_key(key);
  if (!keys) return Error{keys.error()};
  const auto text = run_cipher(Direction::Encrypt, plain, *keys, initial_vector);
  if (!text) return no_encryption();
  QByteArray time(sizeof seconds, '\0');
  qToBigEndian(seconds, time.data());
  const QByteArray content = version + time + initial_vector + *text;
  return (content + signature(content, *keys)).toBase64(QByteArray::Base64UrlEncoding);
}

Result<QByteArray> decrypt_fernet(const QByteArray& token, const QByteArray& key) {
  const Result<Keys> keys = read_key(key);
  if (!keys) return Error{keys.error()};
  const QByteArray data = QByteArray::fromBase64(token, QByteArray::Base64UrlEncoding);
  const QByteArray content = data.chopped(std::min(signature_size, data.size()));
  // Written back, the bytes must give the same token: the decoder skips what is no Base64.
  if (content.size() > vector_start + block_size &&
      data.toBase64(QByteArray::Base64UrlEncoding) == token &&
      CRYPTO_memcmp(signature(content, *keys).constData(), data.constData() + content.size(),
                    signature_size) == 0 &&
      content.front() == version) {
    const auto plain = run_cipher(Direction::Decrypt, content.sliced(vector_start + block_size),
                                  *keys, content.sliced(vector_start, block_size));
    if (plain) return *plain;
  }
  return Error{ui_text("The encrypted text is damaged or was made with another key.",
                       "加密文本已损坏，或是用其他密钥生成的。")};
}

std::optional<QString> decrypt_text(const QByteArray& encrypted_bytes, const QByteArray& key) {
  const Result<QByteArray> plain = decrypt_fernet(encrypted_bytes, key);
  return plain ? decode_utf8(*plain) : std::nullopt;
}
