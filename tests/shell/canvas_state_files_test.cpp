#include "shell/canvas_state_files.h"

#include "base/files.h"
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

  void lead_back_to_their_python_file() {
    QCOMPARE(get_pkl_path_from_json("/p/json/main.v2.json"), "/p/pkl/main.v2.pkl");
    QCOMPARE(get_py_path_from_json("/p", "/p/json/tools/net.json"), "/p/tools/net.py");
  }
};

const AddTest<CanvasStateFilesTest> add("canvas_state_files_test");
#include "canvas_state_files_test.moc"
