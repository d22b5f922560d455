#include "base/system_opener.h"

#include "base/files.h"
#include "test_registry.h"

class SystemOpenerTest : public QObject {
  Q_OBJECT
 private slots:
  void a_path_that_does_not_open_is_told_once() {
    const QTemporaryDir programs;
    const QByteArray old_path = qgetenv("PATH");
    const auto restore = qScopeGuard([&] { qputenv("PATH", old_path); });
    qputenv("PATH", programs.path().toUtf8());
    const QString opener = programs.filePath("xdg-open");
    const QString path = programs.filePath("a $(b) 中");
    QStringList errors;
    for (const auto& [script, error] : {std::pair("printf %s \"$1\" > \"$0.txt\"", ""),
                                        {"exit 3", "No program could open "},
                                        {"kill -9 $$", "No program could open "},
                                        {"", "Could not open "}}) {
      QFile::remove(opener);
      const bool exists = *script;
      if (exists) {
        QVERIFY(write_file(opener, QByteArray("#!/bin/sh\n") + script));
        QVERIFY(QFile::setPermissions(opener, QFile::ReadOwner | QFile::ExeOwner));
      }
      const qsizetype count = errors.size();
      open_path_in_system(path, this, [&](const UiText& text) { errors += text.english; });
      if (!*error) {
        QTRY_COMPARE(read_text(opener + ".txt").value_or({}), path);
        continue;
      }
      QTRY_COMPARE(errors.size(), count + 1);
      QVERIFY2(errors.last().startsWith(error + path), qPrintable(errors.last()));
    }
    QTest::qWait(0);
    QCOMPARE(errors.size(), 3);
  }
};

const AddTest<SystemOpenerTest> add("system_opener_test");
#include "system_opener_test.moc"
