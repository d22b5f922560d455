#include "base/background.h"

#include "base/app_state.h"
#include "base/files.h"
#include "test_registry.h"

class BackgroundTest : public QObject {
  Q_OBJECT
 private slots:
  void gives_the_value_on_the_owners_thread() {
    QThread* worker = nullptr;
    QThread* receiver = nullptr;
    QString value;
    in_background(
        this,
        [&worker] {
          worker = QThread::currentThread();
          return QString("done");
        },
        [&](const QString& text) {
          receiver = QThread::currentThread();
          value = text;
        });
    QTRY_COMPARE(value, "done");
    QCOMPARE(receiver, thread());
    QVERIFY(worker != thread());
  }

  void work_that_hangs_holds_up_nothing_else() {
    QSemaphore go;
    const int count = 2 * QThread::idealThreadCount();
    for (int i = 0; i < count; ++i) in_background([&go] { go.acquire(); });
    bool called = false;
    in_background(
        this, [] { return 1; }, [&called](int) { called = true; });
    QTRY_VERIFY(called);
    go.release(count);
    QThreadPool::globalInstance()->waitForDone();
  }

  void calls_nobody_whose_owner_is_gone() {
    QSemaphore go;
    bool called = false;
    auto owner = std::make_unique<QObject>();
    in_background(
        owner.get(),
        [&go] {
          go.acquire();
          return 1;
        },
        [&called](int) { called = true; });
    owner.reset();
    go.release();
    QThreadPool::globalInstance()->waitForDone();
    QCoreApplication::processEvents();
    QVERIFY(!called);
  }

  void logs_an_exception_and_answers_with_an_error() {
    const QTemporaryDir folder;
    app_state().error_log_file = folder.filePath("error_log.txt");
    std::optional<Result<int>> answer;
    in_background(
        this, []() -> Result<int> { throw std::runtime_error("no such tide"); },
        [&answer](const Result<int>& result) { answer = result; });
    QTRY_VERIFY(answer);
    QVERIFY(!*answer);
    const QString log = *read_text(app_state().error_log_file);
    static const QRegularExpression record(
        "^\\d{4}-\\d\\d-\\d\\d \\d\\d:\\d\\d:\\d\\d,\\d{3} - ERROR - An unhandled error occurred: "
        "std::runtime_error: no such tide\n");
    QVERIFY2(log.contains(record), qPrintable(log));
    app_state().error_log_file.clear();
  }
};

const AddTest<BackgroundTest> add("background_test");
#include "background_test.moc"
