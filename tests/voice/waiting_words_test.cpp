#include "voice/waiting_words.h"

#include "test_registry.h"

class WaitingWordsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_quiet_second_ends_the_waiting() {
    WaitingWords waiting;
    waiting.add_in_waiting_words("三");
    QTest::qWait(600);
    waiting.add_in_waiting_words("八");
    QTest::qWait(600);
    QCOMPARE(waiting.words(), QStringList({"三", "八"}));
    QTRY_VERIFY(waiting.words().isEmpty());
    waiting.add_in_waiting_words("一");
    waiting.clear_waiting_words();
    QVERIFY(waiting.words().isEmpty());
  }
};

const AddTest<WaitingWordsTest> add("waiting_words_test");
#include "waiting_words_test.moc"
