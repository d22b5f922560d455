#include "assist/questions/code_for_question.h"

#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

const QString boats =
    "import tides\n"         // 1
    "\n"                     // 2
    "class Boat:\n"          // 3
    "\tspare = 0.1\n"        // 4
    "\tdef floats(self):\n"  // 5
    "\t\tdef deep(x):\n"     // 6
    "\t\t\treturn x\n"       // 7
    "\t\treturn deep(1)\n"   // 8
    "\tlast = 2\n"           // 9
    "\n"                     // 10
    "def plan():\n"          // 11
    "\treturn 3\n";          // 12

// The lines `first` to `last`.
QString lines(int first, int last) {
  return boats.split('\n').mid(first - 1, last - first + 1).join('\n');
}

}  // namespace

class CodeForQuestionTest : public QObject {
  Q_OBJECT
 private slots:
  void the_current_line_says_what_is_meant_data() {
    QTest::addColumn<int>("number");
    QTest::addColumn<QString>("line");
    QTest::addColumn<QString>("function");
    QTest::addColumn<QString>("structure");
    QTest::newRow("name of the canvas") << 0 << ""
                                        << ""
                                        << "";
    QTest::newRow("outside") << 1 << "import tides" << lines(1, 12) << "";
    QTest::newRow("class") << 4 << "spare = 0.1" << lines(3, 9) << lines(1, 12);
    QTest::newRow("header") << 5 << "def floats(self):" << lines(5, 8) << lines(3, 9);
    QTest::newRow("function in a function") << 7 << "return x" << lines(6, 7) << lines(5, 8);
    QTest::newRow("below it") << 8 << "return deep(1)" << lines(5, 8) << lines(3, 9);
    QTest::newRow("last line") << 12 << "return 3" << lines(11, 12) << lines(1, 12);
  }
  void the_current_line_says_what_is_meant() {
    QFETCH(int, number);
    TestCanvas canvas(boats);
    canvas.scene().document().begin_column(canvas.line(8));
    canvas.scene().changed_layer_lists_check_subitems_and_boundary();
    canvas.scene().set_posline(canvas.line(number));
    QTEST(edited_code_line(canvas.scene()), "line");
    QTEST(edited_code_function(canvas.scene()), "function");
    QTEST(edited_code_structure(canvas.scene()), "structure");
  }

  void a_name_line_stands_for_its_function() {
    TestCanvas canvas(boats);
    canvas.scene().set_posline(canvas.line(11)->house()->name_line());
    QCOMPARE(edited_code_function(canvas.scene()), lines(11, 12));
    canvas.scene().create_canvas_scene_content_from_py("new = 1\n");
    QCOMPARE(edited_code_function(canvas.scene()), "");
  }
};

const AddTest<CodeForQuestionTest> add("code_for_question_test");
#include "code_for_question_test.moc"
