#include "analysis/scraper_script.h"

#include <QTemporaryDir>

#include "analysis/python/python_syntax.h"
#include "base/files.h"
#include "test_registry.h"

class ScraperScriptTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { set_python_interpreter("/usr/bin/python3"); }
  void a_function_is_replaced_whole_data();
  void a_function_is_replaced_whole();
  void decorators_are_not_repeated();
  void what_is_typed_meanwhile_stays();
  void what_does_not_fit_changes_nothing_data();
  void what_does_not_fit_changes_nothing();
  void open_values_are_filled_in_data();
  void open_values_are_filled_in();
  void only_an_empty_scraper_program_is_deleted();
  void a_program_tells_its_task_data();
  void a_program_tells_its_task();
  void a_new_scraper_program_replaces_nothing();
  void a_scraper_program_that_cannot_be_made_is_an_error();

 private:
  QString file_with(const QByteArray& content) {
    const QString path = folder_.filePath("scraper.py");
    [&] { QVERIFY(write_file(path, content)); }();
    return path;
  }

  QTemporaryDir folder_;
};

void ScraperScriptTest::a_function_is_replaced_whole_data() {
  QTest::addColumn<QByteArray>("before");
  QTest::addColumn<QByteArray>("after");
  const auto row = [](const char* name, const QByteArray& before, const QByteArray& after) {
    QTest::newRow(name) << before << after;
  };
  const QByteArray f = "def f(a):\n    return 2\n";  // the new text

  row("not the blank lines below", "a = 1\n\ndef f():\n    b = 1\n\n    return b\n\n\nc = 1\n",
      "a = 1\n\n" + f + "\n\nc = 1\n");
  row("the last one, without a line end", "a = 1\ndef f(): return 1", "a = 1\n" + f);
  row("below its decorators", "@a\n@b(\n)\ndef f():\n    pass\n", "@a\n@b(\n)\n" + f);
  row("a longer name above", "def f_all():\n    pass\ndef f ():\n    pass\n",
      "def f_all():\n    pass\n" + f);
  row("a name that goes on in Chinese", "def f中():\n    pass\ndef f():\n    pass\n",
      "def f中():\n    pass\n" + f);
  row("a head over several lines", "def f(\na,\nb\n):\n    return 1\nc = 1\n", f + "c = 1\n");
  row("texts and comments at the left edge",
      "def f():\n    a = '''\ndef g():\n  b\n'''\n# c\n    return a\n    # d\n# e\nc = 1\n",
      f + "# e\nc = 1\n");
  row("an example in a text above", "'''\ndef f():\n    pass\n'''\ndef f():\n    pass\n",
      "'''\ndef f():\n    pass\n'''\n" + f);
  row("an asynchronous one", "async  def f():\n    await a\nc = 1\n", f + "c = 1\n");
  row("not the method of a class above",
      "class A:\n    def f(self):\n        pass\n\ndef f():\n    pass\n",
      "class A:\n    def f(self):\n        pass\n\n" + f);
  row("a method", "class A:\n\tdef f(self):\n\t\tpass\n\tb = 1\n",
      "class A:\n\tdef f(a):\n\t    return 2\n\tb = 1\n");
  row("with functions in it", "def f():\n    def f():\n        pass\n    return f\nc = 1\n",
      f + "c = 1\n");
  row("CR LF and a byte-order mark", "\ufeffdef f():\r\n    pass\r\n\r\nc = 1\r\n",
      "\ufeffdef f(a):\r\n    return 2\r\n\r\nc = 1\r\n");
  row("other characters that look like line ends", "a = '\u2028\f'\n\f\ndef f():\n    pass\nc = 1",
      "a = '\u2028\f'\n\f\n" + f + "c = 1");
  row("where Python can't read the file", "def f():\n    b = = 1\n\nc = 1\n", f + "\nc = 1\n");
}

void ScraperScriptTest::a_function_is_replaced_whole() {
  QFETCH(QByteArray, before);
  const QString path = file_with(before);
  QVERIFY(replace_function_in_file(path, "def f", "def f(a):\n    return 2\n\n"));
  const QByteArray content = *read_file(path);
  QTEST(content, "after");
  QVERIFY(!*find_syntax_error(content));
}

