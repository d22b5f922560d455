#include "shell/files/project_files.h"

#include <QAbstractButton>
#include <QMessageBox>

#include "base/files.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/test_host.h"
#include "test_registry.h"

class ProjectFilesTest : public QObject {
  Q_OBJECT
 private slots:
  void text_is_read_and_anything_else_opens_in_the_system() {
    const QByteArray programs = qgetenv("PATH");
    const auto find_programs = qScopeGuard([&] { qputenv("PATH", programs); });
    qputenv("PATH", "");  // so that nothing opens here
    const struct {
      QString name;
      QByteArray content;
      bool is_read;
      QString complaint = {};
    } cases[] = {{"notes.txt", "why\n\n  潮汐", true},
                 {"data.csv", "\xef\xbb\xbfwhy\r\nso\r\n", true},
                 {"LICENSE", "", true},
                 {"README.md", 'a' + QByteArray("é").repeated(100'000), true},
                 {"notes.txt", "caf\xe9", false, "is no UTF-8 text"},
                 {"logo.png", "\x89PNG", false, "Could not open"},
                 {"film", QByteArray(10'000'001, '\0'), false, "Could not open"},
                 {"data.csv", QByteArray(10'000'001, 'a'), true, "Open it?"}};
    for (const auto& [name, content, is_read, complaint] : cases) {
      const QTemporaryDir folder;
      const QString path = folder.filePath(name);
      QVERIFY(write_file(path, content));
      QWidget window;
      TestHost host(window);
      CanvasMdiArea area({});
      FileTabBar tabs;
      CanvasRegistry registry(host, area, tabs);
      ProjectFiles files(host, host.messenger, registry);
      QSignalSpy read(&files, &ProjectFiles::text_file_read);
      files.open_file(path, true);  // a double click begins with a click
      files.open_file(path);
      const auto box = [&window] { return window.findChild<QMessageBox*>(); };
      QTRY_VERIFY(!read.isEmpty() || box());
      QCOMPARE(read.isEmpty(), !complaint.isEmpty());
      if (read.isEmpty()) {
        QVERIFY(box()->text().contains(complaint));
        box()->buttons().first()->click();
      }
      if (!is_read) continue;
      QTRY_COMPARE(read.size(), 1);
      QCOMPARE(read[0][0].toString(), path);
      QCOMPARE(read[0][1].toString().toUtf8(), content);
    }
  }
};

const AddTest<ProjectFilesTest> add("project_files_test");
#include "project_files_test.moc"
