/*
 * Runs a PageHighlighter against a real Chromium and checks what a user would notice: the marks in
 * a page, the scores and sites that are signalled, and the lines that are printed. The tests open
 * or change pages through the TestBrowser, while the highlighter reaches the same browser only by
 * its port. Marks are read back by a script inside the page, signals by spies that must exist
 * before the highlighter starts. Since both sides work asynchronously, most checks wait for a
 * state instead of expecting it at once.
 */
#include "browser/page_highlighter.h"

#include "browser/test_browser.h"
#include "printed.h"
#include "test_registry.h"

class PageHighlighterTest : public QObject {
  Q_OBJECT
 private slots:
  // Qt Test calls this before each test and cleanup() after it, so no marks, tabs or requests pass
  // from one test to the next. The browser has to come first, because the highlighter is given its
  // port.
  void init() {
    browser_ = std::make_unique<TestBrowser>(QMap<QString, QByteArray>{
        {"/tides", "<title>Tides</title><p>high tide, low tide</p>"},
        {"/moon", "<p>moon and tide</p>"},
        {"/storm", "<p>storm tide</p>"},
        {"/form",
         "<form action=/sent><p contenteditable>tide</p><textarea name=text>a tide"
         "</textarea></form>"}});
    highlighter_ = std::make_unique<PageHighlighter>(browser_->port());
  }
  void cleanup() {
    // The highlighter goes while its browser still runs. A test may have reset it already, which
    // does no harm.
    highlighter_.reset();
    browser_.reset();
  }

  void marks_the_page_that_was_opened_last() {
    QSignalSpy scores(highlighter_.get(), &PageHighlighter::score_changed);
    QSignalSpy sites(highlighter_.get(), &PageHighlighter::site_changed);
    const QString tides = browser_->open_page("/tides");
    highlighter_->start(words_);
    // A word is marked wherever it stands but scores once: two times "tide" give 3, not 6.
    QTRY_COMPARE(marks(tides), "tide tide");
    QTRY_COMPARE(told(scores), "3");
    QCOMPARE(told(sites), QUrl(browser_->url("/")).authority());

    const QString moon = browser_->open_page("/moon");
    QTRY_COMPARE(marks(moon), "moon tide");
    // "moon" and "tide" add up: 5 + 3 = 8.
    QTRY_COMPARE(told(scores), "3 8");
    const QString storm = browser_->open_page("/storm");
    // The page holds "tide" too, but the banned word "storm" brings the whole score down to 0.
    QTRY_COMPARE(told(scores), "3 8 0");
    // The tab stays and only its page changes, which has to give a new score as well. The ", 0"
    // makes a plain number the value of the script.
    browser_->run_script(storm, "location = '" + browser_->url("/moon") + "', 0");
    QTRY_COMPARE(told(scores), "3 8 0 8");
    browser_->close_tab(storm);
    QTRY_COMPARE(told(sites).count(' '), 0);  // all are of one site

    highlighter_->start({{{"moon", 1}}, {}, {}});
    // New words replace the old ones without a stop() in between: "tide" loses its mark in a page
    // that is already open.
    QTRY_COMPARE(marks(moon), "moon");
    QTRY_COMPARE(told(scores), "3 8 0 8 1");
    highlighter_->stop();
    QTRY_COMPARE(marks(moon) + marks(tides), "");

    highlighter_->start({{{"moon", 1}}, {}, {}});  // the score is shown again
    QTRY_COMPARE(told(scores), "3 8 0 8 1 1");
  }

  void a_page_that_is_no_html_has_a_score() {
    const QString tides = browser_->open_page("/tides");
    QSignalSpy scores(highlighter_.get(), &PageHighlighter::score_changed);
    highlighter_->start(words_);
    QTRY_COMPARE(told(scores), "3");
    // The new document is XML and has no body to search, yet a score of 0 must follow, or the 3 of
    // the page before would stay on show.
    browser_->run_script(tides, R"(
      location = URL.createObjectURL(new Blob(['<a/>'], { type: 'text/xml' })), 0)");
    QTRY_COMPARE(told(scores), "3 0");
  }

