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
  void a_text_file_is_read_or_the_user_hears_why_not() {
    const struct {
      QByteArray content;
      QString text;
      QString complaint = {};
    } cases[] = {{"why\n\n  潮汐", "why\n\n  潮汐"},
                 {"\xef\xbb\xbfwhy\r\nso\r\n", "why\nso\n"},
                 {"", ""},
                 {"caf\xe9", {}, "is no UTF-8 text"},
                 {QByteArray(10'000'001, 'a'), QString(10'000'001, 'a'), "Open it?"}};
    for (const auto& [content, text, complaint] : cases) {
      const QTemporaryDir folder;
      const QString path = folder.filePath("notes.txt");
      QVERIFY(write_file(path, content));
      QWidget window;
      TestHost host(window);
      CanvasMdiArea area({});
      FileTabBar tabs;
      CanvasRegistry registry(host, area, tabs);
      ProjectFiles files(host, host.messenger, registry);
      QSignalSpy read(&files, &ProjectFiles::text_file_read);
      files.open_file(path);
      const auto box = [&window] { return window.findChild<QMessageBox*>(); };
      QTRY_VERIFY(!read.isEmpty() || box());
      QCOMPARE(read.isEmpty(), !complaint.isEmpty());
      if (read.isEmpty()) {
        QVERIFY(box()->text().contains(complaint));
        box()->buttons().first()->click();
      }
      if (text.isNull()) continue;
      QTRY_COMPARE(read.size(), 1);
      QCOMPARE(read[0][0].toString(), text);
    }
  }
};

const AddTest<ProjectFilesTest> add("project_files_test");
#include "project_files_test.moc"
