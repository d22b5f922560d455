#include "browser/blocked_page.h"

#include "test_registry.h"

class BlockedPageTest : public QObject {
  Q_OBJECT
 private slots:
  void an_ordinary_page_is_healthy() {
    QCOMPARE(detect_blocked_page("<p>Tides</p>", {}), PageVerdict());
  }
};

const AddTest<BlockedPageTest> add("blocked_page_test");
#include "blocked_page_test.moc"
