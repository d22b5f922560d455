/*
 * Checks Fernet encryption against a fixed token, against damaged or senseless tokens and against
 * Python's cryptography package. The tests share the key and the token at the top. signed_token
 * puts a valid signature on any content, so that a refusal can be traced to the content alone.
 */
#include "base/fernet.h"

#include <QMessageAuthenticationCode>

#include "python.h"
#include "test_registry.h"

namespace {

const QByteArray key = "cw_0x689RpI-jtRR7oE8h_eQsKImvJapLeSbXpwF4e4=";
const QByteArray hello_token =
    "gAAAAAAdwJ6wAAECAwQFBgcICQoLDA0ODy021cpGVWKZ_eEwCG"
    "M4BLLF_5CV9dOPmrhuVUPgJobwOz7JcbmrR64jVmpU4IwqDA==";

// Signs with the first 16 of the key's 32 bytes, the half that Fernet keeps for signatures, and
// appends the 32 bytes of the HMAC.
QByteArray signed_token(const QByteArray& content) {
  const QByteArray signing_key =
      QByteArray::fromBase64(key, QByteArray::Base64UrlEncoding).first(16);
  return (content +
          QMessageAuthenticationCode::hash(content, signing_key, QCryptographicHash::Sha256))
      .toBase64(QByteArray::Base64UrlEncoding);
}

}  // namespace

class FernetTest : public QObject {
  Q_OBJECT
 private slots:
  void agrees_with_the_published_token() {
    const QByteArray vector = QByteArray::fromHex("000102030405060708090a0b0c0d0e0f");
    QCOMPARE(encrypt_fernet("hello", key, 499162800, vector).value_or({}), hello_token);
    QCOMPARE(decrypt_text(hello_token, key), "hello");
  }

  void one_changed_character_spoils_a_token() {
    // The last letter before == carries four unused bits: B instead of A there would decode to the
    // same bytes, yet the token has to be refused.
    for (qsizetype i = 0; i < hello_token.size(); ++i) {
      for (const char other : {'A', 'B', '-', '=', '+', '\n', '\0'}) {
        QByteArray changed = hello_token;
        changed[i] = other;
        if (other != hello_token[i]) QVERIFY2(!decrypt_fernet(changed, key), changed);
      }
    }
    QVERIFY(!decrypt_fernet(hello_token.chopped(2), key));
    QVERIFY(!decrypt_fernet(hello_token + '\n', key));
  }

  // A signature only tells who wrote a token, not that it makes sense.
  void refuses_signed_nonsense() {
    const QByteArray content =
        QByteArray::fromBase64(hello_token, QByteArray::Base64UrlEncoding).chopped(32);
    // Good content has to pass first; otherwise the refusals below could come from a bad
    // signature.
    QCOMPARE(decrypt_text(signed_token(content), key), "hello");
    const QByteArray other_version = '\x81' + content.sliced(1);
    const QByteArray wrong_padding = content.first(25) + QByteArray(16, '\0');
    // The first 25 of the 41 unsigned bytes are version, time and vector. So 0, 9 and 25 bytes
    // have no cipher block, and 40 leave an incomplete one.
    for (const QByteArray& nonsense : {QByteArray(), content.first(9), content.first(25),
                                       content.chopped(1), other_version, wrong_padding})
      QVERIFY2(!decrypt_fernet(signed_token(nonsense), key), nonsense.toHex());
  }

  void gives_no_text_for_a_wrong_key_or_other_bytes() {
    const QByteArray other_key = QByteArray(32, 'k').toBase64();
    for (const QByteArray& wrong :
         {other_key, QByteArray(), key.chopped(1), key + '=', key.toUpper()})
      QCOMPARE(decrypt_text(hello_token, wrong), std::nullopt);
    // Here the key is right but the bytes are not UTF-8: one that never occurs in it, and a
    // character cut after two of three bytes.
    for (const char* plain : {"\xff", "cut \xe4\xb8"})
      QCOMPARE(decrypt_text(encrypt_fernet(plain, key).value_or({}), key), std::nullopt);
  }

  void exchanges_tokens_with_python() {
    // 15 and 16 bytes stand on both sides of a block's edge: 16 need a second block just for
    // padding.
    const QStringList texts = {"", "fifteen letters", "sixteen letters!", "变量 = 1\r\n",
                               QString(70000, 'x')};
    QStringList arguments = {key};
    // No time is passed, so the tokens must carry the current one: Python refuses what is older
    // than its ttl of 600 seconds.
    for (const QString& text : texts) arguments += encrypt_fernet(text.toUtf8(), key).value_or({});
    const QByteArray output = run_python(R"(
import sys
from cryptography.fernet import Fernet
fernet = Fernet(sys.argv[1])
for token in sys.argv[2:]:
    print(fernet.encrypt(fernet.decrypt(token.encode(), ttl=600)).decode()))",
                                         {}, arguments);
    const QList<QByteArray> answers = output.trimmed().split('\n');
    QCOMPARE(answers.size(), texts.size());
    for (qsizetype i = 0; i < texts.size(); ++i) QCOMPARE(decrypt_text(answers[i], key), texts[i]);
  }
};

const AddTest<FernetTest> add("fernet_test");
#include "fernet_test.moc"
