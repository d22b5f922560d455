#include "shell/project_files.h"

#include <QMessageBox>

#include "base/files.h"
#include "shell/canvas_registry.h"
#include "shell/canvas_sub_window.h"
#include "shell/file_tab_bar.h"
#include "shell/test_host.h"
#include "test_registry.h"

class ProjectFilesTest : public QObject {
  Q_OBJECT
 private slots:
  void a_text_file_is_read_or_the_user_hears_why_not_data() {
    QTest::addColumn<QByteArray>("content");
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("complaint");
    QTest::newRow("text") << QByteArray("why\n\n  潮汐") << "why\n\n  潮汐"
                          << "";
    QTest::newRow("from another system") << QByteArray("\xef\xbb\xbfwhy\r\nso\r\n") << "why\nso\n"
                                         << "";
    QTest::newRow("empty") << QByteArray() << ""
                           << "";
    QTest::newRow("no UTF-8") << QByteArray("caf\xe9") << ""
                              << "is no UTF-8 text";
    QTest::newRow("large") << QByteArray(10'000'001, 'a') << ""
                           << "too long for the AI area";
  }

  void a_text_file_is_read_or_the_user_hears_why_not() {
    QFETCH(QByteArray, content);
    QFETCH(QString, complaint);
    const QTemporaryDir folder;
    const QString path = folder.filePath("notes.txt");
    QVERIFY(write_file(path, content));
    QWidget window;
    TestHost host(window);
    CanvasMdiArea area({});
    FileTabBar tabs;
    CanvasRegistry registry(host, area, tabs);
    ProjectFiles files(host, registry);
    QSignalSpy read(&files, &ProjectFiles::text_file_read);
    files.open_file(path);
    const auto box = [&window] { return window.findChild<QMessageBox*>(); };
    QTRY_VERIFY(!read.isEmpty() || box());
    QCOMPARE(read.isEmpty(), !complaint.isEmpty());
    if (read.isEmpty())
      QVERIFY(box()->text().contains(complaint));
    else
      QTEST(read[0][1].toString(), "text");
  }
};

const AddTest<ProjectFilesTest> add("project_files_test");
#include "project_files_test.moc"
