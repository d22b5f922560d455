#include "shell/canvases/canvas_state_files.h"

#include "base/files.h"
#include "base/state_file_names.h"
#include "test_registry.h"

class CanvasStateFilesTest : public QObject {
  Q_OBJECT
 private slots:
  void are_made_once() {
    const QTemporaryDir folder;
    const QString python_file = "/home/ann/proj/main.py";
    const auto [json, pkl] = get_json_pkl_paths_from_py(folder.path(), python_file);
    QCOMPARE(json, folder.filePath("Plenwick_json/_home_ann_proj_main.json"));
    QCOMPARE(pkl, folder.filePath("Plenwick_pkl/_home_ann_proj_main.pkl"));
    QCOMPARE(check_json_file_existed(folder.path(), python_file), QStringList());
    QCOMPARE(*read_file(json), QByteArray());

    QProcess python;  // reads it as its own
    python.start("/usr/bin/python3",
                 {"-c", "import pickle, sys; print(pickle.load(open(sys.argv[1], 'rb')))", pkl});
    QVERIFY(python.waitForFinished());
    QCOMPARE(python.readAllStandardOutput(), "{}\n");

    const QStringList lines{python_file, "level\tcolumns\t2"};
    QVERIFY(write_file(json, lines.join('\n').toUtf8()) && QFile::remove(pkl));
    QCOMPARE(check_json_file_existed(folder.path(), python_file), lines);
    QVERIFY(!QFileInfo::exists(pkl));
  }

  void go_along_with_moved_files() {
    const QTemporaryDir folder;
    const QString project = folder.filePath("a_b");
    const QString moved = folder.filePath("moved");
    QVERIFY(QDir().mkpath(project + "/lib"));
    const auto lines = [](const QString& file) { return QStringList{file, "level\tcolumns\t2"}; };
    for (const QString name : {"/tide.py", "/lib/wave.py"}) {
      const QString file = project + name;
      QVERIFY(write_file(file, ""));
      check_json_file_existed(folder.path(), file);
      QVERIFY(write_file(get_json_pkl_paths_from_py(folder.path(), file).json,
                         lines(file).join('\n').toUtf8()));
      QVERIFY(QDir().mkpath(folder.filePath("Plenwick_backup")));
      QVERIFY(write_file(backup_file_path(folder.path(), file), "old"));
    }
    // Of a file that had this name once.
    QVERIFY(write_file(backup_file_path(folder.path(), moved + "/port.py"), "another"));
    QVERIFY(QDir().rename(project, moved));
    move_state_files(folder.path(), project, moved);
    QVERIFY(QDir().rename(moved + "/tide.py", moved + "/port.py"));
    move_state_files(folder.path(), moved + "/tide.py", moved + "/port.py");
    for (const QString name : {"/port.py", "/lib/wave.py"}) {
      QCOMPARE(check_json_file_existed(folder.path(), moved + name), lines(moved + name));
      QCOMPARE(*read_file(backup_file_path(folder.path(), moved + name)), "old");
    }
    QCOMPARE(QDir(folder.filePath("Plenwick_json")).entryList(QDir::Files).size(), 2);

    const QString same_name = folder.filePath("moved_port.py");  // its state file is the other's
    move_state_files(folder.path(), same_name, folder.filePath("elsewhere.py"));
    QCOMPARE(check_json_file_existed(folder.path(), moved + "/port.py"), lines(moved + "/port.py"));
  }

  void lead_back_to_their_python_file() {
    QCOMPARE(get_pkl_path_from_json("/p/json/main.v2.json"), "/p/pkl/main.v2.pkl");
    QCOMPARE(get_py_path_from_json("/p", "/p/json/tools/net.json"), "/p/tools/net.py");
  }
};

const AddTest<CanvasStateFilesTest> add("canvas_state_files_test");
#include "canvas_state_files_test.moc"
