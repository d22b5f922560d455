#include "voice/recogniser/listener_process.h"

#include <QSignalSpy>

#include "test_registry.h"

class ListenerProcessTest : public QObject {
  Q_OBJECT
 private slots:
  void one_that_hangs_is_told() {
    ListenerProcess process({}, nullptr, std::chrono::milliseconds(1));
    const QSignalSpy complained(&process, &ListenerProcess::complained);
    const QSignalSpy ended(&process, &ListenerProcess::ended);
    QTRY_COMPARE(ended.size(), 1);
    QVERIFY(!ended[0][0].toBool());
    QVERIFY(complained.value(0).value(0).value<UiText>().english.endsWith("doesn't answer."));
  }
};

const AddTest<ListenerProcessTest> add("listener_process_test");
#include "listener_process_test.moc"
