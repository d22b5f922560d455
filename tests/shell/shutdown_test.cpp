#include "shell/shutdown.h"

#include "test_registry.h"

class ShutdownTest : public QObject {
  Q_OBJECT
 private slots:
  void every_step_runs_once() {
    Shutdown shutdown;
    QStringList done;
    shutdown.add(std::chrono::seconds(1), [&](QDeadlineTimer deadline) {
      done += deadline.hasExpired() ? "late" : "first";
      shutdown.close_self();  // a window that closes can lead here again
      throw std::runtime_error("broken");
    });
    shutdown.add(std::chrono::seconds(1), [&](QDeadlineTimer) { done += "second"; });
    for (int time = 0; time < 2; ++time) shutdown.close_self();
    QCOMPARE(done, QStringList({"first", "second"}));
  }
};

const AddTest<ShutdownTest> add("shutdown_test");
#include "shutdown_test.moc"
