#pragma once

#include <signal.h>
#include <sys/prctl.h>

#include <QtNetwork/QNetworkAccessManager>
#include <QtNetwork/QNetworkProxy>
#include <QtNetwork/QNetworkReply>
#include <QtNetwork/QTcpServer>
#include <QtNetwork/QTcpSocket>
#include <QtTest>
#include <QtWebSockets/QWebSocket>

#include "base/files.h"
#include "base/ordered_json.h"
#include "browser/cdp_client.h"
#include "http_request.h"

// Pages by their path. They can be changed at any time.
class TestPages {
 public:
  explicit TestPages(const QMap<QString, QByteArray>& pages = {}) : pages_(pages) {
    server_.listen(QHostAddress::LocalHost);
    QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
      while (QTcpSocket* socket = server_.nextPendingConnection())
        QObject::connect(socket, &QTcpSocket::readyRead, &server_,
                         [this, socket] { read(*socket); });
    });
  }

  QByteArray& operator[](const QString& path) { return pages_[path]; }
  QString url(const QString& path) const {
    return "http://127.0.0.1:" + QString::number(server_.serverPort()) + path;
  }
  // Whole, with headers and what a form has sent.
  const QByteArrayList& requests() const { return requests_; }

 private:
  void read(QTcpSocket& socket) {
    const QByteArray request = take_http_request(socket);
    if (request.isEmpty()) return;
    requests_.append(request);
    const QString path = QUrl(QString::fromUtf8(request.split(' ').value(1))).path();
    const QByteArray page = pages_.value(path);
    socket.write((pages_.contains(path) ? "HTTP/1.1 200 OK" : "HTTP/1.1 404 Not Found") +
                 QByteArray("\r\nContent-Type: text/html; charset=utf-8\r\nConnection: close"
                            "\r\nContent-Length: ") +
                 QByteArray::number(page.size()) + "\r\n\r\n" + page);
    socket.disconnectFromHost();
  }

  QMap<QString, QByteArray> pages_;
  QByteArrayList requests_;
  QTcpServer server_;
};

// A real Chromium without a window, at a port of its own and with an empty profile. Its first tab
// is empty.
class TestBrowser {
 public:
  // For every Chromium that a test starts.
  static QStringList flags() {
    return {"--headless=new",
            "--disable-gpu",
            "--disable-quic",
            "--no-first-run",
            "--no-sandbox",  // which needs rights that not every machine gives
            "--disable-background-networking",
            "--disable-component-update",
            "--disable-sync"};
  }

