#include "canvas/editing/update_again_worker.h"

#include "base/files.h"
#include "test_registry.h"

class UpdateAgainWorkerTest : public QObject {
  Q_OBJECT
 private slots:
  void lines_are_written_in_their_order_whatever_fails() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("tide.py");
    QVERIFY(write_file(path, "def f():\n    a\n    b\nc"));
    UpdateAgainWorker worker;
    worker.update_again({folder.filePath("missing.py"), 1, "x", 0});
    worker.update_again({path, 2, "first", 4});
    worker.update_again({path, 20, "beyond the end", 0});
    worker.update_again({path, 2, "second", 8});
    worker.update_again({path, 4, "last", 0});
    QTRY_COMPARE(*read_file(path), "def f():\n        second\n    b\nlast\n");
  }
};

const AddTest<UpdateAgainWorkerTest> add("update_again_worker_test");
#include "update_again_worker_test.moc"
