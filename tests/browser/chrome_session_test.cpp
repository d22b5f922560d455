#include "browser/chrome_session.h"

#include "browser/cdp_client.h"
#include "browser/test_browser.h"
#include "test_registry.h"

namespace {

// A computer of a test's own: its programs write down how they are started and then become a real
// Chromium without a window, which ends with the test.
class Computer {
 public:
  Computer() {
    QDir().mkdir(folder_.filePath("bin"));
    qputenv("PATH", QFile::encodeName(folder_.filePath("bin")) + ':' + path_);
    places.scraper_folder = folder_.filePath("Desktop/tools");
    places.chrome_programs = {folder_.filePath("google-chrome")};
    places.chromium_programs = {"dromble-chromium"};
    places.port = free_port();
  }
  ~Computer() {
    end_browsers();
    if (!QTest::qWaitFor([this] { return QDir(folder_.path()).removeRecursively(); }))
      qWarning("The browser's files can't be removed.");
    qputenv("PATH", path_);
  }
  void end_browsers() {
    for (const QByteArray& process : written("processes")) {
      ::kill(process.toInt(), SIGTERM);
      if (!QTest::qWaitFor([&] { return ::kill(process.toInt(), 0) != 0; }, 10'000))
        ::kill(process.toInt(), SIGKILL);
    }
    QFile::remove(folder_.filePath("processes"));
  }

  void install_chrome() { install(places.chrome_programs[0], chromium()); }
  void install_chromium() { install_chromium(chromium()); }
  void install_chromium(const QByteArray& command) {
    install(folder_.filePath("bin/dromble-chromium"), command);
  }
  // One line for each start: the name and all arguments.
  QByteArrayList starts() const { return written("starts"); }
  QString profile() const { return places.scraper_folder + "/MyChromeProfile"; }
  void write(const QString& path, const QByteArray& content = "x") const {
    QDir(folder_.path()).mkpath(QFileInfo(path).path());
    QVERIFY(write_file(folder_.filePath(path), content));
  }
  QString path(const QString& name) const { return folder_.filePath(name); }

  BrowserPlaces places;

 private:
  static QByteArray chromium() {
    return "exec " + QStandardPaths::findExecutable("chromium").toUtf8() + ' ' +
           TestBrowser::flags().join(' ').toUtf8() + " \"$@\"";
  }

  // Those that the system gives away to everybody who asks for any begin higher up.
  static int free_port() {
    QTcpServer server;
    int port = 10'000 + int(::getpid() % 20'000);
    while (!server.listen(QHostAddress::LocalHost, quint16(port))) ++port;
    return port;
  }

  void install(const QString& program, const QByteArray& command) const {
    const QByteArray folder = folder_.path().toUtf8();
    const QByteArray test = QByteArray::number(::getpid());
    const QByteArray end_with_test = "(while kill -0 " + test +
                                     "; do kill -0 $$ || exit; sleep 1; done; kill -9 $$)"
                                     " > /dev/null 2>&1 &\n";
    QVERIFY(write_file(program, "#!/bin/sh\necho \"$(basename $0) $*\" >> " + folder +
                                    "/starts\necho $$ >> " + folder + "/processes\n" +
                                    end_with_test + command + '\n'));
    QFile(program).setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
  }

  QByteArrayList written(const QString& file) const {
    QByteArrayList lines = read_file(folder_.filePath(file)).value_or({}).split('\n');
    lines.removeLast();
    return lines;
  }

  const QByteArray path_ = qgetenv("PATH");
  const QTemporaryDir folder_;
};

void ask_nobody(const ChromeSession::ProfileAnswer&) { QFAIL("There is no profile to copy."); }

}  // namespace

class ChromeSessionTest : public QObject {
  Q_OBJECT
 private slots:
  void opens_the_wanted_browser_or_the_other_one_data() {
    QTest::addColumn<bool>("has_chromium");
    QTest::addColumn<bool>("has_chrome");
    QTest::addColumn<bool>("wants_chrome");
    QTest::addColumn<QByteArray>("opened");
    QTest::newRow("Chromium") << true << true << false << QByteArray("dromble-chromium");
    QTest::newRow("Chrome") << true << true << true << QByteArray("google-chrome");
    QTest::newRow("no Chromium") << false << true << false << QByteArray("google-chrome");
    QTest::newRow("no Chrome") << true << false << true << QByteArray("dromble-chromium");
  }
  void opens_the_wanted_browser_or_the_other_one() {
    QFETCH(bool, has_chromium);
    QFETCH(bool, has_chrome);
    QFETCH(bool, wants_chrome);
    QFETCH(QByteArray, opened);
    Computer computer;
    if (has_chromium) computer.install_chromium();
    if (has_chrome) computer.install_chrome();
    ChromeSession session(computer.places, ask_nobody);
    QCOMPARE(outcome(session, wants_chrome), "opened");
    const QByteArray start = computer.starts().value(0);
    QByteArray expected = opened +
                          " --remote-debugging-port=" + QByteArray::number(computer.places.port) +
                          " --user-data-dir=" + computer.profile().toUtf8() +
                          " --start-maximized --disable-blink-features=AutomationControlled";
    if (opened == "dromble-chromium")
      expected +=
          " --user-agent=Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 "
          "(KHTML, like Gecko) Chrome/129.0.0.0 Safari/537.36";
    QCOMPARE(start, expected);
  }

