#include "assist/questions/ai_model_keys.h"

#include <QSignalSpy>

#include "base/files.h"
#include "test_registry.h"

namespace {

constexpr QFileDevice::Permissions everybody_reads =
    QFileDevice::ReadOwner | QFileDevice::WriteOwner | QFileDevice::ReadGroup |
    QFileDevice::ReadOther;

struct KeyFile {
  explicit KeyFile(const QByteArray& content = {}) {
    QFile file(path);
    if (!content.isEmpty() && file.open(QIODevice::WriteOnly)) file.write(content);
    open_to_all();
  }
  void open_to_all() const { QFile::setPermissions(path, everybody_reads); }
  QByteArray content() const { return read_file(path).value_or({}); }
  bool is_private() const {
    return !(QFile::permissions(path) & (QFileDevice::ReadGroup | QFileDevice::ReadOther));
  }

  const QTemporaryDir folder;
  const QString path = folder.filePath("ai_model_words.txt");
};

}  // namespace

class AiModelKeysTest : public QObject {
  Q_OBJECT
 private slots:
  void reads_the_key_file_data() {
    QTest::addColumn<QByteArray>("file");
    QTest::addColumn<QString>("model");
    QTest::addColumn<QString>("key");
    QTest::newRow("none") << QByteArray() << ""
                          << "";
    QTest::newRow("model and key") << QByteArray(
                                          "gemini-2.5-pro K0\nqwen-plus K2\ngemini-2.5-pro K1\n"
                                          "using gemini-2.5-pro\n")
                                   << "gemini-2.5-pro"
                                   << "K1";
    QTest::newRow("no key") << QByteArray("using qwen-plus\nkimi-latest K") << "qwen-plus"
                            << "";
    QTest::newRow("unknown model") << QByteArray("new-1 K\nusing new-1\n") << "new-1"
                                   << "";
    QTest::newRow("unreadable lines")
        << QByteArray(
               "using qwen-plus now\r\n\r\n  qwen-plus\tK \r\nqwen-plus A B\r\n\xff\r\n"
               "using  qwen-plus\r\n")
        << "qwen-plus"
        << "K";
  }
  void reads_the_key_file() {
    QFETCH(QByteArray, file);
    const KeyFile key_file(file);
    AiModelKeys models;
    models.load(key_file.folder.path());
    QTEST(models.current_ai_model(), "model");
    QTEST(models.current_ai_model_key(), "key");
    QVERIFY(QFile::exists(key_file.path) && key_file.is_private());
    QCOMPARE(key_file.content(), file);
  }

  void keeps_models_and_keys_for_the_next_time() {
    const KeyFile file("qwen-plus K1\nx y\nusing qwen-plus\n");
    {
      AiModelKeys models;
      models.load(file.folder.path());
      const QSignalSpy changed(&models, &AiModelKeys::changed);
      models.change_ai_model("kimi-latest", " \n");
      QCOMPARE(models.current_ai_model(), "qwen-plus");
      QCOMPARE(changed.size(), 0);

      file.open_to_all();
      models.change_ai_model("kimi-latest", " K2\r\n\u00a0k 2\u200b\u2028");
      QCOMPARE(models.current_ai_model_key(), "K2k2");
      models.change_ai_model("qwen-plus", "");
      QCOMPARE(models.current_ai_model_key(), "K1");
      QCOMPARE(changed.size(), 2);
      QVERIFY(models.has_key("kimi-latest") && !models.has_key("grok-4-latest"));
    }
    QCOMPARE(file.content(), "qwen-plus K1\nusing qwen-plus\nkimi-latest K2k2\n");
    QVERIFY(file.is_private());
  }

  void tells_when_the_keys_cannot_be_kept() {
    const KeyFile file;
    AiModelKeys models;
    models.load(file.folder.path());
    const QSignalSpy failed(&models, &AiModelKeys::write_failed);
    QFile::remove(file.path);
    QVERIFY(QDir().mkdir(file.path));
    models.change_ai_model("qwen-plus", "Secret");
    QTRY_COMPARE(failed.size(), 1);
    const UiText error = failed[0][0].value<UiText>();
    QVERIFY(error.english.startsWith("Could not save " + file.path));
    QVERIFY(!error.english.contains("Secret"));
  }
};

const AddTest<AiModelKeysTest> add("ai_model_keys_test");
#include "ai_model_keys_test.moc"