void ScraperScriptTest::decorators_are_not_repeated() {
  const QString path = file_with("import re\n\n@a\n@b(1)\ndef f():\n    pass\n");
  const QString function = "# quicker\n@b(1)\ndef f():\n    return 1\n";
  for (int time = 0; time < 2; ++time) {
    QVERIFY(replace_function_in_file(path, "def f", function));
    QCOMPARE(*read_file(path), ("import re\n\n@a\n" + function).toUtf8());
  }
}

void ScraperScriptTest::what_is_typed_meanwhile_stays() {
  const QString path = file_with("def f():\n    pass\n");
  const QString python = folder_.filePath("python");  // while it starts, the user types
  const QString script = "#!/bin/sh\necho 'b = 2' >> %1\nexec /usr/bin/python3 \"$@\"\n";
  QVERIFY(write_file(python, script.arg(path).toUtf8()));
  QVERIFY(QFile::setPermissions(python, QFile::ReadOwner | QFile::ExeOwner));
  set_python_interpreter(python);
  const Result<> replaced = replace_function_in_file(path, "def f", "def f(): return 1");
  set_python_interpreter("/usr/bin/python3");
  QVERIFY(replaced);
  QCOMPARE(*read_file(path), "def f(): return 1\nb = 2\n");
}

void ScraperScriptTest::what_does_not_fit_changes_nothing_data() {
  QTest::addColumn<QByteArray>("content");
  QTest::addColumn<QString>("new_text");
  QTest::addColumn<QString>("reason");
  QTest::newRow("no such function") << QByteArray("def f_all():\n    pass\n") << "def f(): pass"
                                    << "未在文件中找到 def f 函数";
  QTest::newRow("half an answer") << QByteArray("def f():\n    pass\n") << "def f(a,"
                                  << "def f 的新内容不是适合该文件的 Python 代码。";
  QTest::newRow("nothing would be left") << QByteArray("def f():\n    pass\n") << ""
                                         << "def f 的新内容不是适合该文件的 Python 代码。";
  QTest::newRow("no UTF-8") << QByteArray("def f():\n    '\xff'\n") << "def f(): pass"
                            << folder_.filePath("scraper.py") + " 不是 UTF-8 文本。";
}

void ScraperScriptTest::what_does_not_fit_changes_nothing() {
  QFETCH(QByteArray, content);
  QFETCH(QString, new_text);
  const QString path = file_with(content);
  const Result<> result = replace_function_in_file(path, "def f", new_text);
  QVERIFY(!result);
  QTEST(result.error().chinese, "reason");
  QCOMPARE(*read_file(path), content);
}

void ScraperScriptTest::open_values_are_filled_in_data() {
  QTest::addColumn<QByteArray>("before");
  QTest::addColumn<PythonValue>("value");
  QTest::addColumn<QByteArray>("after");  // null: the line is missing
  const QByteArray line = "stable_next_button_selector = ";
  const QByteArray open = line + "None\n";
  QTest::newRow("a selector") << "a = 1\r\n" + line + "None  # later\r\nb = 1" << PythonValue("a.x")
                              << "a = 1\r\n" + line + "'a.x'\r\nb = 1";
  QTest::newRow("a literal") << open << PythonValue("\"a.x\"") << line + "\"a.x\"\n";
  QTest::newRow("a text that would run")
      << open << PythonValue("0\nimport os") << line + "'0\\nimport os'\n";
  QTest::newRow("a text that would join the next line")
      << open << PythonValue("'a' \\") << line + "\"'a' \\\\\"\n";
  QTest::newRow("not the comment above") << "# " + open + "if a:\n  " + open << PythonValue("b")
                                         << "# " + open + "if a:\n  " + line + "'b'\n";
  QTest::newRow("only a comment") << "# " + open << PythonValue("b") << line + "'b'\n";
  QTest::newRow("filled in before")
      << line + "'a'\nif stable_next_button_selector == None:\n  pass\n"
      << PythonValue("b") << QByteArray();
}

void ScraperScriptTest::open_values_are_filled_in() {
  QFETCH(QByteArray, before);
  QFETCH(PythonValue, value);
  QFETCH(QByteArray, after);
  const QString path = file_with(before);
  QCOMPARE(set_next_button_selector_in_script(path, value).has_value(), !after.isNull());
  QCOMPARE(*read_file(path), after.isNull() ? before : after);

  const QString other = file_with("anchor_attrs_by_pattern = []\n");
  QVERIFY(set_anchor_attrs_in_script(other, PythonValue::list({"it's", "b"})));
  QCOMPARE(*read_file(other), "anchor_attrs_by_pattern = [\"it's\", 'b']\n");
  QCOMPARE(set_anchor_attrs_in_script(other, {}).error().chinese,
           "未在文件中找到 'anchor_attrs_by_pattern = []' 这一行");
}

