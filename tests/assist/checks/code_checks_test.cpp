#include "assist/checks/code_checks.h"

#include "analysis/python/python_syntax.h"
#include "base/files.h"
#include "canvas/test_canvas.h"
#include "changed_variable.h"
#include "test_registry.h"

namespace {

void write(const QString& path, const QString& text) {
  QDir().mkpath(QFileInfo(path).path());
  if (!write_file(path, text.toUtf8())) qFatal("Could not write %s", qPrintable(path));
}

void write_program(const QString& path, const QString& script) {
  write(path, "#!/bin/sh\n" + script + '\n');
  QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

struct CheckedCanvas : TestCanvas {
  CheckedCanvas() = default;
  explicit CheckedCanvas(const QString& path) {
    const QString text = *PyFileStore(path, {}).read();
    scene().saving().take_file(path, text);
    scene().create_canvas_scene_content_from_py(text);
  }

  // "2 E0602", in the order of the lines; a parser's message stands in the place of the code.
  QString marks() {
    QStringList marks;
    for (const SyntaxTips::Found& found : scene().syntax_tips().found())
      marks += QString("%1 %2")
                   .arg(found.tip.line_number)
                   .arg(found.tip.code.isEmpty() ? found.tip.text : found.tip.code);
    marks.sort();
    return marks.join(", ");
  }
};

constexpr int pylint_time = 60'000;

}  // namespace

class CodeChecksTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { set_python_interpreter("/usr/bin/python3"); }

  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    programs_ = folder_->filePath("programs");
    path_ = folder_->filePath("project/tide.py");
    write(path_, "a = b\n");
  }

  void what_python_refuses_is_marked_until_it_is_mended_data() {
    QTest::addColumn<QString>("line");
    QTest::addColumn<QString>("mark");
    QTest::newRow("bracket") << "b = (1"
                             << "2 '(' was never closed";
    QTest::newRow("return") << "return 1"
                            << "2 'return' outside function";
    QTest::newRow("last line") << "def f():"
                               << "2 expected an indented block after function "
                                  "definition on line 2";
    QTest::newRow("only a warning") << "b = 1 is 1"
                                    << "";
  }

  void what_python_refuses_is_marked_until_it_is_mended() {
    QFETCH(QString, line);
    QFETCH(QString, mark);
    CheckedCanvas canvas;
    canvas.scene().create_canvas_scene_content_from_py("import sys\nb = '潮'\n");
    CodeChecks checks(canvas.host());
    checks.follow(canvas.scene());
    canvas.set_line(2, "b = )");
    QTRY_COMPARE(canvas.marks(), QString("2 unmatched ')'"));
    canvas.set_line(2, line);
    QTRY_COMPARE(canvas.marks(), mark);
    canvas.set_line(2, "b = 1");
    QTRY_COMPARE(canvas.marks(), QString());
  }

  void a_text_is_looked_at_once() {
    const ChangedVariable path("PATH", pylint("cat > /dev/null"));
    CheckedCanvas canvas(path_);
    CheckedCanvas other;
    CodeChecks checks(canvas.host());
    const auto mark = [&] {
      for (const auto check : {SyntaxTips::Check::Parser, SyntaxTips::Check::Pylint})
        canvas.scene().syntax_tips().set_tips(check, {{1, true, "old"}});
    };
    mark();
    checks.follow(canvas.scene());
    QTRY_COMPARE(canvas.marks(), QString());
    mark();
    checks.follow(other.scene());
    checks.follow(canvas.scene());
    QTest::qWait(1000);
    QCOMPARE(canvas.marks(), QString("1 old, 1 old"));
    checks.follow(other.scene());
    other.scene().create_canvas_scene_content_from_py("b = 1\n");  // maybe imported
    checks.follow(canvas.scene());
    QTRY_COMPARE(canvas.marks(), QString("1 old"));
    canvas.set_line(1, "a = c");
    QTRY_COMPARE(canvas.marks(), QString());
    canvas.scene().create_canvas_scene_content_from_py("(");  // read anew
    QTRY_COMPARE(canvas.marks(), QString("1 '(' was never closed"));
  }

  void a_text_that_the_file_has_already_is_looked_at() {
    const ChangedVariable path("PATH", pylint("cat > /dev/null; echo '-:1:4: E0602 Undefined'"));
    CheckedCanvas canvas(path_);
    CodeChecks checks(canvas.host());
    checks.follow(canvas.scene());
    canvas.set_line(1, "a = c");
    canvas.scene().undo().undo();
    QTRY_COMPARE(canvas.marks(), QString("1 E0602"));
  }

  void pylint_finds_what_is_wrong_in_the_written_file() {
    const QString path = folder_->filePath("project/-a b: 1.py");
    write(folder_->filePath("project/broken.py"), "(");
    write(
        path,
        "\uFEFFimport os\r\nimport broken  # 中文 \U0001F30A\r\nprint(undefined, '潮', broken)\r\n"
        "\r\n\r\ndef f(a=[]):\r\n    return a");
    CheckedCanvas canvas(path);
    CodeChecks checks(canvas.host());
    checks.follow(canvas.scene());
    QTRY_COMPARE_WITH_TIMEOUT(canvas.marks(), QString("1 W0611, 3 E0602, 6 W0102"), pylint_time);
    for (const SyntaxTips::Found& found : canvas.scene().syntax_tips().found()) {
      QCOMPARE(found.tip.is_error, found.tip.line_number == 3);
      if (found.tip.is_error) QCOMPARE(found.tip.text, "Undefined variable 'undefined'");
    }
    canvas.set_line(1, "undefined = (");  // pylint waits until Python can read it
    QTRY_COMPARE(canvas.marks(), QString("1 '(' was never closed, 1 W0611, 3 E0602, 6 W0102"));
    canvas.set_line(1, "undefined = 1");
    QTRY_COMPARE_WITH_TIMEOUT(canvas.marks(), QString("6 W0102"), pylint_time);
    QCOMPARE(checks.missing_check(), std::nullopt);
  }

  void pylint_runs_nothing_of_the_project() {
    const QString project = folder_->filePath("project");
    const QString trace = folder_->filePath("trace");
    const QString leave_trace = QString("open('%1', 'a').write(__name__ + ' ')").arg(trace);
    const QString settings = "[MASTER]\ninit-hook=" + leave_trace + "\nload-plugins=plugin\n";
    for (const char* name : {".pylintrc", "pylintrc", "sub/.pylintrc", "setup.cfg"})
      write(project + '/' + name, settings);
    write(project + "/pyproject.toml",
          "[tool.pylint.main]\ninit-hook = \"" + leave_trace + "\"\nload-plugins = [\"plugin\"]\n");
    // The last three would hide modules that pylint needs while it reads the file.
    for (const char* name :
         {"plugin", "sitecustomize", "usercustomize", "json", "pylint/__init__", "astroid/__init__",
          "sub/near", "sub/base64", "sub/ssl", "sub/contextvars"})
      write(project + '/' + name + ".py", leave_trace + "\nOWN = 1\n");
    write(project + "/parts/inner.py", "OWN = 1\n");
    write(project + "/built.cpython-399-x86_64-linux-gnu.so", "");
    write(project + "/sub/file.py",
          "import _asyncio\nfrom base64 import OWN\nfrom plugin import OWN as OWN2\n"
          "from parts.inner import OWN as OWN3\nfrom built import OWN as OWN4\n"
          "from . import near\nfrom .near import OWN as OWN5\n"
          "import missing_module\n"
          "print(_asyncio, OWN, OWN2, OWN3, OWN4, near, OWN5, missing_module)\n");
    // A later Python.
    write_program(folder_->filePath("python3"),
                  "[ \"$2\" = -X ] || exec /usr/bin/python3 \"$@\"\n"
                  "/usr/bin/python3 \"$@\"\necho .cpython-399-x86_64-linux-gnu.so");
    set_python_interpreter(folder_->filePath("python3"));
    const auto take_back = qScopeGuard([] { set_python_interpreter("/usr/bin/python3"); });
    const ChangedVariable home("HOME", project.toUtf8());
    const ChangedVariable rc_file("PYLINTRC", (project + "/.pylintrc").toUtf8());
    const ChangedVariable modules("PYTHONPATH", project.toUtf8());
    const QString old_folder = QDir::currentPath();
    const auto go_back = qScopeGuard([&] { QDir::setCurrent(old_folder); });
    QDir::setCurrent(project);
    CheckedCanvas canvas(project + "/sub/file.py");
    canvas.host().state.folder_path = project;
    CodeChecks checks(canvas.host());
    checks.follow(canvas.scene());
    QTRY_COMPARE_WITH_TIMEOUT(canvas.marks(), QString("8 E0401"), pylint_time);
    QCOMPARE(read_file(trace).value_or("nothing"), "nothing");
  }

  void without_pylint_the_user_is_told_until_there_is_one() {
    const ChangedVariable path("PATH", "/nowhere");
    CheckedCanvas canvas(path_);
    CodeChecks checks(canvas.host());
    QCOMPARE(checks.missing_check(), std::nullopt);
    checks.follow(canvas.scene());
    const auto missing = [&] { return checks.missing_check().value_or(UiText()).english; };
    QTRY_COMPARE(missing(), "Only syntax errors are found: pylint is not installed.");
    qputenv("PATH", pylint("echo Traceback >&2; echo 'No module named astroid' >&2; exit 1"));
    checks.follow(canvas.scene());
    QTRY_COMPARE(missing(), "Only syntax errors are found: pylint fails. No module named astroid");
    pylint("exec yes");
    checks.follow(canvas.scene());
    QTRY_COMPARE(missing(), "Only syntax errors are found: pylint does not come to an end.");
    pylint("cat > /dev/null; echo '-:1:4: E0602 Undefined variable'; echo '-:1:4: C0103 Name'");
    checks.follow(canvas.scene());
    QTRY_COMPARE(canvas.marks(), QString("1 E0602"));
    QCOMPARE(missing(), "");
  }

  void one_pylint_runs_and_none_is_left_behind() {
    const QString log = folder_->filePath("log");
    const ChangedVariable path(
        "PATH", pylint("cat > /dev/null; sleep 1000 & echo $! >> " + log + "; wait; sleep 1000"));
    const auto started = [&] { return read_file(log).value_or("").split('\n').size() - 1; };
    const auto running = [&] {
      int count = 0;
      for (const QByteArray& id : read_file(log).value_or("").split('\n'))
        if (!id.isEmpty() && !read_file("/proc/" + id + "/cmdline").value_or("").isEmpty()) ++count;
      return count;
    };
    CheckedCanvas canvas(path_);
    CodeChecks checks(canvas.host());
    checks.follow(canvas.scene());
    QTRY_COMPARE(started(), 1);
    canvas.set_line(1, "a = c");
    QTRY_COMPARE(started(), 2);
    QTRY_COMPARE(running(), 1);
    checks.close(QDeadlineTimer(3000));
    QTRY_COMPARE(running(), 0);
    canvas.set_line(1, "a = (");
    QTest::qWait(500);
    QCOMPARE(canvas.marks(), QString());
  }

  void a_canvas_can_go_at_any_moment() {
    auto canvas = std::make_unique<CheckedCanvas>(path_);
    CheckedCanvas other;
    CodeChecks checks(other.host());
    for (const int pause : {0, 230, 450}) {
      checks.follow(canvas->scene());
      QTest::qWait(pause);
      canvas = std::make_unique<CheckedCanvas>(path_);
    }
    checks.follow(other.scene());
    canvas.reset();
    other.scene().create_canvas_scene_content_from_py("(");
    QTRY_COMPARE(other.marks(), QString("1 '(' was never closed"));
  }

 private:
  // A search path with such a script as pylint.
  QByteArray pylint(const QString& script) {
    write_program(programs_ + "/pylint", script);
    return programs_.toUtf8() + ":/usr/bin:/bin";
  }

  std::unique_ptr<QTemporaryDir> folder_;
  QString programs_;
  QString path_;
};

static const AddTest<CodeChecksTest> add("code_checks_test");
#include "code_checks_test.moc"
