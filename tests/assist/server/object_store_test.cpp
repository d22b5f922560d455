#include "assist/server/object_store.h"

#include "assist/played_provider.h"
#include "assist/played_store.h"
#include "test_registry.h"

namespace {

using std::chrono_literals::operator""ms;
using Outcome = ObjectStore::Outcome;

// What a store has called back with.
struct Heard {
  ObjectStore::Done keep() {
    return [this](Outcome outcome, const QByteArray& content) {
      outcomes += outcome;
      contents += content;
    };
  }
  QList<Outcome> outcomes;
  QByteArrayList contents;
};

}  // namespace

Q_DECLARE_METATYPE(Outcome)

class ObjectStoreTest : public QObject {
  Q_OBJECT
 private slots:
  void signs_as_the_service_does() {
    const StoreAccess access{"http://127.0.0.1:4571", "us-east-1", "relay", "id", "sec"};
    const QUrl address("http://127.0.0.1:4571/relay/ui/abc%20use%2075.txt");
    const QDateTime time = QDateTime::fromString("2024-05-01T02:00:00+02:00", Qt::ISODate);
    const auto headers = signed_headers(access, "PUT", address, {}, time);
    QVERIFY(headers.contains({"X-Amz-Date", "20240501T000000Z"}));
    QVERIFY(headers.contains(
        {"Authorization",
         "AWS4-HMAC-SHA256 Credential=id/20240501/us-east-1/s3/aws4_request, "
         "SignedHeaders=host;x-amz-content-sha256;x-amz-date, "
         "Signature=09767a53783731a4e50c8e5bce37c67a85f17a2057d9be2b0cbc2e32eee890f4"}));
  }

  void keeps_what_it_is_given_data() {
    QTest::addColumn<QString>("key");
    for (const char* key :
         {"a.txt", "ui/abc use 75.txt", "ui/中 文.txt", "1+1=2%2B &?#'(!)*~;:@$,"})
      QTest::newRow(key) << QString(key);
  }
  void keeps_what_it_is_given() {
    QFETCH(QString, key);
    PlayedStore played;
    ObjectStore store(played.config().store);
    Heard heard;
    const QByteArray content("\0中\r\n", 6);
    store.put_object(key, content, heard.keep());
    QTRY_COMPARE(heard.outcomes, QList{Outcome::Done});
    QCOMPARE(played.calls("PUT"), QByteArrayList{"200 " + key.toUtf8()});
    store.get_object(key, heard.keep());
    QTRY_COMPARE(heard.outcomes.size(), 2);
    store.delete_object(key, heard.keep());
    QTRY_COMPARE(heard.outcomes.size(), 3);
    store.get_object(key, heard.keep());
    QTRY_COMPARE(heard.outcomes.size(), 4);
    QCOMPARE(heard.outcomes,
             (QList{Outcome::Done, Outcome::Done, Outcome::Done, Outcome::Missing}));
    QCOMPARE(heard.contents, (QByteArrayList{"", content, "", ""}));
  }

  void refuses_a_wrong_secret() {
    PlayedStore played;
    StoreAccess access = played.config().store;
    access.access_key_secret += 'x';
    ObjectStore store(access);
    Heard heard;
    store.put_object("a", "b", heard.keep());
    QTRY_COMPARE(heard.outcomes, QList{Outcome::Refused});
  }

  void works_with_a_wrong_clock() {
    PlayedStore played;
    played.be("ahead");
    ObjectStore store(played.config().store);
    Heard heard;
    store.put_object("a", "b", heard.keep());
    QTRY_COMPARE(heard.outcomes, QList{Outcome::Done});
    store.get_object("a", heard.keep());
    QTRY_COMPARE(heard.contents, (QByteArrayList{"", "b"}));
    QCOMPARE(played.calls("PUT") + played.calls("GET"),
             (QByteArrayList{"403 a", "200 a", "200 a"}));
  }

  void tells_of_trouble_and_works_again_afterwards_data() {
    QTest::addColumn<QByteArray>("behaviour");
    QTest::addColumn<StoreLimits>("limits");
    QTest::addColumn<Outcome>("outcome");
    QTest::newRow("refused") << QByteArray("refusing") << StoreLimits() << Outcome::Refused;
    QTest::newRow("half an answer") << QByteArray("breaking") << StoreLimits() << Outcome::Failed;
    QTest::newRow("away") << QByteArray("away") << StoreLimits() << Outcome::Failed;
    QTest::newRow("silent") << QByteArray("silent") << StoreLimits{.silence = 100ms}
                            << Outcome::Failed;
    QTest::newRow("too long") << QByteArray("well") << StoreLimits{.answer_size = 1000}
                              << Outcome::Failed;
  }
  void tells_of_trouble_and_works_again_afterwards() {
    QFETCH(QByteArray, behaviour);
    QFETCH(StoreLimits, limits);
    QFETCH(Outcome, outcome);
    PlayedStore played;
    ObjectStore store(played.config().store);
    ObjectStore limited_store(played.config().store, nullptr, limits);
    Heard heard;
    const QByteArray content(100'000, 'x');
    store.put_object("a", content, heard.keep());
    QTRY_COMPARE(heard.outcomes, QList{Outcome::Done});
    played.be(behaviour);
    limited_store.get_object("a", heard.keep());
    QTRY_COMPARE(heard.outcomes, (QList{Outcome::Done, outcome}));
    played.be("well");
    store.get_object("a", heard.keep());
    QTRY_COMPARE(heard.outcomes, (QList{Outcome::Done, outcome, Outcome::Done}));
    QCOMPARE(heard.contents, (QByteArrayList{"", "", content}));
  }

  void other_answers_have_failed_data() {
    QTest::addColumn<QByteArray>("reply");
    QTest::newRow("elsewhere") << PlayedProvider::reply(307, {}, "Location: /other\r\n");
    QTest::newRow("out of order") << PlayedProvider::reply(503, "Slow down.");
    QTest::newRow("without its end")
        << QByteArray("HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n5\r\nhello\r\n");
  }
  void other_answers_have_failed() {
    QFETCH(QByteArray, reply);
    const PlayedProvider service({reply, PlayedProvider::reply(200, "no")});
    // A host that begins with the bucket's name stands for the bucket.
    ObjectStore store({service.address(), "r", "127", "id", "secret"});
    Heard heard;
    store.get_object("a +/中", heard.keep());
    QTRY_COMPARE(heard.outcomes, QList{Outcome::Failed});
    QCOMPARE(service.requests().size(), 1);
    QVERIFY(service.requests()[0].startsWith("GET /a%20%2B/%E4%B8%AD HTTP"));
  }

  void can_be_deleted_at_any_time() {
    PlayedStore played;
    auto store = std::make_unique<ObjectStore>(played.config().store);
    played.be("silent GET");
    bool is_called = false;
    store->get_object("a", [&is_called](Outcome, const QByteArray&) { is_called = true; });
    QTRY_COMPARE(played.calls("GET"), QByteArrayList{"0 a"});
    store->put_object("b", {}, [&store](Outcome, const QByteArray&) { store.reset(); });
    QTRY_VERIFY(!store);
    QCoreApplication::processEvents();
    QVERIFY(!is_called);
  }
};

const AddTest<ObjectStoreTest> add("object_store_test");
#include "object_store_test.moc"
