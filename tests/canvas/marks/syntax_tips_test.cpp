#include "canvas/marks/syntax_tips.h"

#include <QGraphicsSceneHelpEvent>
#include <QTextDocumentFragment>
#include <QToolTip>

#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

using enum SyntaxTips::Check;

struct CheckedCanvas : TestCanvas {
  explicit CheckedCanvas(const QString& text) : TestCanvas(text) { widget.show(); }

  SyntaxTips& tips() { return scene().syntax_tips(); }
  QString found() {
    QStringList texts;
    for (const auto& [line, tip] : tips().found())
      texts += QString::number(tip.line_number) + (tip.is_error ? '!' : ' ') + tip.text;
    return texts.join('|');
  }
  // The numbers of lines with tips and with errors.
  QString marked() {
    QStringList numbers;
    for (const QList<LinePtr>& lines : {tips().tip_info_lines, tips().err_info_lines}) {
      numbers += "";
      for (const LinePtr& line : lines) numbers.last() += QString::number(line->place() + 1) + ' ';
    }
    return numbers.join("! ").trimmed();
  }
  QString count() {
    const auto* label = view().viewport()->findChild<QLabel*>();
    return label->isVisible() ? label->text().remove(QRegularExpression("<[^>]*>")) : QString();
  }
  QString tip_over(const LinePtr& line) {
    QToolTip::hideText();
    [] { QTRY_VERIFY(!QToolTip::isVisible()); }();
    QHelpEvent event(QEvent::ToolTip, view().mapFromScene(line->left() + 5, line->top() + 9), {});
    QCoreApplication::sendEvent(view().viewport(), &event);
    return QToolTip::text();
  }
  void edit(const std::function<void(CanvasDocument&)>& change) {
    scene().undo().record(SceneUndo::Kind::change_items_all_scope,
                          [&] { change(scene().document()); });
  }

  int times_told = 0;
  int times_listed = 0;

 private:
  void tips_changed(CanvasScene&) override { ++times_told; }
  void show_tips_of_syntax(CanvasScene&) override { ++times_listed; }
};

}  // namespace

class SyntaxTipsTest : public QObject {
  Q_OBJECT
 private slots:
  void each_check_has_tips_of_its_own() {
    CheckedCanvas canvas("a\nb\nc\n");
    canvas.tips().set_tips(Pylint, {{3, false, "late"}, {1, true, "early"}, {1, true, "again"}});
    canvas.tips().set_tips(Parser, {{3, true, "broken"}});
    QCOMPARE(canvas.found(), "1!early|1!again|3!broken|3 late");
    QCOMPARE(canvas.marked(), "3 ! 1 1 3");
    QCOMPARE(canvas.count(), "tips: 1, err: 3");
    canvas.tips().set_tips(Pylint, {{2, false, "other"}});
    QCOMPARE(canvas.found(), "2 other|3!broken");
    canvas.tips().set_tips(Parser, {});
    canvas.tips().set_tips(Pylint, {});
    QCOMPARE(canvas.marked(), "!");
    QCOMPARE(canvas.count(), "tips: 0, err: 0");
    QVERIFY(find_record(*canvas.line(3))->err_info.isEmpty());
  }

  void messages_about_no_line_belong_to_the_nearest() {
    CheckedCanvas canvas("a\nb");
    canvas.tips().set_tips(Pylint, {{0, false, "top"}, {-1, false, "above"}, {99, false, "end"}});
    QCOMPARE(canvas.found(), "1 top|1 above|2 end");
  }

  void tips_stay_with_their_lines() {
    CheckedCanvas canvas("a\nb\nc\nd\n");
    canvas.tips().set_tips(Pylint, {{2, true, "b"}, {4, false, "d"}});
    canvas.edit([](auto& document) { document.insert_line(0, std::make_shared<CodeLine>("new")); });
    QCOMPARE(canvas.found(), "3!b|5 d");
    canvas.edit([&](auto& document) { document.take_line(canvas.line(3)); });
    QCOMPARE(canvas.found(), "4 d");
    QCOMPARE(canvas.count(), "tips: 1, err: 0");
    canvas.scene().undo().undo();
    QCOMPARE(canvas.found(), "3!b|5 d");
    QCOMPARE(canvas.count(), "tips: 1, err: 1");
    canvas.scene().undo().redo();
    canvas.tips().set_tips(Pylint, {{4, false, "d"}});  // knows nothing of the other line
    canvas.scene().undo().undo();
    QCOMPARE(canvas.found(), "5 d");
    QVERIFY(find_record(*canvas.line(3))->err_info.isEmpty());
    canvas.scene().create_canvas_scene_content_from_py("b\n");
    QCOMPARE(canvas.found() + canvas.count(), "tips: 0, err: 0");
  }

