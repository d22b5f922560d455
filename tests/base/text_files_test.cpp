#include "base/text_files.h"

#include "full_disk.h"
#include "printed.h"
#include "test_registry.h"

class TextFilesTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    file_ = folder_->filePath("file.txt");
  }

  void reads_a_whole_text_or_tells_why_not() {
    QCOMPARE(read_text_file_with_status(file_),
             std::pair(false, "文件未找到 can not find: " + file_));
    QVERIFY(!read_first_line(file_));
    for (const QByteArray content : {"", "  /usr/bin/python 3 \u3000\r\nb\rc"}) {
      QVERIFY(write_file(file_, content));
      const QString text = QString(content).replace("\r\n", "\n").replace('\r', '\n');
      QCOMPARE(read_text_file_with_status(file_), std::pair(true, text));
      QCOMPARE(read_file_or_error_message(file_), text);
      QCOMPARE(*read_first_line(file_), content.isEmpty() ? "" : "/usr/bin/python 3");
    }
    const auto [found, message] = read_text_file_with_status(folder_->path());
    QVERIFY(!found && message.startsWith("读取文件时发生错误 err when read file: "));
    QVERIFY(read_file_or_error_message(folder_->path()).startsWith("Error reading file: "));
  }

  void one_bad_line_costs_no_other_literal() {
    QCOMPARE(read_literal_lines(file_)->size(), 0);
    QVERIFY(QFile::exists(file_));
    const PythonValue tuple = PythonValue::tuple({"a\u2028b", 1});
    QVERIFY(write_lines_file(QList<PythonValue>{tuple, "hello", 5}, file_));
    QVERIFY(write_file(file_, *read_file(file_) + "\n{[1]: 2}\n  [2, 3] \r\n42"));
    QCOMPARE(*read_literal_lines(file_),
             (QList<PythonValue>{tuple, 5, PythonValue::list({2, 3}), 42}));
    QVERIFY(!read_literal_lines(folder_->path()));
  }

  void a_saved_text_gets_a_name_of_its_own() {
    struct {
      QString text, pre_name, filename, saved_as;
    } const cases[] = {
        {"Hello, World!\nsecond", "ai", "", "ai HelloWorld.txt"},
        {"Hello, World!\r\n", "ai", "", "ai HelloWorld.txt_1.txt"},
        {"Hello, World!", "ai", "", "ai HelloWorld.txt_2.txt"},
        {"Hello, World!", "", "", " HelloWorld.txt"},
        {" ?! \nx", "ai", "", "ai default.txt"},
        {"     " + QString(25, 'a'), "ai", "", "ai " + QString(20, 'a') + ".txt"},
        {"../你好，²世界_.-😀", "ai", "", "ai ..你好²世界_.-.txt"},
        {"x", "ai", "notes.txt", "notes.txt"},
        {"y", "ai", "notes.txt", "notes.txt_1.txt"},
        {"z", "ai", "%2 taken", "%2 taken_1.txt"},
        {"z", "ai", "broken link", "broken link_1.txt"},
        {"z", "ai", "..", ".._1.txt"},
    };
    const QDir folder(folder_->filePath("new/history"));
    QVERIFY(!save_text_to_numbered_file("x", folder.path(), "", "notes.txt"));
    QVERIFY(!folder.exists());
    QVERIFY(folder.mkpath("%2 taken"));
    QVERIFY(QFile::link(file_, folder.filePath("broken link")));
    for (const auto& [text, pre_name, filename, saved_as] : cases) {
      QVERIFY(save_text_to_numbered_file(text, folder.path(), pre_name, filename));
      QCOMPARE(QString(read_file(folder.filePath(saved_as)).value_or("missing")), text);
    }
    for (const auto& [text, pre_name, filename, saved_as] : cases)
      QCOMPARE(QString(*read_file(folder.filePath(saved_as))), text);
  }

  void a_text_is_saved_only_inside_its_folder() {
    const QString inside = folder_->filePath("inside");
    QVERIFY(QDir().mkpath(inside));
    for (const QString& name : {QString("../x.txt"), file_})
      QVERIFY(!save_text_to_numbered_file("x", inside, "", name));
    QVERIFY(!save_text_to_numbered_file("x", inside, "../ai"));
    QCOMPARE(QDir(folder_->path()).entryList(QDir::Files), QStringList());
  }

  void a_full_disk_leaves_no_half_text() {
    std::optional<FullDisk> full(std::in_place);
    const Result<> small = save_text_to_numbered_file(QString(20, 'x'), folder_->path());
    const Result<> large = save_text_to_numbered_file(QString(100'000, 'x'), folder_->path());
    full.reset();
    QVERIFY(!small && !large);
    QCOMPARE(QDir(folder_->path()).entryList(QDir::Files), QStringList());
  }

  void json_has_one_key_in_each_line() {
    QVERIFY(write_json_one_key_per_line(file_, {}));
    QCOMPARE(*read_file(file_), "{\n}\n");
    const JsonObject members{{"b", JsonArray{1, 2}}, {"a\"\\", JsonObject{{"x", "中"}}}};
    QVERIFY(write_json_one_key_per_line(file_, members));
    QCOMPARE(QString(*read_file(file_)),
             "{\n    \"b\": [1,2],\n    \"a\\\"\\\\\": {\"x\":\"中\"}\n}\n");
  }

  void finds_lines() {
    struct {
      QByteArray content;
      BlankLines blank;
      std::optional<NumberedLine> last;
    } const cases[] = {
        {"", {0, {}}, {}},
        {"\n", {1, {1}}, {}},
        {"a\n\n  \nb", {4, {2, 3}}, {{"b", 4}}},
        {"a\r\nb\r\n\r\n \t\r\n", {4, {3, 4}}, {{"b\r\n", 2}}},
        {"x\ny\nx\n\u3000\n", {4, {4}}, {{"x\n", 1}}},
        {"a\x0c\u2028z", {1, {}}, {{"a\x0c\u2028z", 1}}},
    };
    QVERIFY(!*find_last_nonblank_line(file_));
    for (const auto& [content, blank, last] : cases) {
      QVERIFY(write_file(file_, content));
      QVERIFY2(*scan_blank_lines(file_) == blank, content);
      QVERIFY2(*find_last_nonblank_line(file_) == last, content);
    }
    QVERIFY(write_file(file_, "a\xff\xe4\xb8\n\xff\n"));
    QCOMPARE(*find_last_nonblank_line(file_), (NumberedLine{"a\n", 1}));
    QVERIFY(!scan_blank_lines(file_));
  }

  void reads_a_range_of_lines() {
    QVERIFY(!read_file_line_range(file_, 1, 2));
    QCOMPARE(*read_file_line_range(file_, 2, 2, {"x", "y"}), QStringList{"y"});
    QVERIFY(write_file(file_, "1\r\n2\n3\r4"));
    QCOMPARE(*read_file_line_range(file_, 2, 3), (QStringList{"2\n", "3\n"}));
    QCOMPARE(*read_file_line_range(file_, 3, 99), (QStringList{"3\n", "4"}));
    QCOMPARE(*read_file_line_range(file_, 3, 2), QStringList());
    QCOMPARE(*read_file_line_range(file_, 0, 4), QStringList{"4"});
  }

  void reads_wanted_lines_and_reports_what_goes_wrong() {
    using Lines = QList<std::pair<int, std::optional<QString>>>;
    struct {
      std::optional<QByteArray> content;
      QList<int> numbers;
      Lines lines;
      QString message = "";
    } const cases[] = {
        {"1\r\n2\n3\r4", {4, 2, 2}, {{2, "2\n"}, {4, "4"}}},
        {"1\n2\n3\n", {7, 2, 0, 4}, {{2, "2\n"}, {7, {}}, {0, {}}, {4, {}}}},
        {"", {1}, {{1, {}}}},
        {"", {}, {}},
        {"1\n", {}, {}, "读取文件时发生错误: 没有指定行号。\n"},
        {"1\n\xff", {1}, {}, "读取文件时发生错误: " + file_ + " 不是 UTF-8 文本。\n"},
        {{}, {1}, {}, "错误：文件 '" + file_ + "' 未找到。\n"},
    };
    for (const auto& [content, numbers, lines, message] : cases) {
      QFile::remove(file_);
      if (content) QVERIFY(write_file(file_, *content));
      Lines found;
      QCOMPARE(printed([&] { found = read_text_file_lines(file_, numbers); }), message);
      QCOMPARE(found, lines);
    }
  }

  void equal_lines_are_kept_once() {
    QVERIFY(write_file(file_, "b\na\na  \n\n\tb\n \n"));
    QVERIFY(dedupe_file_lines(file_));
    QCOMPARE(*read_file(file_), "b\na\n\n");
  }

  void the_last_used_line_comes_first() {
    QCOMPARE(read_recent_lines(file_).value_or({"error"}), QStringList());
    const std::pair<QString, QByteArray> cases[] = {
        {"/潮汐 a", "/潮汐 a\n"},         {"/b", "/b\n/潮汐 a\n"},
        {"/c", "/c\n/b\n/潮汐 a\n"},      {"/潮汐 a", "/潮汐 a\n/c\n/b\n"},
        {"/潮汐 a", "/潮汐 a\n/c\n/b\n"},
    };
    for (const auto& [line, content] : cases) {
      QVERIFY(add_recent_line(file_, line));
      QCOMPARE(read_file(file_).value_or({}), content);
    }
    QVERIFY(add_recent_line(file_, "/d", 2));
    QCOMPARE(*read_file(file_), "/d\n/潮汐 a\n");
    // As other people's editors leave it.
    QVERIFY(write_file(file_, "/b\r\n \r\n/a\r\n/a\r\n/c"));
    QVERIFY(add_recent_line(file_, "/a"));
    QCOMPARE(*read_recent_lines(file_), QStringList({"/a", "/b", "/a", "/c"}));
  }

  void recent_lines_survive_damage() {
    QVERIFY(write_file(file_, "/caf\xe9\n/b\n"));
    QCOMPARE(*read_recent_lines(file_), QStringList("/b"));
    QVERIFY(add_recent_line(file_, "/a"));
    QCOMPARE(*read_file(file_), "/a\n/b\n");
    QVERIFY(!add_recent_line(folder_->filePath("missing/file.txt"), "/a"));
  }

 private:
  std::unique_ptr<QTemporaryDir> folder_;
  QString file_;
};

const AddTest<TextFilesTest> add("text_files_test");
#include "text_files_test.moc"
