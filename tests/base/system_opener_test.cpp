#include "base/system_opener.h"

#include "base/files.h"
#include "test_registry.h"

class SystemOpenerTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { qputenv("PATH", programs_.path().toUtf8()); }
  void cleanupTestCase() { qputenv("PATH", old_path_); }

  void a_path_that_does_not_open_is_told_once() {
    const QString path = programs_.filePath("a $(b) 中");
    QStringList errors;
    for (const auto& [script, error] : {std::pair("printf %s \"$1\" > \"$0.txt\"", ""),
                                        {"exit 3", "No program could open "},
                                        {"kill -9 $$", "No program could open "},
                                        {"", "Could not open "}}) {
      QFile::remove(opener_);
      if (*script) write_opener(script);
      const qsizetype count = errors.size();
      open_path_in_system(path, this, [&](const UiText& text) { errors += text.english; });
      if (!*error) {
        QTRY_COMPARE(read_text(opener_ + ".txt").value_or({}), path);
        continue;
      }
      QTRY_COMPARE(errors.size(), count + 1);
      QVERIFY2(errors.last().startsWith(error + path), qPrintable(errors.last()));
    }
    QTest::qWait(0);
    QCOMPARE(errors.size(), 3);
  }

  void a_file_is_shown_in_its_folder() {
    const QString path = "/ships & 'more'/film.mp4";
    QCOMPARE(file_browser_command("macosx", path), QStringList({"open", "-R", path}));
    QCOMPARE(file_browser_command("windows", path).first(2), QStringList({"explorer", "/select,"}));
    QCOMPARE(file_browser_command("linux", path), QStringList({"xdg-open", "/ships & 'more'"}));

    QStringList told;
    const auto show = [&] {
      show_file_in_folder(
          path, this, [&](const UiText& error) { told += error.english; },
          [&] { told += "shown"; });
    };
    write_opener("exit 0");
    show();
    QTRY_COMPARE(told, QStringList("shown"));
    write_opener("exit 4");
    show();
    QTRY_COMPARE(told.size(), 2);
    QVERIFY2(told.last().startsWith("No program could open /ships"), qPrintable(told.last()));
  }

 private:
  void write_opener(const QByteArray& script) {
    QVERIFY(write_file(opener_, "#!/bin/sh\n" + script));
    QVERIFY(QFile::setPermissions(opener_, QFile::ReadOwner | QFile::ExeOwner));
  }

  const QTemporaryDir programs_;
  const QString opener_ = programs_.filePath("xdg-open");
  const QByteArray old_path_ = qgetenv("PATH");
};

const AddTest<SystemOpenerTest> add("system_opener_test");
#include "system_opener_test.moc"