  void the_same_answer_changes_nothing() {
    CheckedCanvas canvas("a\nb\n");
    canvas.tips().set_tips(Pylint, {{2, true, "b"}});
    canvas.edit([](auto& document) { document.insert_line(0, std::make_shared<CodeLine>("new")); });
    canvas.times_told = 0;
    canvas.tips().set_tips(Pylint, {{3, true, "b"}});
    canvas.tips().set_tips(Parser, {});
    QCOMPARE(canvas.times_told, 0);
    canvas.tips().set_tips(Pylint, {{2, true, "b"}});
    QCOMPARE(canvas.times_told, 1);
  }

  void a_click_on_the_count_lists_them() {
    CheckedCanvas canvas("a\n");
    QWidget* viewport = canvas.view().viewport();
    const auto* label = viewport->findChild<QLabel*>();
    QTest::mouseClick(viewport, Qt::LeftButton, {}, viewport->rect().bottomRight());
    QCOMPARE(canvas.times_listed, 0);
    canvas.scene().posline = nullptr;
    canvas.tips().set_tips(Pylint, {});  // the list tells what could not be looked for
    QTest::mouseClick(viewport, Qt::LeftButton, {}, label->geometry().topLeft());
    QCOMPARE(canvas.times_listed, 1);
    QVERIFY(!canvas.scene().posline);  // not the line below it
  }

  void a_tool_tip_names_all_that_is_wrong() {
    CheckedCanvas canvas("a = '<b>'\ndef tide():\n    pass\ntide()\n");
    canvas.tips().set_tips(Pylint, {{1, false, "Better", "W1"},
                                    {1, true, "No <b>x</b> & y", "E0602"},
                                    {2, false, "Missing docstring"}});
    const auto text_over = [&canvas](const LinePtr& line) {
      return QTextDocumentFragment::fromHtml(canvas.tip_over(line)).toPlainText();
    };
    QCOMPARE(text_over(canvas.line(1)), "No <b>x</b> & y (E0602)\nBetter (W1)");
    QCOMPARE(text_over(canvas.line(2)), "Missing docstring");
    QCOMPARE(text_over(canvas.line(2)->house()->name_line()),
             "Missing docstring\nLines in this file that use it: 1");
    QCOMPARE(text_over(canvas.line(4)), "");
    canvas.tips().set_tips(Pylint, QList<SyntaxTip>(100, {4, false, QString(9999, 'x'), "W0614"}));
    QVERIFY(text_over(canvas.line(4)).contains("x (W0614)\n"));
    QVERIFY(QToolTip::text().size() < 10'000);
  }

  void a_sentence_is_not_broken() {
    CheckedCanvas canvas("a\nb\n");
    canvas.tips().set_tips(
        Pylint,
        {{1, false, "Better"}, {2, true, "Instance of 'Boat' has no 'nam' member; maybe 'name'?"}});
    const auto height_over = [&canvas](int line) {
      canvas.tip_over(canvas.line(line));
      for (const QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->inherits("QTipLabel")) return window->height();
      return 0;
    };
    const int height = height_over(1);
    QVERIFY(height > 0);
    QCOMPARE(height_over(2), height);
  }

  void both_lines_of_a_header_tell_it() {
    CheckedCanvas canvas("def tide():\n    pass\n");
    canvas.tips().set_tips(Pylint, {{1, false, "Missing docstring"}});
    for (const LinePtr& line : {canvas.line(1), canvas.line(1)->house()->name_line()}) {
      const auto properties = canvas.scene().line_items().first_code_item(line)->output_property();
      QVERIFY(properties.contains({"tip_info", "Tip: ['Missing docstring']"}));
    }
  }
};

const AddTest<SyntaxTipsTest> add("syntax_tips_test");
#include "syntax_tips_test.moc"