  explicit TestBrowser(const QMap<QString, QByteArray>& pages_by_path = {}) : pages(pages_by_path) {
    network_.setProxy(QNetworkProxy::NoProxy);
    process_.setStandardOutputFile(QProcess::nullDevice());
    process_.setStandardErrorFile(QProcess::nullDevice());
    // It ends with the test, however that ends.
    process_.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
    process_.start("chromium", flags() << "--user-data-dir=" + profile_.path()
                                       << "--remote-debugging-port=0"
                                       << "about:blank");
    // The file can be there before its content.
    const bool is_there = QTest::qWaitFor(
        [this] {
          const QByteArrayList lines =
              read_file(profile_.filePath("DevToolsActivePort")).value_or({}).split('\n');
          port_ = lines[0].toInt();
          socket_path_ = QString::fromUtf8(lines.value(1));
          if (port_ == 0) return false;
          for (const Json& tab : parse_json(fetch("/json/list")).value_or({}))
            if (tab["type"].to_string() == "page") first_tab_ = tab["id"].to_string();
          return !first_tab_.isEmpty();
        },
        60'000);
    if (!is_there) qFatal("Chromium does not start: %s", qPrintable(process_.errorString()));
  }
  ~TestBrowser() { end(); }

  // As when the user closes it.
  void end() {
    process_.terminate();
    if (process_.state() != QProcess::NotRunning && !process_.waitForFinished()) {
      process_.kill();
      process_.waitForFinished();
    }
    // Its last helpers may still be writing.
    if (!QTest::qWaitFor([this] { return QDir(profile_.path()).removeRecursively(); }))
      qWarning("Chromium's profile can't be removed.");
  }

  int port() const { return port_; }
  QString url(const QString& path) const { return pages.url(path); }

  QString first_tab() const { return first_tab_; }
  // Opens a page in a new tab, waits until it has loaded and gives the tab's id.
  QString open_page(const QString& path) {
    const QByteArray place = "/json/new?" + url(path).toUtf8();
    const QString tab_id = parse_json(fetch(place, "PUT")).value_or({})["id"].to_string();
    const bool has_loaded = QTest::qWaitFor(
        [&] {
          return run_script(tab_id, "document.readyState + location").to_string() ==
                 "complete" + url(path);
        },
        60'000);
    if (!has_loaded) qWarning("%s does not load.", qPrintable(path));
    return tab_id;
  }
  void close_tab(const QString& tab_id) { fetch("/json/close/" + tab_id.toUtf8()); }

  // The value of an expression among the page's own scripts; of a promise, what it promises.
  Json run_script(const QString& tab_id, const QString& expression) {
    return ask("/devtools/page/" + tab_id, "Runtime.evaluate",
               {{"expression", expression},
                {"returnByValue", true},
                {"awaitPromise", true},
                {"userGesture", true}})["result"]["value"];
  }
  // What the browser itself answers in its debugging protocol.
  Json ask_browser(const QString& method, const JsonObject& parameters) {
    return ask(socket_path_, method, parameters);
  }

  TestPages pages;

 private:
  Json ask(const QString& path, const QString& method, const JsonObject& parameters) const {
    QWebSocket socket;
    socket.setProxy(QNetworkProxy::NoProxy);
    const JsonObject question{{"id", 1}, {"method", method}, {"params", parameters}};
    QObject::connect(&socket, &QWebSocket::connected, &socket,
                     [&] { socket.sendTextMessage(json_text(question)); });
    QSignalSpy answers(&socket, &QWebSocket::textMessageReceived);
    socket.open("ws://127.0.0.1:" + QString::number(port_) + path);
    if (QTest::qWaitFor([&] { return !answers.isEmpty(); }, 60'000))
      return parse_json(answers[0][0].toString()).value_or({})["result"];
    qWarning("%s gets no answer.", qPrintable(method));
    return {};
  }
  QByteArray fetch(const QByteArray& path, const QByteArray& method = "GET") {
    const QUrl address("http://127.0.0.1:" + QString::number(port_) + QString::fromUtf8(path));
    const std::unique_ptr<QNetworkReply> reply(
        network_.sendCustomRequest(QNetworkRequest(address), method));
    if (!QTest::qWaitFor([&] { return reply->isFinished(); }, 60'000)) return {};
    return reply->readAll();
  }

  const QTemporaryDir profile_;
  QNetworkAccessManager network_;
  QProcess process_;
  int port_ = 0;
  QString socket_path_;
  QString first_tab_;
};

// An expression for `run_script`: all marks in the order of the page, each with the name of its
// look and the number of letters before it.
inline const QString marks_in_page = R"([...CSS.highlights].flatMap(([look, ranges]) =>
  [...ranges].filter(({ startContainer }) => startContainer.isConnected).map((mark) => {
    const before = new Range();
    before.selectNodeContents(document.body);
    before.setEnd(mark.startContainer, mark.startOffset);
    const text = mark.startContainer.data.slice(mark.startOffset, mark.endOffset);
    return { look, text, start: String(before).length };
  })).sort((a, b) => a.start - b.start))";

// Gives the page's own scripts a function `mark_page`. The page is marked where the program has it
// done, apart from these scripts; both sides hear the page's events.
inline void let_page_ask_for_marks(TestBrowser& browser, const QString& tab_id) {
  Q_INIT_RESOURCE(page_highlight);
  const QString answer_page =
      "() => addEventListener('words', ({ detail }) => dispatchEvent("
      "new CustomEvent('found', { detail: JSON.stringify((" +
      QString::fromUtf8(*read_file(":/page_highlight.js")) + ")(JSON.parse(detail))) })))";
  CdpClient client(browser.port());
  bool is_ready = false;
  client.connect_to_browser([&](CdpClient::Found) {
    client.call_function(tab_id, answer_page, {}, [&](const auto& it) { is_ready = bool(it); });
  });
  if (!QTest::qWaitFor([&] { return is_ready; }, 60'000)) qWarning("Nobody marks the page.");
  browser.run_script(tab_id, R"(
    window.mark_page = (words) => {
      let found;
      addEventListener('found', ({ detail }) => (found = JSON.parse(detail)), { once: true });
      dispatchEvent(new CustomEvent('words', { detail: JSON.stringify(words) }));
      return found;
    };
    0)");
}
