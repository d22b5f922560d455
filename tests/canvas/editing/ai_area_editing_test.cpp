#include <QClipboard>
#include <QContextMenuEvent>
#include <QLineEdit>
#include <QMenu>
#include <QScrollBar>
#include <QWheelEvent>

#include "canvas/document/document_check.h"
#include "canvas/editing/ai_area_text.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/typing.h"
#include "pointer.h"

namespace {

const QString talk =
    "why is this\n"
    "Ai answer:\n"
    "Because of the loop:\n"
    "```python\n"
    "def total(a):\n"
    "    return sum(a)\n"
    "```\n"
    "That is all.\n";

struct AiArea : TestCanvas {
  explicit AiArea(const QString& text = talk) : TestCanvas(text, CanvasKind::AiArea) {
    show(*this);
  }

  QString text() { return scene().document().text(); }
  QWidget* viewport() { return view().viewport(); }
  QPoint point(int number, int index) {
    const CodeLine& row = *line(number);
    return view().mapFromScene(QPointF(x_in_line(row, index) + 1, row_of(row).center().y()));
  }
  QString copied() {
    QGuiApplication::clipboard()->setText("nothing");
    type(view(), "<Ctrl+C>");
    return QGuiApplication::clipboard()->text();
  }
  QMenu* menu_at(const QPoint& place) {
    QCoreApplication::processEvents();  // the window is active again after another menu
    QTest::mouseClick(viewport(), Qt::RightButton, {}, place);
    return ask_for_menu(QContextMenuEvent::Mouse, place);
  }
  QMenu* ask_for_menu(QContextMenuEvent::Reason reason, const QPoint& place = {}) {
    QContextMenuEvent event(reason, place, viewport()->mapToGlobal(place));
    QCoreApplication::sendEvent(viewport(), &event);
    return qobject_cast<QMenu*>(QApplication::activePopupWidget());
  }
  void choose(QMenu* menu, int entry) {
    QVERIFY(menu);
    QAction* action = menu->actions()[entry + 2];  // behind undo and redo
    menu->close();
    action->trigger();
  }
};

}  // namespace

// Questions are written there and answers read, and nothing of it is Python.
class AiAreaEditingTest : public QObject {
  Q_OBJECT

 private slots:
  void keys_write_plain_text_data() {
    QTest::addColumn<QString>("before");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("after");
    const auto row = [](const char* name, const QString& before, const QString& keys,
                        const QString& after) { QTest::newRow(name) << before << keys << after; };
    row("any characters", "a|\nb\n", "\u00a0\u3000→为什么“é”🙂?<Down>",
        "a\u00a0\u3000→为什么“é”🙂?\nb|\n");
    row("an empty area", "|", "why<Return>not", "why\nnot|\n");
    row("Enter behind a colon", "def f():|\n", "<Return>a", "def f():\na|\n");
    row("Enter in brackets", "    f(a:|\n", "<Return>b):<Return>", "    f(a:\n    b):\n    |\n");
    row("Enter behind brackets of two lines", "(a\n    b)|\n", "<Return>c", "(a\n    b)\n    c|\n");
    row("Enter in the middle and at the start", "ab|cd\n", "<Return><Return>", "ab\n\n|cd\n");
    row("Backspace joins", "class A:\n|def f():\n    a\n", "<Backspace>",
        "class A:|def f():\n    a\n");
    row("Backspace in an indented line", "a\n    |b\n", "<Backspace><Backspace>", "a|b\n");
    row("Delete joins", "a|\ndef f():\n    b\n", "<Delete>", "a|def f():\n    b\n");
    row("Delete below a header", "def f():|\n    b\n", "<Delete>", "def f():|b\n");
    row("Up and Down", "def f():\n    abc|\nd\n", "<Up>1<Down><Down>2",
        "def f()1:\n    abc\nd2|\n");
    row("Home and End", "a|b\n", "<Home>1<End>2", "1ab2|\n");
    row("the ends of the text", "a\nb|\nc\n", "<Ctrl+Home>1<Ctrl+End>2", "1a\nb\nc2|\n");
    row("pages", "a\nb|\nc\n", "<PgUp>1<PgDown>2", "a1\nb\nc2|\n");
    row("Tab", "if a:\n|b\n", "<Tab><Tab><Shift+Tab>c", "if a:\n    c|b\n");
    row("Tab with marked lines", "a|\nb\n", "<Shift+Down><Tab>", "    a\n    b|\n");
    row("marked lines go", "abcde|f\ndef f():\n    cd\n", "<Shift+Down><Shift+Down><Backspace>",
        "abcde|d\n");
    row("typing replaces everything", "ab\ndef f():\n    c|d\n", "<Ctrl+A>e", "e|\n");
    row("undo and redo", "a|\n", "b<Ctrl+Z>c<Return>d<Ctrl+Z><Ctrl+Shift+Z>", "ac\nd|\n");
    row("a question that was typed over", "why\n\n  no|t\n", "<Ctrl+A>e<Ctrl+Z><Ctrl+Z>",
        "why|\n\n  not\n");
    row("what means code", "ab|c\n", "<Ctrl+B><Ctrl+S><Ctrl+T><Ctrl+I><Ctrl+G>d", "abd|c\n");
    row("a line goes back where it was cut", "a\n    b|\nc\n", "<Ctrl+X><Ctrl+V>",
        "a\n    b\n|c\n");
  }

