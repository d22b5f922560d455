#include "browser/cdp_client.h"

#include "browser/test_browser.h"
#include "test_registry.h"

using Found = CdpClient::Found;

class CdpClientTest : public QObject {
  Q_OBJECT
 private slots:
  void finds_out_who_answers_at_the_port_data() {
    QTest::addColumn<QByteArray>("answer");
    QTest::addColumn<bool>("hangs_up");
    QTest::newRow("silent") << QByteArray() << false;
    QTest::newRow("hangs up") << QByteArray() << true;
    QTest::newRow("no web server") << QByteArray("220 mail\r\n") << true;
    QTest::newRow("no JSON") << QByteArray("HTTP/1.1 200 OK\r\n\r\nhello") << true;
    QTest::newRow("leads elsewhere") << QByteArray(
                                            "HTTP/1.1 302 Found\r\nLocation: /json/list\r\n"
                                            "Content-Length: 2\r\n\r\n{}")
                                     << true;
    QTest::newRow("no browser") << QByteArray("HTTP/1.1 200 OK\r\n\r\n{\"status\": \"ok\"}")
                                << true;
    QTest::newRow("no socket") << QByteArray(
                                      "HTTP/1.1 200 OK\r\n\r\n{\"webSocketDebuggerUrl\": "
                                      "\"ws://127.0.0.1/devtools/browser/1\"}")
                               << true;
  }
  void finds_out_who_answers_at_the_port() {
    QFETCH(QByteArray, answer);
    QFETCH(bool, hangs_up);
    QTcpServer server;
    QVERIFY(server.listen(QHostAddress::LocalHost));
    connect(&server, &QTcpServer::newConnection, &server, [&] {
      QTcpSocket* socket = server.nextPendingConnection();
      connect(socket, &QTcpSocket::readyRead, socket, [=] {
        socket->write(answer);
        if (hangs_up) socket->disconnectFromHost();
      });
    });
    CdpClient client(server.serverPort());
    QCOMPARE(connected(client), Found::OtherProgram);
    QVERIFY(!client.is_connected());

    server.close();
    QCOMPARE(connected(client), Found::Nobody);
  }

  void tabs_are_known_in_the_order_of_their_opening() {
    TestBrowser browser({{"/a", "a"}, {"/b", "b"}, {"/c", "c"}});
    browser.open_page("/a");
    const QString second = browser.open_page("/b");
    // Neither a private window nor the browser's own tools are a tab.
    const Json window = browser.ask_browser("Target.createBrowserContext", {})["browserContextId"];
    QVERIFY(!window.is_null());
    browser.ask_browser("Target.createTarget",
                        {{"url", browser.url("/a")}, {"browserContextId", window}});
    browser.ask_browser("Target.createTarget",
                        {{"url", "devtools://devtools/bundled/inspector.html"}});
    CdpClient client(browser.port());
    QCOMPARE(connected(client), Found::Browser);
    QCOMPARE(addresses(client), QStringList({"about:blank", browser.url("/a"), browser.url("/b")}));

    browser.open_page("/c");
    browser.close_tab(second);
    QTRY_COMPARE(addresses(client),
                 QStringList({"about:blank", browser.url("/a"), browser.url("/c")}));
    browser.run_script(client.tabs()[1].id, "history.pushState(0, '', '/a?next'), 0");
    QTRY_COMPARE(client.tabs()[1].url, browser.url("/a?next"));
  }

  void workers_can_end() {
    TestBrowser browser({{"/", ""}});
    CdpClient client(browser.port());
    QCOMPARE(connected(client), Found::Browser);
    browser.run_script(browser.open_page("/"), "new SharedWorker('data:text/javascript,'), 0");
    const auto is_attached = [&browser] {
      for (const Json& target : browser.ask_browser("Target.getTargets", {})["targetInfos"])
        if (target["type"].to_string() == "shared_worker") return target["attached"];
      return Json();
    };
    QTRY_COMPARE(is_attached(), Json(false));
  }

  void functions_share_the_page_but_no_variables() {
    TestBrowser browser({{"/", "<p>Tides</p><script>JSON.stringify = null; secret = 1</script>"},
                         {"/next", "<p>Next</p>"}});
    const QString tab = browser.open_page("/");
    CdpClient client(browser.port());
    QCOMPARE(connected(client), Found::Browser);
    const QString function =
        "words => [globalThis.count = (globalThis.count || 0) + 1, typeof secret,"
        " document.querySelector('p').textContent, words]";
    const JsonArray words{JsonArray{"zebra \U0001F993", 3}, JsonArray{"ant", 5}};
    QCOMPARE(*called(client, tab, function, words), JsonArray({1, "undefined", "Tides", words}));
    QCOMPARE(*called(client, tab, function, 7), JsonArray({2, "undefined", "Tides", 7}));
    QCOMPARE(browser.run_script(tab, "typeof count"), Json("undefined"));

    // Pages of another server live in another process, where the numbers begin anew.
    for (const char* host : {"127.0.0.1", "localhost"}) {
      const QString address = browser.url("/next").replace("127.0.0.1", host);
      browser.run_script(tab, "location = '" + address + "', 0");
      QTRY_COMPARE(
          called(client, tab, "() => document.readyState + location", {}).value_or({}).to_string(),
          "complete" + address);
      QCOMPARE(*called(client, tab, function, {}), JsonArray({1, "undefined", "Next", Json()}));
    }
  }

