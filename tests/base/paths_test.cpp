/*
 * Checks path rules on plain strings: whether a path lies in a folder, where it ends up when a
 * file or folder moves, and where its extension begins.
 */
#include "base/paths.h"

#include <QDir>

#include "test_registry.h"

class PathsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_folder_holds_itself_and_what_is_beneath() {
    const QString here = QDir::currentPath();
    // Whole components are compared after "." and ".." are resolved, so /a/bc is not inside /a/b.
    // Relative paths count from the current directory, for which an empty folder stands too.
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

  void files_follow_their_folder() {
    QCOMPARE(path_after_move("/a/b/c.py", "/a/b", "/d"), "/d/c.py");
    QCOMPARE(path_after_move("/a/b.py", "/a/b.py", "/a/c.py"), "/a/c.py");
    // An empty path, or one outside what moved, comes back unchanged, and so does a path whose new
    // place is empty.
    for (const QString path : {"", "/a/bc/d.py"})
      QCOMPARE(path_after_move(path, "/a/b", "/d"), path);
    QCOMPARE(path_after_move("/a/b.py", "/a/b.py", ""), "/a/b.py");
  }

  void an_extension_begins_at_the_last_dot_of_the_name() {
    // Dots at the start belong to the name, so .env has no extension. The two parts joined give
    // the path again.
    const std::pair<QString, QString> cases[] = {
        {"/a.b/main.py", ".py"}, {"a.tar.gz", ".gz"}, {"/a.b/name", ""}, {".env", ""},
        {"..env.x", ".x"},       {"name.", "."},
    };
    for (const auto& [path, extension] : cases)
      QCOMPARE(split_extension(path), std::pair(path.chopped(extension.size()), extension));
  }
};

const AddTest<PathsTest> add("paths_test");
#include "paths_test.moc"