  void keys_write_plain_text() {
    QFETCH(QString, before);
    AiArea area(QString(before).remove('|'));
    put_cursor(area, before);
    QFETCH(QString, keys);
    type(area.view(), keys);
    QTEST(text_with_cursor(area.scene()), "after");
    area.scene().edit().leave();
    QCoreApplication::processEvents();
    QCOMPARE(fault_of(area.scene().document()), "");
    QCOMPARE(area.messages, QStringList());
    while (area.widget.undo_stack.canRedo()) area.scene().undo().redo();
    const QString text = area.text();
    while (area.widget.undo_stack.canUndo()) area.scene().undo().undo();
    QCOMPARE(area.text(), before.remove('|'));
    while (area.widget.undo_stack.canRedo()) area.scene().undo().redo();
    QCOMPARE(area.text(), text);
    for (const QWidget* window : QApplication::topLevelWidgets())
      QVERIFY(window == &area.widget || !window->isVisible());
    QVERIFY(area.widget.close());
    QCOMPARE(area.messages, QStringList());
  }

  void pasted_text_arrives_as_it_is_data() {
    QTest::addColumn<QString>("before");
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("after");
    const auto row = [](const char* name, const QString& before, const QString& pasted,
                        const QString& after) { QTest::newRow(name) << before << pasted << after; };
    const QString code = "  def f(a,\n\tb):\n\n        return\u00a0a";
    row("into an empty area", "|", code, code + "|\n");
    row("into a line", "why |this\n", code, "why " + code + "|this\n");
    row("into an empty line", "why:\n|\nthis\n", code, "why:\n" + code + "|\nthis\n");
    row("other line ends", "|\n", "a\r\nb\rc", "a\nb\nc|\n");
    row("within a line", "a| b\n", "  1\t2 ", "a  1\t2 | b\n");
    row("with a line end behind it", "a|  b\n", "1\n", "a1\n  |b\n");
  }

  void pasted_text_arrives_as_it_is() {
    QFETCH(QString, before);
    AiArea area(QString(before).remove('|'));
    put_cursor(area, before);
    QFETCH(QString, pasted);
    QGuiApplication::clipboard()->setText(pasted);
    type(area.view(), "<Ctrl+V>");
    QTEST(text_with_cursor(area.scene()), "after");
    QCOMPARE(fault_of(area.scene().document()), "");
  }

  void text_comes_in_also_when_no_line_is_in_edit() {
    AiArea area("a\nbcd\n");
    QGuiApplication::clipboard()->setText("1\n2");
    type(area.view(), "<Ctrl+V>");
    QCOMPARE(text_with_cursor(area.scene()), "a\nbcd1\n2|\n");
    area.scene().edit().leave();
    area.choose(area.menu_at(area.point(1, 0)), 1);
    QCOMPARE(text_with_cursor(area.scene()), "1\n2|a\nbcd1\n2\n");
    clear_all_ai_lines(area.scene());
    type(area.view(), "new");
    QCOMPARE(text_with_cursor(area.scene()), "new|\n");
    clear_all_ai_lines(area.scene());
    add_lines_for_ai_scene(area.scene(), "an\nanswer");
    type(area.view(), "new");
    QCOMPARE(area.text(), "an\nanswer\n");
  }

