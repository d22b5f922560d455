#include "assist/questions/json_post.h"

#include "assist/played_provider.h"
#include "test_registry.h"

using std::chrono_literals::operator""ms;

class JsonPostTest : public QObject {
  Q_OBJECT
 private slots:
  void tells_what_came_of_it_data() {
    QTest::addColumn<QByteArray>("reply");
    QTest::addColumn<QString>("result");  // with ' for "
    QTest::newRow("answered") << PlayedProvider::reply(200, "{\"b\": [1], \"a\": \"中\"}")
                              << "{'status': 'success', 'response': {'b': [1], 'a': '中'}}";
    QTest::newRow("not found") << PlayedProvider::reply(404, "{}")
                               << "{'status': 'error', 'message': 'HTTP error: ";
    QTest::newRow("broken")
        << QByteArray("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\n{}")
        << "{'status': 'error', 'message': 'Connection error: Check network or URL'}";
    QTest::newRow("no JSON") << PlayedProvider::reply(200, "<html>")
                             << "{'status': 'error', 'message': 'Request error: ";
    QTest::newRow("silent") << PlayedProvider::silence()
                            << "{'status': 'error', 'message': 'Request timeout'}";
  }
  void tells_what_came_of_it() {
    QFETCH(QByteArray, reply);
    QFETCH(QString, result);
    const PlayedProvider service({reply});
    JsonPost post{{{"z", "中"}, {"a", 1}}, "client 7", service.address() + "/in"};
    if (reply.isEmpty()) post.silence = 100ms;
    QString heard;
    send_data(this, post, [&heard](const JsonObject& answer) {
      heard = json_text(answer, {.ascii_only = false}).replace('"', '\'');
    });
    QTRY_VERIFY(!heard.isEmpty());
    QVERIFY2(heard.startsWith(result), qPrintable(heard));
    if (reply.isEmpty()) return;  // it may not even have got there
    const QByteArray request = service.requests().value(0);
    QVERIFY(request.startsWith("POST /in HTTP"));
    const QByteArray headers = request.toLower();  // some versions of Qt write them so
    QVERIFY(headers.contains("\r\nauthorization: bearer client 7\r\n"));
    QVERIFY(headers.contains("\r\ncontent-type: application/json\r\n"));
    QCOMPARE(*parse_json(request.mid(request.indexOf("\r\n\r\n") + 4)), Json(post.dicta));
  }
};

const AddTest<JsonPostTest> add("json_post_test");
#include "json_post_test.moc"