  void an_alert_holds_up_its_own_page_only() {
    const QString tides = browser_->open_page("/tides");
    QWebSocket user;  // only who has asked for news of a page can close its alerts
    user.setProxy(QNetworkProxy::NoProxy);
    QSignalSpy news(&user, &QWebSocket::textMessageReceived);
    user.open(QString("ws://127.0.0.1:%1/devtools/page/%2").arg(browser_->port()).arg(tides));
    QTRY_VERIFY(user.isValid());
    // The answer to this request is the first message, so a size of 1 means that the page now
    // reports its dialogs to this socket.
    user.sendTextMessage(R"({"id": 1, "method": "Page.enable"})");
    QTRY_COMPARE(news.size(), 1);

    highlighter_->start(words_);
    QTRY_COMPARE(marks(tides), "tide tide");
    // The timer lets the script return before the alert opens. Called directly, alert() would hold
    // back the answer that run_script waits for.
    browser_->run_script(tides, "setTimeout(() => alert('ebb')), 0");
    QTRY_VERIFY(news.last()[0].toString().contains("javascriptDialogOpening"));
    highlighter_->start(words_);  // the page has to answer, but can't
    const QString moon = browser_->open_page("/moon");
    QTRY_COMPARE(marks(moon), "moon tide");

    highlighter_->stop();
    QTRY_COMPARE(marks(moon), "");
    // Only now can the page run scripts again. Its marks must then go, although stop() was called
    // while it was blocked; asking for them any earlier would wait for an answer in vain.
    user.sendTextMessage(
        R"({"id": 2, "method": "Page.handleJavaScriptDialog", "params": {"accept": true}})");
    QTRY_COMPARE(marks(tides), "");
  }

  void all_marks_go_with_the_highlighter() {
    const QString tides = browser_->open_page("/tides");
    highlighter_->start(words_);
    QTRY_COMPARE(marks(tides), "tide tide");
    highlighter_.reset();
    QTRY_COMPARE(marks(tides), "");
  }

  // The browser keeps pages as they were for the way back.
  void a_page_that_comes_back_has_no_old_marks() {
    const QString tab = browser_->open_page("/tides");
    highlighter_->start(words_);
    QTRY_COMPARE(marks(tab), "tide tide");
    browser_->run_script(tab, "location = '/moon', 0");
    QTRY_COMPARE(marks(tab), "moon tide");
    highlighter_->stop();
    QTRY_COMPARE(marks(tab), "");
    browser_->run_script(tab, "history.back(), 0");
    // Only /tides has a title, so this shows that the way back is complete. The marks are then
    // compared without waiting, as old ones must not appear even for a moment.
    QTRY_COMPARE(browser_->run_script(tab, "document.title"), Json("Tides"));
    QCOMPARE(marks(tab), "");
  }

  // As after a crash of this program.
  void marks_that_were_left_behind_are_renewed() {
    const QString tides = browser_->open_page("/tides");
    let_page_ask_for_marks(*browser_, tides);
    browser_->run_script(tides,
                         "mark_page({ keywords: [['tide', 1]], banned: [], confidential: [] }), 0");
    // No waiting is needed, since mark_page sends its events synchronously and the marks are set
    // when it returns.
    QCOMPARE(marks(tides), "tide tide");
    highlighter_->start({{{"low", 1}}, {}, {}});
    // The highlighter never set the marks on "tide" itself, but has to remove them along with
    // setting its own.
    QTRY_COMPARE(marks(tides), "low");
    highlighter_->stop();
    QTRY_COMPARE(marks(tides), "");
  }

  void a_form_is_sent_as_it_was_written() {
    const QString form = browser_->open_page("/form");
    QSignalSpy scores(highlighter_.get(), &PageHighlighter::score_changed);
    highlighter_->start(words_);
    // Both texts of the page can be edited by the user, so "tide" counts in neither of them.
    QTRY_COMPARE(told(scores), "0");
    browser_->run_script(form, "document.querySelector('form').submit(), 0");
    QTRY_VERIFY(browser_->pages.requests().last().startsWith("GET /sent?text=a+tide HTTP"));
  }