  void all_share_one_browser_with_one_tab() {
    Computer computer;
    computer.install_chromium();
    ChromeSession session(computer.places, ask_nobody);
    int ready = 0;
    const auto count = [&](const Result<>& opened) { ready += opened.has_value(); };
    session.start_chrome_session(count);
    session.start_system_chrome_session(count);
    QCOMPARE(ready, 0);
    QTRY_COMPARE_WITH_TIMEOUT(ready, 2, 60'000);
    ChromeSession other(computer.places, ask_nobody);
    QCOMPARE(outcome(other), "opened");
    QCOMPARE(computer.starts().size(), 1);

    CdpClient client(computer.places.port);
    bool is_connected = false;
    client.connect_to_browser([&](CdpClient::Found) { is_connected = true; });
    QTRY_VERIFY(is_connected);
    QCOMPARE(client.tabs().size(), 1);
  }

  void an_open_browser_comes_to_the_front_only_for_the_user() {
    TestBrowser browser({{"/first", "1"}, {"/second", "2"}});
    const QString first = browser.open_page("/first");
    browser.close_tab(browser.first_tab());
    browser.open_page("/second");
    Computer computer;
    computer.places.port = browser.port();
    ChromeSession session(computer.places, ask_nobody);
    QTRY_COMPARE(browser.run_script(first, "document.visibilityState"), Json("hidden"));
    bool is_ready = false;
    session.start_behind([&](const Result<>& opened) { is_ready = opened.has_value(); });
    QTRY_VERIFY(is_ready);
    QCOMPARE(browser.run_script(first, "document.visibilityState"), Json("hidden"));
    session.start_behind([](const Result<>&) {});  // he has clicked right after that
    QCOMPARE(outcome(session), "opened");          // though none is installed
    QTRY_COMPARE(browser.run_script(first, "document.visibilityState"), Json("visible"));
    QVERIFY(!QFileInfo::exists(computer.places.scraper_folder));
  }

  void says_in_a_sentence_what_is_wrong() {
    Computer computer;
    ChromeSession session(computer.places, ask_nobody);
    QVERIFY(outcome(session).contains("please install Chromium"));

    QTcpServer server;
    QVERIFY(server.listen(QHostAddress::LocalHost, quint16(computer.places.port)));
    connect(&server, &QTcpServer::newConnection, &server,
            [&] { server.nextPendingConnection()->write("220 mail\r\n"); });
    computer.install_chromium("exit 1");
    const QString port = QString::number(computer.places.port);
    QVERIFY(outcome(session).contains("Port " + port + ", which the browser needs, is taken"));
    QCOMPARE(computer.starts(), QByteArrayList());
    server.close();

    const QString lock = computer.profile() + "/SingletonLock";
    QProcess killed;
    killed.start("true", {});
    const qint64 number = killed.processId();
    QVERIFY(killed.waitForFinished());
    QVERIFY(QDir().mkpath(computer.profile()));
    QVERIFY(QFile::link("host-" + QString::number(number), lock));
    QVERIFY(outcome(session).contains("has ended right after its start"));
    QVERIFY(QFile::remove(lock));
    QVERIFY(QFile::link("host-1", lock));
    QVERIFY(outcome(session).contains("already open, but without port " + port));
  }

  void the_users_profile_is_copied_only_when_he_agrees() {
    Computer computer;
    computer.install_chromium();
    computer.places.user_profile = computer.path("chrome/Default");
    computer.write("chrome/Default/notes", "secret");
    std::optional<bool> wish;
    int questions = 0;
    ChromeSession session(computer.places, [&](const auto& answer) {
      ++questions;
      answer(wish);
    });
    QCOMPARE(outcome(session), "");
    QVERIFY(!QFileInfo::exists(computer.places.scraper_folder));
    QCOMPARE(computer.starts(), QByteArrayList());

    for (const bool copies : {false, true}) {
      wish = copies;
      QCOMPARE(outcome(session), "opened");
      QCOMPARE(QFileInfo::exists(computer.profile() + "/Default/notes"), copies);
      computer.end_browsers();
      QVERIFY(QDir(computer.profile()).removeRecursively());
    }
    QCOMPARE(questions, 3);
  }

  void each_system_has_its_places() {
    qputenv("LOCALAPPDATA", "C:/Users/ann/AppData/Local");
    const BrowserPlaces windows = usual_browser_places("winnt");
    QCOMPARE(windows.chrome_programs.size(), 2);
    QCOMPARE(windows.user_profile, "C:/Users/ann/AppData/Local/Google/Chrome/User Data/Default");
    qunsetenv("LOCALAPPDATA");
    QCOMPARE(usual_browser_places("winnt").user_profile, "");
    QVERIFY(usual_browser_places("darwin").chromium_programs.contains(
        "/Applications/Chromium.app/Contents/MacOS/Chromium"));
    QCOMPARE(usual_browser_places("linux").user_profile,
             QDir::homePath() + "/.config/google-chrome/Default");
    QCOMPARE(usual_browser_places("freebsd").chrome_programs, QStringList());
  }

 private:
  // What the user is told when there is no browser.
  static QString outcome(ChromeSession& session, bool wants_chrome = false) {
    std::optional<Result<>> result;
    const auto done = [&](const Result<>& opened) { result = opened; };
    wants_chrome ? session.start_system_chrome_session(done) : session.start_chrome_session(done);
    if (!QTest::qWaitFor([&] { return result.has_value(); }, 60'000)) return "Nothing came.";
    return *result ? "opened" : result->error().english;
  }
};

const AddTest<ChromeSessionTest> add("chrome_session_test");
#include "chrome_session_test.moc"
