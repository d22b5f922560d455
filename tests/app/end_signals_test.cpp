#include "app/end_signals.h"

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "test_registry.h"

class EndSignalsTest : public QObject {
  Q_OBJECT
 private slots:
  void the_first_signals_ask_and_a_late_one_ends_the_program() {
    int requests = 0;
    follow_end_signals(this, [&requests] { ++requests; });
    const pid_t busy = ::fork();  // its event loop never runs
    if (busy == 0) {
      std::raise(SIGTERM);
      std::raise(SIGTERM);
      ::sleep(2);
      std::raise(SIGHUP);
      ::_exit(0);
    }
    int status = 0;
    QCOMPARE(::waitpid(busy, &status, 0), busy);
    QVERIFY(WIFSIGNALED(status));
    QCOMPARE(WTERMSIG(status), SIGHUP);

    QTRY_COMPARE(requests, 1);  // of the other process, whose pipe is this one's, too
  }
};

const AddTest<EndSignalsTest> add("end_signals_test");
#include "end_signals_test.moc"