  void waits_for_a_browser() {
    browser_->open_page("/tides");
    // Behind this door there is no browser at first.
    QTcpServer door;
    QVERIFY(door.listen(QHostAddress::LocalHost));
    int guests = 0;
    bool is_open = false;
    // The door passes bytes between highlighter and browser once is_open is set, and hangs up on
    // whoever comes before that. Each connection counts as one attempt of the highlighter.
    connect(&door, &QTcpServer::newConnection, &door, [&] {
      ++guests;
      QTcpSocket* guest = door.nextPendingConnection();
      if (!is_open) return guest->disconnectFromHost();
      // As a child of the guest, the socket to the browser is deleted together with it.
      auto* host = new QTcpSocket(guest);
      host->connectToHost(QHostAddress::LocalHost, browser_->port());
      const auto pass_on = [=] { host->write(guest->readAll()); };
      connect(host, &QTcpSocket::connected, guest, [=] {
        connect(guest, &QTcpSocket::readyRead, host, pass_on);
        // What the guest sent before the host was connected is waiting in its buffer, and no
        // further readyRead would announce it.
        pass_on();
      });
      connect(host, &QTcpSocket::readyRead, guest, [=] { guest->write(host->readAll()); });
      connect(host, &QTcpSocket::disconnected, guest, &QTcpSocket::disconnectFromHost);
      // A browser that has ended refuses the connection, which gives an error but no disconnected
      // signal. Without this line the guest would stay connected to nothing.
      connect(host, &QTcpSocket::errorOccurred, guest, &QTcpSocket::disconnectFromHost);
    });

    PageHighlighter highlighter(door.serverPort());
    QSignalSpy missing(&highlighter, &PageHighlighter::browser_missing);
    QSignalSpy scores(&highlighter, &PageHighlighter::score_changed);
    const QString output = printed([&] {
      highlighter.start(words_);
      QTRY_VERIFY(guests >= 3);
    });
    // Three or more failed attempts give a single signal.
    QCOMPARE(missing.size(), 1);
    QCOMPARE(output.count('\n'), 5);  // where it looks, and why that fails

    is_open = true;
    QTRY_COMPARE(told(scores), "3");
    QSignalSpy closed(&highlighter, &PageHighlighter::browser_closed);
    browser_->end();
    QTRY_COMPARE(closed.size(), 1);
    guests = 0;
    QTRY_VERIFY(guests >= 2);  // it goes on looking
    // A browser that was there and has closed is not reported as missing, even while the search
    // goes on.
    QCOMPARE(missing.size(), 1);
  }

  void prints_each_page_once_without_its_secrets_data() {
    QTest::addColumn<QString>("address");
    QTest::addColumn<QString>("printed_address");
    // In both columns %1 stands for the host and port of the test pages, known only at run time.
    // User, password, query and fragment must not be printed; of addresses without a host only the
    // scheme remains.
    QTest::newRow("page") << "http://sailor:secret@%1/tides?token=1#2"
                          << "http://%1/tides";
    QTest::newRow("source of a page") << "view-source:http://sailor:secret@%1/tides"
                                      << "view-source:";
    QTest::newRow("whole page") << "data:text/html,<title>Tides</title><p>my secret tide</p>"
                                << "data:";
  }
  void prints_each_page_once_without_its_secrets() {
    QFETCH(QString, address);
    QFETCH(QString, printed_address);
    const QString site = QUrl(browser_->url("/")).authority();
    const QString page =
        browser_
            ->ask_browser("Target.createTarget", {{"url", address.replace("%1", site)}})["targetId"]
            .to_string();
    // Target.createTarget answers before the page has loaded, so its text tells when it is there.
    QTRY_VERIFY(
        browser_->run_script(page, "document.body.textContent").to_string().contains("tide"));
    const QString title = browser_->run_script(page, "document.title").to_string();
    QSignalSpy scores(highlighter_.get(), &PageHighlighter::score_changed);
    const QString output = printed([&] {
      highlighter_->start(words_);
      QTRY_COMPARE(scores.size(), 1);
      browser_->run_script(page, "document.body.textContent = 'moon', 0");
      // The second score proves that the changed page was looked at again, while the output below
      // still names it once.
      QTRY_COMPARE(scores.size(), 2);
    });
    // The title and the address are filled in by one call, so a percent sign in the title can't be
    // taken for a place to fill.
    QCOMPARE(output, QString("正在连接到 http://127.0.0.1:%1 上的浏览器...\n"
                             "成功连接！将在页面 '%2' (%3) 上执行操作。\n")
                         .arg(browser_->port())
                         .arg(title, printed_address.replace("%1", site)));
  }

 private:
  QString marks(const QString& tab) {
    return browser_->run_script(tab, marks_in_page + ".map(({ text }) => text).join(' ')")
        .to_string();
  }
  // Joins the first argument of all signals so far, as in "3 8 0". A signal too many therefore
  // fails a comparison just as a wrong value does.
  static QString told(const QSignalSpy& signal) {
    QStringList values;
    for (const QList<QVariant>& arguments : signal) values.append(arguments[0].toString());
    return values.join(' ');
  }
  const HighlightWords words_{{{"tide", 3}, {"moon", 5}}, {"storm"}, {}};
  std::unique_ptr<TestBrowser> browser_;
  std::unique_ptr<PageHighlighter> highlighter_;
};

const AddTest<PageHighlighterTest> add("page_highlighter_test");
#include "page_highlighter_test.moc"
