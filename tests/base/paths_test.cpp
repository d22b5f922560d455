#include "base/paths.h"

#include <QDir>

#include "test_registry.h"

class PathsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_folder_holds_itself_and_what_is_beneath() {
    const QString here = QDir::currentPath();
    const struct {
      QString folder, path;
      bool inside;
    } cases[] = {
        {"/a/b", "/a/b", true},
        {"/a/b/", "/a//b/./c", true},
        {"/a/b", "/a/b/c/../d", true},
        {"/a/b", "/a/bc", false},
        {"/a/b", "/a", false},
        {"/a/b", "/a/b/../c", false},
        {"/", "/a", true},
        {"/a", "/../a/b", true},
        {here, "sub/file.py", true},
        {"sub", here + "/sub", true},
        {"", "file.py", true},
        {"sub", "..", false},
    };
    for (const auto& [folder, path, inside] : cases)
      QVERIFY2(is_path_inside_folder(folder, path) == inside, qPrintable(folder + " | " + path));
  }
};

const AddTest<PathsTest> add("paths_test");
#include "paths_test.moc"
