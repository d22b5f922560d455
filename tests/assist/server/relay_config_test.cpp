#include "assist/server/relay_config.h"

#include "base/files.h"
#include "test_registry.h"

namespace {

constexpr char cipher_key[] = "rAI0e-k7QZ1YnTpv6SYqVMTy1HkhYkN1uItECTz14Jg=";

// With the line that begins like `line` in place of the good one.
QByteArray relay_file(const QByteArray& line = {}) {
  QByteArray file;
  for (const QByteArray& good_line :
       {QByteArray("endpoint https://storage.example.com"), QByteArray("bucket relay"),
        QByteArray("access_key_id KeyId7"), QByteArray("access_key_secret Secret/+7="),
        QByteArray("cipher_key ") + cipher_key}) {
    const QByteArray name = good_line.first(good_line.indexOf(' '));
    file += (line.split(' ')[0] == name ? line : good_line) + '\n';
  }
  return file;
}

bool is_private(const QString& path) {
  return (QFile::permissions(path) & ~(QFile::ReadUser | QFile::WriteUser)) ==
         (QFile::ReadOwner | QFile::WriteOwner);
}

}  // namespace

class RelayConfigTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    path_ = folder_->filePath("relay.txt");
  }

  void there_is_no_relay_without_lines() {
    QVERIFY(read_relay_config(folder_->path()) && !*read_relay_config(folder_->path()));
    QVERIFY(write_file(path_, "\xef\xbb\xbf \r\n\n"));
    QVERIFY(read_relay_config(folder_->path()) && !*read_relay_config(folder_->path()));
    QCOMPARE(QDir(folder_->path()).entryList(QDir::Files), QStringList("relay.txt"));
  }

  void reads_the_lines_data() {
    QTest::addColumn<QByteArray>("file");
    QTest::addColumn<QString>("region");
    QTest::newRow("few") << relay_file() << "us-east-1";
    QTest::newRow("all") << "region cn-north-7\n" + relay_file() << "cn-north-7";
    QTest::newRow("edited elsewhere")
        << "\xef\xbb\xbf" + relay_file().replace('\n', " \t\r\n\r\n").replace(" ", " \t ")
        << "us-east-1";
  }
  void reads_the_lines() {
    QFETCH(QByteArray, file);
    QVERIFY(write_file(path_, file));
    QVERIFY(QFile::setPermissions(path_, QFile::ReadOwner | QFile::WriteOwner | QFile::ReadOther));
    const Result<std::optional<RelayConfig>> result = read_relay_config(folder_->path());
    QVERIFY2(result, result ? "" : qPrintable(result.error().english));
    const RelayConfig config = result->value();
    QCOMPARE(config.store.endpoint, "https://storage.example.com");
    QTEST(config.store.region, "region");
    QCOMPARE(config.store.bucket, "relay");
    QCOMPARE(config.store.access_key_id, "KeyId7");
    QCOMPARE(config.store.access_key_secret, "Secret/+7=");
    QCOMPARE(config.storage_cipher_key, cipher_key);
    QCOMPARE(config.client_id.size(), 36);
    QVERIFY(is_private(path_) && is_private(folder_->filePath("client_id.txt")));
    QCOMPARE(*read_file(path_), file);
  }

  void each_open_window_has_a_name_of_its_own() {
    QVERIFY(write_file(path_, relay_file()));
    const auto open_window = [this] { return read_relay_config(folder_->path())->value(); };
    std::optional<RelayConfig> first = open_window();
    const QString id = first->client_id;
    const RelayConfig second = open_window();
    QCOMPARE(QStringList({second.client_id, open_window().client_id}),
             QStringList({id + "_2", id + "_3"}));
    first.reset();
    QCOMPARE(open_window().client_id, id);
  }

  void tells_which_line_is_wrong_data() {
    QTest::addColumn<QByteArray>("line");
    for (const char* line :
         {"endpoint", "endpoint storage.example.com", "endpoint http://storage.example.com",
          "endpoint https://", "endpoint https://Secret@example.com", "bucket ", "access_key_id",
          "access_key_secret", "cipher_key", "cipher_key Secret"})
      QTest::newRow(line) << QByteArray(line);
  }
  void tells_which_line_is_wrong() {
    QFETCH(QByteArray, line);
    QVERIFY(write_file(path_, relay_file(line)));
    const Result<std::optional<RelayConfig>> config = read_relay_config(folder_->path());
    QVERIFY(!config);
    for (const QString& text : {config.error().english, config.error().chinese}) {
      QVERIFY2(text.contains(path_) && text.contains("“" + line.split(' ')[0]), qPrintable(text));
      QVERIFY2(!text.contains("Secret") && !text.contains(cipher_key), qPrintable(text));
    }
  }

  void takes_http_for_this_computer() {
    QVERIFY(write_file(path_, relay_file("endpoint http://127.0.0.1:4571/")));
    QVERIFY(read_relay_config(folder_->path()));
  }

 private:
  std::unique_ptr<QTemporaryDir> folder_;
  QString path_;
};

const AddTest<RelayConfigTest> add("relay_config_test");
#include "relay_config_test.moc"
