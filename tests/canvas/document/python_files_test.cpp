/*
 * Runs the document over real Python files, and over variants of them, and holds the results
 * against the bytes on disk and against Python's own parser. One test goes from file to store to
 * document and back to a file, one matches the houses with the definitions that ast finds, and one
 * makes random edits that it then undoes and redoes. In the first and the last, fault_of() must
 * find nothing wrong with the document.
 */
#include "python_files.h"

#include "base/files.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/py_file_store.h"
#include "document_check.h"
#include "python.h"
#include "random_edits.h"
#include "test_registry.h"

// The document with files that nobody here wrote.
class PythonFilesTest : public QObject {
  Q_OBJECT

 private slots:
  void every_file_goes_back_as_it_came() {
    const QStringList paths = python_files();
    QVERIFY(paths.size() > 20);
    const QTemporaryDir folder;
    const QString original = folder.filePath("original.py");
    const QString copy = folder.filePath("copy.py");
    for (const QString& path : paths) {
      for (const FileVariant& file : variants(*read_file(path))) {
        const QByteArray name = path.toUtf8() + ", " + file.name + ": ";
        QVERIFY(write_file(original, file.content));
        const Result<QString> text = PyFileStore(original, {}).read();
        // The store must read a file exactly when its bytes can be decoded as UTF-8. A file that
        // fails in both passes here and has no document to check.
        QVERIFY2(text.has_value() == decode_utf8(file.content).has_value(), name);
        if (!text) continue;
        const CanvasDocument document(*text);
        QVERIFY(PyFileStore(copy, {}).canvas_scene_to_another_py(document.text()));
        QVERIFY2(*read_file(copy) == file.content, name);
        const QString fault = fault_of(document);
        QVERIFY2(fault.isEmpty(), name + fault.toUtf8());
      }
    }
  }

  // The script leaves out a body like that of "def one(): return 1", which begins on the header's
  // line, and one that follows the end of a header spread over lines. ast counts col_offset in
  // UTF-8 bytes, so the line is encoded before it is cut. A decorated first statement begins at
  // its first decorator, hence the @ among the stripped characters.
  void houses_are_the_functions_and_classes_of_python() {
    // One line for each function and class whose body begins on a line of its own: path, name,
    // first and last line.
    const QByteArray expected = run_python(R"(
import ast, sys, warnings
warnings.simplefilter("ignore")
for path in sys.argv[1:]:
    try:
        text = open(path, encoding="utf-8").read()
        tree = ast.parse(text)
    except (SyntaxError, ValueError):
        continue
    lines = text.split("\n")
    print(path)
    found = []
    for node in ast.walk(tree):
        if isinstance(node, (ast.FunctionDef, ast.AsyncFunctionDef, ast.ClassDef)):
            body = node.body[0]
            first = min([body.lineno] + [d.lineno for d in getattr(body, "decorator_list", [])])
            if first > node.lineno and not lines[first - 1].encode()[:body.col_offset].strip(b"@ \t\f"):
                found.append((node.lineno, node.name, node.end_lineno))
    for line, name, end in sorted(found):
        print(" ", line, name, end)
)",
                                           {}, python_files());
    // Definitions are printed with two spaces in front, so this counts them and keeps the test
    // from passing on next to nothing.
    QVERIFY(expected.count("\n  ") > 500);

    QByteArray houses;
    for (const QByteArray& line : expected.split('\n')) {
      // The paths come from Python's output, so files that it couldn't parse are left out on both
      // sides.
      if (line.startsWith(' ') || line.isEmpty()) continue;
      const CanvasDocument document(*decode_utf8(*read_file(line)));
      houses += line + '\n';
      // The houses have to come in the order of their name lines, as the script sorts by line and
      // the lists are compared entry by entry.
      for (const HousePtr& house : document.get_all_flow_house_from_canvas_scene()) {
        // Python doesn't count the comments at the end.
        int end = get_end_lineno_of_house(*house);
        const auto has_code = [](const CodeLine& code) {
          return line_shape(code.source(), code.lexer_state()).has_code;
        };
        while (!has_code(*document.get_item_line_by_lineno_in_pyfile(end))) --end;
        const LinePtr header = house->name_line()->line_mapping();
        houses += QString("  %1 %2 %3\n")
                      .arg(header->codelineno_with_comment())
                      .arg(header_name(*header))
                      .arg(end)
                      .toUtf8();
      }
    }
    const QList<QByteArray> expected_lines = expected.split('\n');
    const QList<QByteArray> house_lines = houses.split('\n');
    QByteArray path;
    // Both texts end with a newline, so the last expected entry is empty and a surplus house shows
    // up there at the latest. For missing houses value() gives an empty entry.
    for (qsizetype i = 0; i < expected_lines.size(); ++i) {
      if (!expected_lines[i].startsWith(' ')) path = expected_lines[i];
      if (expected_lines[i] != house_lines.value(i))
        QFAIL(path + ":" + house_lines.value(i) + " instead of" + expected_lines[i]);
    }
  }

  void random_edits_keep_the_houses_right_and_can_be_undone() {
    const int edit_count = qEnvironmentVariableIsSet("DROMBLE_PYTHON_FILES") ? 300 : 60;
    quint32 seed = 0;
    for (const QString& path : python_files()) {
      const QList<FileVariant> all = variants(*read_file(path));
      // The files take the variants by turns: with four of them, the first files get 1, 2, 3 and
      // 0.
      const FileVariant& file = all[++seed % all.size()];
      const std::optional<QString> text = decode_utf8(file.content);
      if (!text) continue;
      CanvasDocument document(*text);
      const QList<LinePtr> lines = document.item_line_list_as_codelineno();
      RandomEdits edits(document, seed);
      const auto check = [&](const QString& edit) {
        const QString fault = fault_of(document);
        if (!fault.isEmpty())
          QFAIL(qPrintable(QString("%1, %2, after '%3': %4").arg(path, file.name, edit, fault)));
      };
      for (int i = 0; i < edit_count; ++i) {
        check(edits.edit());
        // A failure in check() leaves only the lambda, so the test has to be ended here.
        if (QTest::currentTestFailed()) return;
      }
      const QString edited = document.text();
      // The second round undoes what was redone, so redo must leave a document that can be undone
      // again.
      for (int round = 0; round < 2; ++round) {
        edits.undo_all();
        check("undo");
        QCOMPARE(document.text().toUtf8(), file.content);
        // This compares pointers: undo has to bring back the same line objects in the same order,
        // not just lines with equal text.
        QVERIFY(document.item_line_list_as_codelineno() == lines);
        edits.redo_all();
        check("redo");
        QCOMPARE(document.text(), edited);
      }
    }
  }
};

const AddTest<PythonFilesTest> add("python_files_test");
#include "python_files_test.moc"
