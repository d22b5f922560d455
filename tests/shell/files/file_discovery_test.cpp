#include "shell/files/file_discovery.h"

#include <QDir>

#include "base/files.h"
#include "test_registry.h"

namespace {

void write(const QTemporaryDir& folder, const QString& name, const QByteArray& content = {}) {
  const QString path = folder.filePath(name);
  QDir().mkpath(QFileInfo(path).path());
  QVERIFY(write_file(path, content));
}

// Sorted, because folders list their files in any order.
QString names(const QTemporaryDir& folder, QStringList files) {
  files.replaceInStrings(folder.path() + '/', "");
  files.sort();
  return files.join(' ');
}

}  // namespace

class FileDiscoveryTest : public QObject {
  Q_OBJECT
 private slots:
  void lists_the_sources_of_a_folder() {
    const QTemporaryDir folder;
    const char* const files[] = {"a.py",     "A.PY",       "b.txt",   "c.docx",     "d.py.bak",
                                 "._a.py",   ".py",        ".h.py",   "s/e.py",     "s/t/f.doc",
                                 "lib/g.py", "s/Bin/h.py", ".x/i.py", "folder.py/j"};
    for (const char* name : files) write(folder, name);
    QVERIFY(QFile::link(folder.path(), folder.filePath("s/loop")));
    QVERIFY(QFile::link(folder.filePath("a.py"), folder.filePath("s/link.py")));
    const QString path = folder.path();
    QCOMPARE(names(folder, get_py_files(path)),
             ".h.py .py .x/i.py a.py b.txt c.docx s/e.py s/link.py s/t/f.doc");
    for (const char* name : files) {
      const QString file = folder.filePath(name);
      QCOMPARE(is_py_file_of_folder(path, file), get_py_files(path).contains(file));
    }
    QVERIFY(is_py_file_of_folder(path + "/lib", path + "/lib/g.py"));
    QVERIFY(!is_py_file_of_folder(path + "/s", path + "/a.py"));
    QCOMPARE(names(folder, get_py_files(path, true)), ".h.py .py .x/i.py a.py s/e.py s/link.py");
    QCOMPARE(names(folder, *get_py_files_one_level(path)), ".h.py a.py b.txt c.docx");
    QCOMPARE(names(folder, *get_py_files_one_level(path + '/', true)), ".h.py a.py");
    QCOMPARE(names(folder, get_py_files0(path)),
             "._a.py .h.py .py .x/i.py a.py s/Bin/h.py s/e.py s/link.py");
    for (const QString& missing : {path + "/missing", path + "/a.py", QString()}) {
      QCOMPARE(get_py_files(missing) + get_py_files0(missing), QStringList());
      QVERIFY(!get_py_files_one_level(missing));
    }
  }

  void own_files_come_before_those_below() {
    const QTemporaryDir folder;
    for (const char* name : {"s/b.py", "a.py", "s/t/c.py", "z/d.py"}) write(folder, name);
    const QStringList files = get_py_files(folder.path());
    QCOMPARE(files.first(), folder.filePath("a.py"));
    QCOMPARE(files.indexOf(folder.filePath("s/t/c.py")),
             files.indexOf(folder.filePath("s/b.py")) + 1);
  }

  void counts_the_words_of_all_files() {
    const QTemporaryDir folder;
    write(folder, "a.py", "a = value_1");
    write(folder, "s/b.txt", "value, Wert, Höhe\n");
    write(folder, "lib/c.py", "value");
    write(folder, "d.docx", "PK\xff value");
    const WordsOfFiles words = count_words_in_py_files(folder.path());
    const QHash<QString, int> expected = {{"a", 1}, {"value", 2}, {"Wert", 1}, {"H", 1}, {"he", 1}};
    QCOMPARE(words.counts, expected);
    QCOMPARE(words.unreadable_files, QStringList{folder.filePath("d.docx")});
  }

  void parses_all_python_files_or_none() {
    const QTemporaryDir folder;
    write(folder, "util.py", "x = 1\n");
    write(folder, "lib/util.py", "x = 1\ny = 2\n");
    write(folder, "tool.PY", "(");
    const Result<SyntaxTrees> trees = creat_ast_for_all_py_file(folder.path());
    QVERIFY2(trees, trees ? "" : qPrintable(trees.error().english));
    QCOMPARE(trees->size(), 1);
    QCOMPARE(trees->first().first, "util.py");
    QCOMPARE(trees->first().second.children().size(), 2);
    write(folder, "s/bad.py", "x = 1\nif\n");
    const Result<SyntaxTrees> failed = creat_ast_for_all_py_file(folder.path());
    QVERIFY(!failed && failed.error().english.startsWith(folder.filePath("s/bad.py, line 2: ")));
    QVERIFY(!creat_ast_for_all_py_file({}));
  }

  void traced_names_are_found_in_all_python_files() {
    const QTemporaryDir folder;
    write(folder, "a.py", "a = b = 1\nc = 1\nb.append(1); b[0] = 1\n");
    write(folder, "s/b.py", "a = 1\n\n\n\na = = 1\na = 1\n");
    write(folder, "c.txt", "\n\n\n\n\n\na = 1");
    write(folder, "d.py", "\xff");
    const auto linenos = [](const QString& path, const QStringList& names) {
      QList<int> found = *get_tra_linenos_in_folder(path, names);
      std::ranges::sort(found);
      return found;
    };
    QCOMPARE(linenos(folder.path(), {"a", "b"}), QList<int>({1, 3, 6}));
    QCOMPARE(linenos(folder.path(), {}), QList<int>());
    QCOMPARE(linenos({}, {"a"}), QList<int>());
  }
};

const AddTest<FileDiscoveryTest> add("file_discovery_test");
#include "file_discovery_test.moc"