  void a_long_answer_arrives_whole() {
    TestBrowser browser;
    CdpClient client(browser.port());
    QCOMPARE(connected(client), Found::Browser);
    const QString text = QString("\u6f6e tide ").repeated(300'000);
    QVERIFY(*called(client, client.tabs()[0].id, "text => text + '.'", text) == Json(text + '.'));
  }

  void what_gets_no_answer_is_an_error() {
    TestBrowser browser({{"/", "<p>Tides</p>"}});
    const QString tab = browser.open_page("/");
    CdpClient client(browser.port());
    QVERIFY(!called(client, tab, "() => 1", {}));  // not connected yet
    QCOMPARE(connected(client), Found::Browser);
    QVERIFY(!called(client, "unknown", "() => 1", {}));
    const Result<Json> failed = called(client, tab, "() => missing.name", {});
    QVERIFY(!failed);
    QVERIFY2(failed.error().english.contains("missing is not defined"),
             qPrintable(failed.error().english));

    // An alert holds up its page until the tab is closed or the browser ends.
    std::optional<Result<Json>> in_closed_tab;
    client.call_function(tab, "() => alert(1)", {}, [&](const auto& it) { in_closed_tab = it; });
    QVERIFY(called(client, client.tabs()[0].id, "() => 1", {}));
    QVERIFY(!in_closed_tab);
    browser.close_tab(tab);
    QTRY_VERIFY(in_closed_tab);
    QVERIFY(!*in_closed_tab);

    std::optional<Result<Json>> at_the_end;
    QSignalSpy disconnected(&client, &CdpClient::disconnected);
    client.call_function(client.tabs()[0].id, "() => alert(1)", {},
                         [&](const auto& it) { at_the_end = it; });
    browser.end();
    QTRY_COMPARE(disconnected.size(), 1);
    QVERIFY(at_the_end && !*at_the_end);
    QVERIFY(!client.is_connected());
    QVERIFY(client.tabs().isEmpty());
    QCOMPARE(connected(client), Found::Nobody);
    QCOMPARE(disconnected.size(), 1);
  }

  void an_answer_may_delete_the_client() {
    TestBrowser browser;
    auto* client = new CdpClient(browser.port());
    QCOMPARE(connected(*client), Found::Browser);
    const QString tab = client->tabs()[0].id;
    bool is_deleted = false;
    client->call_function(tab, "() => 1", {}, [&](const auto&) {
      delete client;
      is_deleted = true;
    });
    client->call_function(tab, "() => 2", {}, [](const auto&) { QFAIL("nobody waits for it"); });
    QTRY_VERIFY(is_deleted);
    QTest::qWait(0);
  }

  void what_was_asked_last_is_done_when_the_client_goes() {
    TestBrowser browser;
    auto client = std::make_unique<CdpClient>(browser.port());
    QCOMPARE(connected(*client), Found::Browser);
    const QString tab = client->tabs()[0].id;
    QVERIFY(called(*client, tab, "() => 1", {}));
    client->call_function(tab, "text => { document.title = text }", "clean", [](const auto&) {});
    client->flush();
    client.reset();
    QTRY_COMPARE(browser.run_script(tab, "document.title"), Json("clean"));
  }

  void opens_shows_and_prints_tabs() {
    TestBrowser browser({{"/", "<p>Tides</p>"}});
    const QString page = browser.open_page("/");
    CdpClient client(browser.port());
    QCOMPARE(connected(client), Found::Browser);
    std::optional<Result<Json>> opened;
    client.open_tab([&](const auto& it) { opened = it; });
    QTRY_VERIFY(opened);
    QCOMPARE(client.tabs().last().id, (*opened)->to_string());
    QTRY_COMPARE(browser.run_script(page, "document.visibilityState"), Json("hidden"));
    client.bring_to_front(page, [](const auto&) {});
    QTRY_COMPARE(browser.run_script(page, "document.visibilityState"), Json("visible"));

    const QTemporaryDir folder;
    std::optional<Result<>> printed;
    client.print_to_pdf(page, folder.filePath("output.pdf"), [&](const auto& it) { printed = it; });
    QTRY_VERIFY(printed && *printed);
    QVERIFY(read_file(folder.filePath("output.pdf"))->startsWith("%PDF"));
  }

 private:
  template <typename Answer>
  static void wait_for(const std::optional<Answer>& answer) {
    if (answer) QFAIL("It was answered from within the call.");
    QTRY_VERIFY_WITH_TIMEOUT(answer, 60'000);
  }
  static std::optional<Found> connected(CdpClient& client) {
    std::optional<Found> result;
    client.connect_to_browser([&](Found found) { result = found; });
    wait_for(result);
    return result;
  }
  static Result<Json> called(CdpClient& client, const QString& tab, const QString& function,
                             const Json& argument) {
    std::optional<Result<Json>> result;
    client.call_function(tab, function, argument, [&](const auto& answer) { result = answer; });
    wait_for(result);
    return result.value_or(Error{ui_text("No answer came.", "")});
  }
  static QStringList addresses(const CdpClient& client) {
    QStringList all;
    for (const CdpClient::Tab& tab : client.tabs()) all.append(tab.url);
    return all;
  }
};

const AddTest<CdpClientTest> add("cdp_client_test");
#include "cdp_client_test.moc"
