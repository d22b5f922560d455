#include "run/console/draggable_window.h"

#include "run/console/text_browsers.h"
#include "test_registry.h"

class DraggableWindowTest : public QObject {
  Q_OBJECT
 private slots:
  void follows_the_left_button() {
    struct Case {
      Qt::MouseButton button;
      QPoint way;
      QPoint moved;
    };
    const Case cases[] = {{Qt::LeftButton, {5, -5}, {}},
                          {Qt::LeftButton, {6, 2}, {6, 2}},
                          {Qt::RightButton, {50, 0}, {}}};
    for (const auto& [button, way, moved] : cases) {
      DraggableWindow window;
      auto* browser = new ConsoleTextBrowser;  // which leaves the mouse to the window
      window.setCentralWidget(browser);
      window.move(100, 100);
      window.show();
      const QPoint place(50, 50);
      const auto send = [&](QEvent::Type type, const QPoint& position) {
        QMouseEvent event(type, position, window.mapToGlobal(position), button, button, {});
        QCoreApplication::sendEvent(browser->viewport(), &event);
      };
      const QPoint start = window.pos();
      send(QEvent::MouseButtonPress, place);
      QCOMPARE(window.cursor().shape() == Qt::ClosedHandCursor, button == Qt::LeftButton);
      send(QEvent::MouseMove, place + way);
      QCOMPARE(window.pos() - start, moved);
      send(QEvent::MouseButtonRelease, place);
      QCOMPARE(window.cursor().shape(), Qt::ArrowCursor);
    }
  }

  void a_link_leads_to_the_end() {
    LinkTextBrowser browser;
    browser.setOpenLinks(false);
    browser.setPlainText("text");
    QSignalSpy clicked(&browser, &QTextBrowser::anchorClicked);
    browser.anchorClicked(QUrl("file:///a.py"));
    QCOMPARE(clicked.size(), 1);
    QCOMPARE(browser.textCursor().position(), 4);
  }
};

const AddTest<DraggableWindowTest> add("draggable_window_test");
#include "draggable_window_test.moc"
