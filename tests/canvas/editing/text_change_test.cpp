#include "canvas/editing/text_change.h"

#include <QClipboard>
#include <QScrollBar>

#include "canvas/document/random_edits.h"
#include "canvas/typing.h"
#include "python_files.h"
#include "test_registry.h"

class TextChangeTest : public QObject {
  Q_OBJECT
 private slots:
  void any_text_comes_as_one_step() {
    const QStringList files = python_files().first(8);
    for (int i = 0; i < files.size(); ++i) {
      const Result<QString> content = PyFileStore(files[i], {}).read();
      if (!content || content->size() > 100000) continue;
      TestCanvas canvas(*content);
      CanvasDocument other(*content);
      RandomEdits edits(other, i);
      for (int edit = 0; edit < 30; ++edit) edits.edit();
      const QString text = variants(other.text().toUtf8())[i % 5].content;
      change_text(canvas.scene(), text);
      QCOMPARE(canvas.scene().document().text(), text);
      QCOMPARE(canvas.widget.undo_stack.count(), 1);
      QCOMPARE(fault_of(canvas.scene().document()), "");
      QCOMPARE(fault_of_undo(canvas, *content), "");
      QCOMPARE(canvas.scene().load_number, 1);  // the canvas was never made anew
    }
  }

  void unused_blanks_that_go_with_the_text_cursor_leave_undo_alone() {
    const QString text = "def f():\n    a\n    c\nb\n";
    TestCanvas canvas(text);
    show(canvas);
    put_cursor(canvas, "def f():\n    a|\n    c\nb\n");
    type(canvas.view(), "<Return><Down>");
    change_text(canvas.scene(), "def f():\n    a\n    \nb\n");
    QCOMPARE(text_with_cursor(canvas.scene()), "def f():\n    a\n\n|b\n");
    QCOMPARE(fault_of_undo(canvas, text), "");
  }

  void what_the_user_looks_at_stays_in_its_place() {
    QString text;
    for (int i = 0; i < 300; ++i) text += QString("x%1 = 1\n").arg(i);
    TestCanvas canvas(text);
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    for (const int number : {200, 210}) {  // below and above the lines that come
      const LinePtr line = canvas.line(number);
      canvas.scene().edit().enter({line, 4});
      const auto place = [&] { return canvas.view().mapFromScene(row_of(*line).topLeft()); };
      const QPoint old_place = place();
      QString old_text = line->text_find().toString();
      change_text(canvas.scene(), "import os\n\n\n" + canvas.scene().document().text() + "end\n");
      QCOMPARE(place(), old_place);
      QCOMPARE(canvas.scene().edit().text_cursor()->line, line);
      // A formatter may leave no line as it was.
      change_text(canvas.scene(), "\n" + canvas.scene().document().text().replace("= 1", "=  1"));
      QCOMPARE(place(), old_place);
      QCOMPARE(canvas.scene().edit().text_cursor()->line, line);
      QCOMPARE(line->text_find(), old_text.replace("= 1", "=  1"));
    }
    // An empty function gets its first lines.
    for (const char* empty : {"a\ndef f():\n", ""}) {
      canvas.scene().create_canvas_scene_content_from_py(empty);
      const HousePtr house =
          *empty ? canvas.line(2)->house() : canvas.scene().document().structure_house();
      canvas.scene().edit().enter({house->list0().first()->list0().first(), 0});
      change_text(canvas.scene(), QString(empty) + "    b\n    c\n");
      QCOMPARE(canvas.scene().edit().text_cursor()->line->text_find(), u"b");
    }
    // Whoever types elsewhere goes on there.
    QLineEdit field(&canvas.widget);
    field.show();
    field.setFocus();
    change_text(canvas.scene(), "y = 1\n");
    QVERIFY(field.hasFocus());
  }

  void who_comes_back_from_another_window_types_where_his_line_was() {
    TestCanvas canvas("a\nb\nc\nx\n");
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    canvas.view().setFocus();
    canvas.scene().edit().enter({canvas.line(2), 1});
    QWidget other_window;
    other_window.show();
    other_window.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&other_window));
    change_text(canvas.scene(), "a\nc\nx\n");
    change_text(canvas.scene(), "a\nx\n");
    canvas.widget.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    QGuiApplication::clipboard()->setText("d\ne");
    QTest::keyClick(canvas.widget.focusWidget(), Qt::Key_V, Qt::ControlModifier);
    QCOMPARE(canvas.scene().document().text(), "a\nd\nex\n");
  }
};

const AddTest<TextChangeTest> add("text_change_test");
#include "text_change_test.moc"
