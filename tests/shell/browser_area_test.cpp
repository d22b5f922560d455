#include "shell/browser_area.h"

#include "browser/page_highlighter.h"
#include "browser/web_highlight_dialog.h"
#include "shell/test_host.h"
#include "shell/test_window.h"
#include "shell/text_overlay.h"
#include "shell/toast_label.h"
#include "test_registry.h"

namespace {

constexpr int nobodys_port = 1;

struct TestArea {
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

  QWidget window;
  TestHost host{window};
  const QTemporaryDir folder;
  BrowserPlaces places{folder.filePath("tools"), {}, {}, {}, nobodys_port};
  BrowserArea area{places, host, host.messenger};
};

}  // namespace

class BrowserAreaTest : public QObject {
  Q_OBJECT
 private slots:
  void the_newest_text_shows_and_then_the_one_before() {
    TestArea test;
    test.area.show_web_highlight();
    auto* dialog = test.window.findChild<WebHighlightDialog*>();
    QVERIFY(dialog->isVisible());
    auto* highlighter = test.area.findChild<PageHighlighter*>();
    emit highlighter->score_changed(12);
    QTRY_COMPARE(test.top_text(), "12");
    test.area.show_program_text("page 3 of 9");
    QTRY_COMPARE(test.top_text(), "page 3 of 9");
    emit highlighter->score_changed(0);
    QTRY_COMPARE(test.top_text(), "0");
    test.area.show_program_text("page 4 of 9");
    QTRY_COMPARE(test.top_text(), "page 4 of 9");
    test.area.show_program_text({});  // it has ended
    QTRY_COMPARE(test.top_text(), "0");

    test.area.show_program_text("page 1 of 2");
    emit highlighter->score_changed(7);
    emit dialog->highlight_unwanted();
    QTRY_COMPARE(test.top_text(), "page 1 of 2");
    test.area.show_program_text({});
    QTRY_COMPARE(test.top_text(), "");
  }

  void the_dialog_moves_the_score() {
    TestArea test;
    test.area.show_web_highlight();
    emit test.window.findChild<WebHighlightDialog*>()->score_moved({300, 200});
    QCOMPARE(test.host.messenger.top_text_place(), QPoint(300, 200));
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
