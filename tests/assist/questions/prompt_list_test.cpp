#include "assist/questions/prompt_list.h"

#include "base/files.h"
#include "test_registry.h"

class PromptListTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    path_ = folder_->filePath("prompts.txt");
  }

  void blank_lines_divide_the_file_data() {
    QTest::addColumn<QByteArray>("file");
    QTest::addColumn<QStringList>("prompts");
    QTest::newRow("two") << QByteArray("Explain this code\n\nWrite tests\nfor it")
                         << QStringList{"Explain this code", "Write tests\nfor it"};
    QTest::newRow("many blank lines") << QByteArray("\n \t\n\n  A  \n    b \n   \n\n解释\n\n")
                                      << QStringList{"A  \n    b", "解释"};
    QTest::newRow("other line ends")
        << QByteArray("A\r\nb\r\n\r\nC\rd\r\rE") << QStringList{"A\nb", "C\nd", "E"};
    QTest::newRow("byte-order mark") << QByteArray(
                                            "\xEF\xBB\xBF"
                                            "A\n")
                                     << QStringList{"A"};
  }
  void blank_lines_divide_the_file() {
    QFETCH(QByteArray, file);
    QVERIFY(write_file(path_, file));
    PromptList list;
    list.read_prompts_file(folder_->path());
    QFETCH(QStringList, prompts);
    QTRY_COMPARE(list.prompts(), prompts);
    QCOMPARE(*read_file(path_), file);
  }

  void new_prompts_stand_below_the_old_ones() {
    QVERIFY(write_file(path_, "A"));
    PromptList list;
    list.read_prompts_file(folder_->path());
    list.add_prompt("\n  B\n \n    c\n\n");  // before the file has been read
    list.add_prompt(" \n");
    list.add_prompt("D & E");
    const QStringList prompts = {"A", "B\n    c", "D & E"};
    QTRY_COMPARE(list.prompts(), prompts);
    QTRY_COMPARE(*read_file(path_), QByteArray("A\n\nB\n    c\n\nD & E\n"));
    PromptList next;
    next.read_prompts_file(folder_->path());
    QTRY_COMPARE(next.prompts(), prompts);
  }

  void a_missing_file_is_created() {
    PromptList list;
    list.read_prompts_file(folder_->path());
    QTRY_VERIFY(QFile::exists(path_));
  }

  void what_cannot_be_saved_is_told_and_stays_until_it_can() {
    const QByteArray other_text = "caf\xE9\n";
    QVERIFY(write_file(path_, other_text));
    PromptList list;
    const QSignalSpy failed(&list, &PromptList::write_failed);
    list.read_prompts_file(folder_->path());
    QTRY_COMPARE(failed.size(), 1);
    list.add_prompt("A");
    QTRY_COMPARE(failed.size(), 2);
    QCOMPARE(*read_file(path_), other_text);
    QCOMPARE(list.prompts(), QStringList{"A"});
    QVERIFY(QFile::remove(path_));
    list.add_prompt("B");
    QTRY_COMPARE(read_file(path_).value_or({}), QByteArray("\nA\n\nB\n"));
    QCOMPARE(failed.size(), 2);
  }

 private:
  std::unique_ptr<QTemporaryDir> folder_;
  QString path_;
};

const AddTest<PromptListTest> add("prompt_list_test");
#include "prompt_list_test.moc"
