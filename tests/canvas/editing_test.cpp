#include "canvas/document/canvas_tree.h"
#include "canvas/document/document_check.h"
#include "canvas/items/code_line_item.h"
#include "test_canvas.h"
#include "test_registry.h"

// Keys and clicks on a canvas, and the text that they leave.
class EditingTest : public QObject {
  Q_OBJECT

 private slots:
  void keys_change_the_text_and_one_undo_takes_them_back_data();
  void keys_change_the_text_and_one_undo_takes_them_back();
};

void EditingTest::keys_change_the_text_and_one_undo_takes_them_back_data() {
  QTest::addColumn<QString>("text");
  QTest::addColumn<int>("line");
  QTest::addColumn<int>("index");
  QTest::addColumn<QString>("keys");
  QTest::addColumn<QString>("expected");
  const auto row = [](const char* name, const char* text, int line, int index, const char* keys,
                      const char* expected) {
    QTest::newRow(name) << QString(text) << line << index << QString(keys) << QString(expected);
  };
  row("letters", "a = 1\nb = 2\n", 2, 5, "34", "a = 1\nb = 234\n");
  row("Enter in the middle", "a = 12\n", 1, 5, "<Return>", "a = 1\n2\n");
  row("Enter at the start", "a\nb\n", 2, 0, "<Return>", "a\n\nb\n");
  row("Enter at the end", "a\nb\n", 1, 1, "<Return>", "a\n\nb\n");
  row("Enter behind a colon", "if a:\n", 1, 5, "<Return>", "if a:\n    \n");
  row("Backspace", "abc\n", 1, 2, "<Backspace>", "ac\n");
  row("Backspace at the start", "ab\ncd\n", 2, 0, "<Backspace>", "abcd\n");
  row("Delete at the end", "ab\ncd\n", 1, 2, "<Delete>", "abcd\n");
}

void EditingTest::keys_change_the_text_and_one_undo_takes_them_back() {
  QFETCH(QString, text);
  QFETCH(int, line);
  QFETCH(int, index);
  QFETCH(QString, keys);
  TestCanvas canvas(text);
  canvas.widget.show();
  QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
  canvas.view().setFocus();
  CanvasScene& scene = canvas.scene();
  scene.edit().enter({canvas.line(line), index});
  for (const QString& key : keys.split('<')) {
    const QStringList parts = key.split('>');
    if (parts.size() == 2) {
      const QKeySequence sequence = QKeySequence::fromString(parts[0]);
      QTest::keyClick(&canvas.view(), Qt::Key(sequence[0].key()), sequence[0].keyboardModifiers());
    }
    QTest::keyClicks(&canvas.view(), parts.last());
  }
  scene.edit().leave();
  QTEST(scene.document().text(), "expected");
  QCOMPARE(fault_of(scene.document()), "");
  scene.undo().undo();
  QCOMPARE(scene.document().text(), text);
  QCOMPARE(fault_of(scene.document()), "");
  scene.undo().redo();
  QTEST(scene.document().text(), "expected");
}

const AddTest<EditingTest> add("editing_test");
#include "editing_test.moc"