void ScraperScriptTest::only_an_empty_scraper_program_is_deleted() {
  const std::pair<QString, QByteArray> files[] = {{"scraper_project_1.PY", ""},
                                                  {"my_scraper_project.py", ""},
                                                  {"scraper_project.txt", ""},
                                                  {"scraper_project_2.py", "\n"}};
  for (const auto& [name, content] : files) {
    QVERIFY(write_file(folder_.filePath(name), content));
    clean_scraper_project_files(folder_.filePath(name));
    QCOMPARE(QFile::exists(folder_.filePath(name)), name != files[0].first);
  }
  QVERIFY(QDir(folder_.path()).mkdir("scraper_project.py"));
  clean_scraper_project_files(folder_.filePath("scraper_project.py"));
  QVERIFY(QFile::exists(folder_.filePath("scraper_project.py")));
  clean_scraper_project_files("");
}

void ScraperScriptTest::a_program_tells_its_task_data() {
  QTest::addColumn<QByteArray>("program");
  QTest::addColumn<QString>("task");
  const QByteArray mark = "#当前子爬虫任务描述:";
  QTest::newRow("indented, the first one")
      << "a = 1 " + mark + "no\r\n    " + mark + "  the prices  \r\n" + mark + "no"
      << "the prices";
  QTest::newRow("behind a byte-order mark") << "\ufeff" + mark + "价格"
                                            << "价格";
  QTest::newRow("none") << QByteArray("# a comment\n") << "";
  QTest::newRow("no UTF-8") << mark + "prices\n\xff"
                            << "";
}

void ScraperScriptTest::a_program_tells_its_task() {
  QFETCH(QByteArray, program);
  QTEST(get_org_task(file_with(program)), "task");
  QCOMPARE(get_org_task(folder_.path()), "");
  QCOMPARE(get_org_task({}), "");
}

void ScraperScriptTest::a_new_scraper_program_replaces_nothing() {
  const QString folder = QDir(folder_.path()).canonicalPath() + "/new/tools";
  const auto create = [&folder](const QString& name) {
    const QString expected = new_scraper_project_path(folder, name);
    const Result<QString> path = create_scraper_project_file(folder, name);
    return path && *path == expected && QFileInfo(*path).size() == 0 ? path->sliced(folder.size())
                                                                     : QString();
  };
  QCOMPARE(create("scraper_project.py"), "/scraper_project.py");
  QCOMPARE(create("scraper_project.py"), "/scraper_project_1.py");
  QCOMPARE(create("scraper_project.py"), "/scraper_project_2.py");
  QVERIFY(write_file(folder + "/a.b.py", "mine"));
  QVERIFY(QFile::link("/missing/file", folder + "/a.b_1.py"));
  QCOMPARE(create("a.b.py"), "/a.b_2.py");
  QCOMPARE(*read_file(folder + "/a.b.py"), "mine");
  QVERIFY(QDir(folder).mkdir("notes"));
  QCOMPARE(create("notes"), "/notes_1");
  for (const char* module : {"email", "time"})
    QCOMPARE(create(QString("%1.py").arg(module)), QString("/%1_1.py").arg(module));
  QCOMPARE(create("email.py"), "/email_2.py");

  const QString link = folder_.filePath("link");
  QVERIFY(QFile::link(folder, link));
  QCOMPARE(*create_scraper_project_file(link, "linked.py"), folder + "/linked.py");
}

void ScraperScriptTest::a_scraper_program_that_cannot_be_made_is_an_error() {
  const QString file = file_with("a = 1");
  QCOMPARE(create_scraper_project_file(file + "/tools").error().english,
           "Could not create the folder " + file + "/tools.");
  const QString name(300, 'a');
  QCOMPARE(create_scraper_project_file(folder_.path(), name).error().english,
           "Could not create " + folder_.filePath(name) + ": File name too long");
}

const AddTest<ScraperScriptTest> add("scraper_script_test");
#include "scraper_script_test.moc"
