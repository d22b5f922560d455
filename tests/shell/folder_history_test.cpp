#include "shell/folder_history.h"

#include "base/files.h"
#include "test_registry.h"

class FolderHistoryTest : public QObject {
  Q_OBJECT
 private slots:
  void the_last_folder_comes_first() {
    const QTemporaryDir folder;
    const QString file = folder.filePath("folder_history.txt");
    QCOMPARE(read_folder_history(file).value_or({"error"}), QStringList());
    const std::pair<QString, QByteArray> cases[] = {
        {"/潮汐 a", "/潮汐 a\n"},         {"/b", "/b\n/潮汐 a\n"},
        {"/c", "/c\n/b\n/潮汐 a\n"},      {"/潮汐 a", "/潮汐 a\n/c\n/b\n"},
        {"/潮汐 a", "/潮汐 a\n/c\n/b\n"},
    };
    for (const auto& [path, content] : cases) {
      QVERIFY(update_folder_history(file, path));
      QCOMPARE(read_file(file).value_or({}), content);
    }
    // As other people's editors leave it.
    QVERIFY(write_file(file, "/b\r\n \r\n/a\r\n/a\r\n/c"));
    QVERIFY(update_folder_history(file, "/a"));
    QCOMPARE(*read_folder_history(file), QStringList({"/a", "/b", "/a", "/c"}));
  }

  void what_is_no_folder_name_is_left_out() {
    const QTemporaryDir folder;
    const QString file = folder.filePath("folder_history.txt");
    QVERIFY(write_file(file, "/caf\xe9\n/b\n"));
    QCOMPARE(*read_folder_history(file), QStringList("/b"));
    QVERIFY(update_folder_history(file, "/a"));
    QCOMPARE(*read_file(file), "/a\n/b\n");
    QVERIFY(!update_folder_history(folder.filePath("missing/folder_history.txt"), "/a"));
  }
};

const AddTest<FolderHistoryTest> add("folder_history_test");
#include "folder_history_test.moc"