  void the_mouse_marks_and_moves_but_drags_no_lines() {
    AiArea area;
    drag(area.view(), area.point(3, 8), area.point(6, 6));
    const QString marked = "of the loop:\n```python\ndef total(a):\n    return";
    QCOMPARE(area.copied(), marked);
    QTest::mouseClick(area.viewport(), Qt::LeftButton, {}, area.point(3, 8));
    drag(area.view(), area.point(5, 4), area.point(6, 6), Qt::LeftButton, Qt::ShiftModifier);
    QCOMPARE(area.copied(), marked);
    QTest::mouseClick(area.viewport(), Qt::LeftButton, {}, area.point(3, 8));
    QTest::mouseClick(area.viewport(), Qt::LeftButton, Qt::ShiftModifier, area.point(6, 6));
    QCOMPARE(area.copied(), marked);
    QTest::mouseClick(area.viewport(), Qt::LeftButton, {}, area.point(3, 13));
    QTest::mouseDClick(area.viewport(), Qt::LeftButton, {}, area.point(3, 13));
    QCOMPARE(area.copied(), "the");
    QCOMPARE(area.text(), talk);
  }

  void the_menu_offers_only_what_works_there() {
    AiArea area;
    static const QRegularExpression number("^\\d+: | \\d*$");
    const auto entries = [](const QMenu* menu) {
      QStringList texts;
      for (const QAction* action : menu ? menu->actions() : QList<QAction*>())
        texts += action->isSeparator() ? "-" : action->text().remove(number);
      return texts;
    };
    const QStringList wanted = {"Undo", "Redo",   "copy", "paste from system clipboard",
                                "cut",  "delete", "-",    "Search (ctrl+F)"};
    QMenu* menu = area.menu_at(area.point(6, 2));
    QCOMPARE(entries(menu), wanted);
    area.choose(menu, 0);
    QCOMPARE(QGuiApplication::clipboard()->text(), "    return sum(a)\n");

    drag(area.view(), area.point(3, 0), area.point(3, 7));
    area.choose(area.menu_at(area.point(3, 3)), 0);
    QCOMPARE(QGuiApplication::clipboard()->text(), "Because");
    drag(area.view(), area.point(3, 8), area.point(5, 3));
    menu = area.ask_for_menu(QContextMenuEvent::Keyboard);
    QCOMPARE(entries(menu), wanted);
    area.choose(menu, 2);
    QCOMPARE(QGuiApplication::clipboard()->text(), "of the loop:\n```python\ndef");
    QCOMPARE(text_with_cursor(area.scene()),
             QString(talk).replace("of the loop:\n```python\ndef", "|"));
    area.choose(area.menu_at(area.point(2, 3)), 3);
    QVERIFY(!area.text().contains("Ai answer:"));

    area.scene().edit().enter({area.line(1), 3});
    const QPoint below = area.view().mapFromScene(0, row_of(*area.line(5)).bottom() + 50);
    area.choose(area.menu_at(below), 1);
    QVERIFY(area.text().startsWith("whyof the loop:\n```python\ndef is this\n"));
    QCOMPARE(area.messages, QStringList());
  }

