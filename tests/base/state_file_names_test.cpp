#include "base/state_file_names.h"

#include "test_registry.h"

class StateFileNamesTest : public QObject {
  Q_OBJECT
 private slots:
  void a_path_becomes_a_name_data() {
    QTest::addColumn<QString>("path");
    QTest::addColumn<QString>("name");
    QTest::newRow("usual") << "/home/ann/proj/main.py"
                           << "_home_ann_proj_main.json";
    QTest::newRow("with steps") << "/home/ann/x/..//proj/./main.py"
                                << "_home_ann_proj_main.json";
    QTest::newRow("the last .py counts") << "/x.pyw/a.py.bak"
                                         << "_x.pyw_a.json";
    QTest::newRow("no .py") << "/home/安 n/notes.txt"
                            << "_home_安 n_notes.txt.json";
    QTest::newRow("relative") << "main.py" << QDir::currentPath().replace('/', '_') + "_main.json";
  }

  void a_path_becomes_a_name() {
    QFETCH(QString, path);
    QTEST(state_file_name(path, ".json"), "name");
  }

  void long_paths_get_names_that_a_disk_takes() {
    const QTemporaryDir folder;
    const QString end = "/" + QString(80, u'深') + "/main.py";
    QSet<QString> names;
    for (const char* begin : {"/a", "/bc", "/def"}) {  // cuts a character at each place
      const QString name = state_file_name(begin + end, ".json");
      names += name;
      QVERIFY(name.endsWith("深_main.json"));
      QTemporaryFile file(folder.filePath(name) + ".XXXXXX");  // as when it is written
      QVERIFY2(file.open(), qPrintable(file.errorString()));
    }
    QCOMPARE(names.size(), 3);
  }

  void no_two_files_share_a_safety_copy() {
    QCOMPARE(backup_file_path("/res", "/home/main.py"), "/res/Plenwick_backup/_home_main.py");
    QSet<QString> paths;
    for (const char* path : {"/a/b/c.py", "/a_b/c.py", "/a/b_c.py", "/a/b/c.pyw", "/a/b/c"})
      paths += backup_file_path("/res", path);
    QCOMPARE(paths.size(), 5);
  }
};

const AddTest<StateFileNamesTest> add("state_file_names_test");
#include "state_file_names_test.moc"
