#include "shell/browser_area.h"

#include <QtNetwork/QTcpServer>
#include <QtNetwork/QTcpSocket>

#include "browser/page_highlighter.h"
#include "browser/web_highlight_dialog.h"
#include "shell/look/text_overlay.h"
#include "shell/look/toast_label.h"
#include "shell/test_host.h"
#include "shell/test_window.h"
#include "test_registry.h"

namespace {

constexpr int nobodys_port = 1;

// The user has a Chrome profile, and a browser that ends at once.
struct TestArea {
  explicit TestArea(int port = nobodys_port) {
    QDir(folder.path()).mkdir("chrome");
    if (!write_file(folder.filePath("chrome/Login Data"), "secret")) qFatal("no profile");
    places.port = port;
    area = std::make_unique<BrowserArea>(places, host, host.messenger);
  }

  // The large text over everything.
  QString top_text() const {
    const auto* overlay = window.findChild<TextOverlay*>();
    return overlay && overlay->isVisible() ? overlay->findChild<QLabel*>()->text() : QString();
  }
  QString toast() const {
    for (const ToastLabel* toast : window.findChildren<ToastLabel*>())
      if (!toast->isHidden()) return toast->text();
    return {};
  }

  QMessageBox* box() const { return window.findChild<QMessageBox*>(); }

  QWidget window;
  TestHost host{window};
  const QTemporaryDir folder;
  BrowserPlaces places{folder.filePath("tools"), {}, {"true"}, folder.filePath("chrome")};
  std::unique_ptr<BrowserArea> area;
};

}  // namespace

class BrowserAreaTest : public QObject {
  Q_OBJECT
 private slots:
  void says_that_a_browser_is_coming_and_why_none_came() {
    QTcpServer other_program;
    QVERIFY(other_program.listen(QHostAddress::LocalHost));
    TestArea test(other_program.serverPort());
    test.area->open_chromium();
    QTRY_COMPARE(test.toast(), "Opening the browser...");
    test.area->open_chromium();
    QTRY_VERIFY(other_program.hasPendingConnections());
    QTcpSocket* connection = other_program.nextPendingConnection();
    connection->write("HTTP/1.0 200 OK\r\n\r\nno browser");
    connection->disconnectFromHost();
    QTRY_VERIFY(test.toast().startsWith("Could not open the browser!\n"));
    QVERIFY(test.toast().contains("taken by another program"));
  }

  void logins_are_copied_only_when_the_user_says_so_data() {
    QTest::addColumn<QString>("answer");
    QTest::addColumn<bool>("has_profile");
    QTest::addColumn<bool>("has_logins");
    QTest::newRow("copy") << "Copy" << true << true;
    QTest::newRow("empty") << "Empty Profile" << true << false;
    QTest::newRow("escape") << "" << false << false;
  }

  void logins_are_copied_only_when_the_user_says_so() {
    QFETCH(QString, answer);
    QFETCH(bool, has_profile);
    QFETCH(bool, has_logins);
    TestArea test;
    test.area->open_chrome();
    QTRY_VERIFY(test.box());
    QVERIFY(test.box()->text().contains(test.places.scraper_folder));
    if (answer.isEmpty()) QTest::keyClick(test.box(), Qt::Key_Escape);
    for (QAbstractButton* button : test.box()->buttons())
      if (button->text() == answer && button->isVisible()) button->click();
    QTRY_VERIFY(!test.box());
    const QString profile = test.places.scraper_folder + "/MyChromeProfile";
    QTRY_COMPARE(QFileInfo::exists(profile), has_profile);
    QCOMPARE(QFileInfo::exists(profile + "/Default/Login Data"), has_logins);
    if (!has_profile) QCOMPARE(test.toast(), "");
  }

  void the_newest_text_shows_and_then_the_one_before() {
    TestArea test;
    test.area->show_web_highlight();
    auto* dialog = test.window.findChild<WebHighlightDialog*>();
    QVERIFY(dialog->isVisible());
    auto* highlighter = test.area->findChild<PageHighlighter*>();
    const QSignalSpy scores(test.area.get(), &BrowserArea::score_changed);
    emit highlighter->score_changed(12);
    QTRY_COMPARE(test.top_text(), "12");
    test.area->show_program_text("page 3 of 9");
    QTRY_COMPARE(test.top_text(), "page 3 of 9");
    emit highlighter->score_changed(0);
    QTRY_COMPARE(test.top_text(), "0");
    test.area->show_program_text("page 4 of 9");
    QTRY_COMPARE(test.top_text(), "page 4 of 9");
    test.area->show_program_text({});  // it has ended
    QTRY_COMPARE(test.top_text(), "0");

    test.area->show_program_text("page 1 of 2");
    emit highlighter->score_changed(7);
    emit dialog->highlight_unwanted();
    QTRY_COMPARE(test.top_text(), "page 1 of 2");
    test.area->show_program_text({});
    QTRY_COMPARE(test.top_text(), "");

    test.area->show_program_text("42 pages");
    test.area->follow_program({});  // it has ended by itself
    QTRY_COMPARE(test.top_text(), "42 pages");
    emit highlighter->browser_closed();  // no page had a score
    TestArea later;
    later.area->show_program_text("later");
    QTRY_COMPARE(later.top_text(), "later");
    QCOMPARE(test.top_text(), "42 pages");
    emit dialog->highlight_unwanted();
    QTRY_COMPARE(test.top_text(), "");
    emit highlighter->score_changed(7);
    QTRY_COMPARE(test.top_text(), "7");
    emit dialog->highlight_unwanted();
    QTRY_COMPARE(test.top_text(), "");

    emit highlighter->score_changed(8);
    QTRY_COMPARE(test.top_text(), "8");
    emit highlighter->browser_closed();
    QTRY_COMPARE(test.top_text(), "");
    QCOMPARE(scores.size(), 5);
  }

  void no_text_outlives_the_window() {
    TestArea test;
    test.area->show_web_highlight();
    emit test.area->findChild<PageHighlighter*>()->score_changed(12);
    test.area->show_program_text("page 3 of 9");
    QTRY_COMPARE(test.top_text(), "page 3 of 9");
    test.area->close();
    test.area->show_program_text({});  // the program ends after that
    QTRY_COMPARE(test.top_text(), "");
  }

  void the_dialog_moves_the_score_and_tells_why_there_is_none() {
    TestArea test;
    test.area->show_web_highlight();
    auto* dialog = test.window.findChild<WebHighlightDialog*>();
    emit dialog->score_moved({300, 200});
    QCOMPARE(test.host.messenger.top_text_place(), QPoint(300, 200));
    emit dialog->noted(ui_text("No word is marked yet", {}));
    QCOMPARE(test.toast(), "No word is marked yet");
  }

  void two_buttons_open_the_same_dialog() {
    const TestWindow test;
    test.choose("AI Area");
    test.press("Highlight Keywords");
    auto* dialog = test.window->findChild<WebHighlightDialog*>();
    QVERIFY(dialog->isVisible());
    dialog->hide();
    test.press("Web Highlight");
    QVERIFY(dialog->isVisible());
    QCOMPARE(test.window->findChildren<WebHighlightDialog*>().size(), 1);
  }
};

const AddTest<BrowserAreaTest> add("browser_area_test");
#include "browser_area_test.moc"