  void its_own_search_bar_follows_the_text() {
    AiArea area;
    area.scene().edit().enter({area.line(1), 0});
    type(area.view(), "<Ctrl+F>");
    QVERIFY(area.widget.is_searched());
    auto* line = qobject_cast<QLineEdit*>(area.widget.focusWidget());
    QVERIFY(line);
    QTest::keyClicks(line, "A(");
    const auto count = [&area] {
      for (const QLabel* label : area.widget.search_bar().findChildren<QLabel*>())
        if (!label->isHidden() && label->text().endsWith("results")) return label->text();
      return QString();
    };
    QTest::keyClick(line, Qt::Key_Return);
    QCOMPARE(count(), "0  0 results");
    line->selectAll();
    QTest::keyClicks(line, "total");
    QCOMPARE(count(), QString());  // nobody has looked for that yet
    QTest::keyClick(line, Qt::Key_Return);
    QCOMPARE(count(), "0  1 results");

    add_lines_for_ai_scene(area.scene(), "in total\n");
    QTRY_COMPARE(count(), "0  2 results");
    for (int i = 0; i < 3; ++i) QTest::keyClick(line, Qt::Key_Return);  // the first begins anew
    QCOMPARE(count(), "2  2 results");
    QTest::keyClick(line, Qt::Key_Escape);
    QVERIFY(!area.widget.is_searched());
    type(area.view(), "1");
    QVERIFY(area.text().endsWith("in 1total\n"));
    type(area.view(), "<Ctrl+F>");
    area.view().setFocus();
    type(area.view(), "<Escape>");
    QVERIFY(!area.widget.is_searched());
    QVERIFY(area.host().past_line_list.isEmpty());  // which lead through code
  }

  void spoken_words_go_into_the_line_in_edit() {
    AiArea area("why\n");
    put_cursor(area, "why|\n");
    const DictationTarget& target = area.host().dictation_target;
    QVERIFY(target.for_words());
    QVERIFY(!target.for_words()->is_in_code());
    target.for_words()->edit_by_voice([&] { target.for_words()->insertPlainText(" not"); });
    QCOMPARE(text_with_cursor(area.scene()), "why not|\n");
    // Or "delete" would take lines out of the file that was in use last.
    QVERIFY(target.text_edit_2_type() != DictationTarget::Code);
    type(area.view(), "<Ctrl+F>");
    QTest::keyClick(area.widget.focusWidget(), Qt::Key_Escape);
    QVERIFY(target.text_edit_2_type() != DictationTarget::Code);
  }

  void the_view_is_scrolled_and_zoomed() {
    AiArea area(talk.repeated(50));
    const QScrollBar& bar = *area.view().verticalScrollBar();
    const auto turn = [&area](int angle, Qt::KeyboardModifiers keys) {
      const QPointF place(area.viewport()->width() - 20, 50);
      QWheelEvent event(place, area.viewport()->mapToGlobal(place), {}, {0, angle}, {}, keys,
                        Qt::NoScrollPhase, false);
      QCoreApplication::sendEvent(area.viewport(), &event);
    };
    turn(-120, {});
    QVERIFY(bar.value() > 0);
    const double scale = area.view().transform().m11();
    turn(120, Qt::ControlModifier);
    QVERIFY(area.view().transform().m11() > scale);
    const int before = bar.value();
    drag(area.view(), {100, 300}, {100, 200}, Qt::MiddleButton);
    QCOMPARE(bar.value(), before + 100);
    drag(area.view(), area.point(12, 1), area.point(13, 1));  // marks
    QTest::keyPress(&area.view(), Qt::Key_Space);
    drag(area.view(), {100, 200}, {100, 300});
    QTest::keyRelease(&area.view(), Qt::Key_Space);
    QCOMPARE(bar.value(), before);
    QCOMPARE(area.text(), talk.repeated(50));
  }

  void large_texts_are_edited_like_small_ones() {
    const QString words = QString("word ").repeated(4000);
    AiArea area(talk.repeated(625) + words);
    type(area.view(), "<Ctrl+End>1<Return>2<Ctrl+Home>3");
    QCOMPARE(area.text(), "3" + talk.repeated(625) + words + "1\n2");
    QTest::mouseDClick(area.viewport(), Qt::LeftButton, {}, area.point(1, 6));
    QCOMPARE(area.copied(), "is");
    area.scene().edit().enter({area.line(5001), 0});
    QTest::mouseDClick(area.viewport(), Qt::LeftButton, {}, area.point(5001, 7));
    QCOMPARE(area.copied(), "word");
    type(area.view(), "<Ctrl+A>");
    QCOMPARE(area.copied(), area.text());
    type(area.view(), "<Delete>");
    QCOMPARE(area.text(), "\n");
  }
};

const AddTest<AiAreaEditingTest> add("ai_area_editing_test");
#include "ai_area_editing_test.moc"
