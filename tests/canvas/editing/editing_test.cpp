#include <QClipboard>
#include <QMenu>
#include <QMimeData>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextLayout>
#include <QUndoStack>

#include "canvas/document/document_check.h"
#include "canvas/items/code_line_item.h"
#include "canvas/listening_canvas.h"
#include "canvas/typing.h"
#include "test_registry.h"

// Keys and clicks on a canvas, and the text that they leave.
class EditingTest : public QObject {
  Q_OBJECT

 private slots:
  void keys_change_the_text_and_undo_takes_them_back_data() {
    QTest::addColumn<QString>("before");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("after");
    QTest::addColumn<int>("steps");
    const auto row = [](const char* name, const char* before, const char* keys, const char* after,
                        int steps = 1) {
      QTest::newRow(name) << QString(before) << QString(keys) << QString(after) << steps;
    };
    row("letters", "a = 1\nb = 2|\n", "34", "a = 1\nb = 234|\n");
    row("signs", "a|\n", " = \"&<b>'é李🙂\"", "a = \"&<b>'é李🙂\"|\n");
    row("Enter in the middle", "a = 1|2\n", "<Return>", "a = 1\n|2\n");
    row("Enter at the start", "a\n|b\n", "<Return>", "a\n\n|b\n");
    row("Enter at the end", "a|\nb\n", "<Return>", "a\n|\nb\n");
    row("Enter on an empty line", "a\n|\nb", "<Return>", "a\n\n|\nb");
    row("Enter in an empty file", "|", "<Return>a", "\na|\n", 2);
    row("Enter with selected text", "ab|cd\n", "<Shift+Right><Return>", "ab\n|d\n", 2);
    row("Enter drops the blanks behind it", "a,|  \tb\n", "<Return>", "a,\n|b\n");
    row("Enter behind a colon", "if a:|\n", "<Return>", "if a:\n    |\n");
    row("Enter before the comment behind a colon", "if a:|  # b\n", "<Return>",
        "if a:\n    |# b\n");
    row("Enter behind the comment behind a colon", "if a:  # b|\n", "<Return>",
        "if a:  # b\n    |\n");
    row("Enter behind a colon in brackets", "a[1:|\n", "<Return>", "a[1:\n|\n");
    row("Enter above code in a block of two blanks", "if a:|\n\n  b\n", "<Return>",
        "if a:\n  |\n\n  b\n");
    row("Enter above code in a block of tabs", "if a:|\n\tb\n", "<Return>", "if a:\n\t|\n\tb\n");
    row("Tab above all lines with tabs", "a|\n\nif b:\n\tc\n", "<Tab>", "\ta|\n\nif b:\n\tc\n");
    row("a function above all lines with tabs", "|\nif b:\n\tc\n", "def f():<Return>x",
        "def f():\n\tx|\nif b:\n\tc\n", 2);
    row("Enter in a block of tabs", "if a:\n\tif b:|\n", "<Return>", "if a:\n\tif b:\n\t\t|\n");
    row("Enter in brackets", "  f(a,|\n    b)\n", "<Return>", "  f(a,\n  |\n    b)\n");
    row("Enter behind a continued statement", "f(a,\n    b)|\n", "<Return>", "f(a,\n    b)\n|\n");
    row("Enter behind a continued colon", "if (a and\n        b):|\n", "<Return>",
        "if (a and\n        b):\n    |\n");
    row("Enter in a string", "a = \"\"\"b:|\n  c\"\"\"\n", "<Return>",
        "a = \"\"\"b:\n|\n  c\"\"\"\n");
    row("Enter behind typed blanks", "|\n", "  a<Return>b", "  a\n  b|\n", 3);
    row("Enter on a header", "def f():|\n    a\n", "<Return>b", "def f():\n    b|\n    a\n", 2);
    row("Enter above a house", "def f():^\n    a\n", "<Return>b", "def f():\n    b|\n    a\n", 2);
    row("Enter before a header", "def f():\n    a\n|def g():\n    b\n", "<Return>",
        "def f():\n    a\n\n|def g():\n    b\n");
    row("Enter before a name line", "a\n^def g():\n    b\n", "<Return>", "a\n\n|def g():\n    b\n");
    row("Enter within a header", "def f(a,| b):\n    c\n", "<Return>", "def f(a,\n|b):\n    c\n");
    row("Enter that ends a header", "de|f f():\n    c\n", "<Return>", "de\n|f f():\n    c\n");
    row("Enter on a header without a body", "def f():|\na\n", "<Return>b", "def f():\n    b|\na\n");
    row("a function is typed", "|\na\n", "def f():<Return>b<Return><Backspace>c",
        "def f():\n    b\nc|\na\n", 5);
    row("CR LF", "a|b\r\nc\r\n", "<Return>", "a\r\n|b\r\nc\r\n");

    row("Enter leaves no blanks in an empty line", "def f():\n    a\n    |\nb\n", "<Return>c",
        "def f():\n    a\n\n    c|\nb\n", 2);
    row("Enter above the text of a house", "def f():\n    |a\n", "<Return>",
        "def f():\n\n    |a\n");
    row("Enter in an empty house", "def f():|\na\n", "<Return><Return>b", "def f():\n\n    b|\na\n",
        2);
    row("Enter in an empty line of a string", "'''\n  |\n'''\n", "<Return>", "'''\n  \n  |\n'''\n");
    row("Enter leaves no blanks in a docstring", "def f():\n    '''a|\n    '''\n",
        "<Return><Return>b", "def f():\n    '''a\n\n    b|\n    '''\n", 3);
    row("a new last line waits in its function", "def f():\n    a|\ndef g():\n    b\n",
        "<Return><Up><Down>return", "def f():\n    a\n    return|\ndef g():\n    b\n", 2);
    row("two new last lines do so", "def f():\n    a|\ndef g():\n    b\n",
        "<Return><Up><End><Return><Up><Down><Down>c<Up>d",
        "def f():\n    a\n    d|\n    c\ndef g():\n    b\n", 4);
    row("and keep no blanks when the cursor leaves it", "def f():\n    a|\ndef g():\n    b\n",
        "<Return><Up>c<End><Return><Ctrl+Home><Ctrl+End>",
        "def f():\n    ca\n\n\ndef g():\n    b|\n", 3);
    row("Enter keeps the blanks that are typed in a string", "'''a|'''\n", "<Return>  <Return>b",
        "'''a\n  \n  b|'''\n", 4);
    row("Tab leads on from where an empty line shows the cursor",
        "class A:\n    def f():\n        a\n|\n        b\n", "<Tab>c",
        "class A:\n    def f():\n        a\n            c|\n        b\n", 2);
    row("Tab leads into the function above", "def f():\n    a\n|\nb\n", "<Tab>c",
        "def f():\n    a\n    c|\nb\n", 2);
    row("Tab leaves no blanks in an empty line", "a\n|\ndef f():\n    b\n", "<Tab><Tab><Ctrl+End>",
        "a\n\ndef f():\n    b|\n", 2);
    row("an empty line of a house gets text", "def f():\n    a\n|\n    b\n", "c",
        "def f():\n    a\n    c|\n    b\n");
    row("an empty line at the top of a house gets text", "def f():\n|\n\tb\n", "cd",
        "def f():\n\tcd|\n\tb\n");
    row("an empty line of a house gets text and loses it", "def f():\n    a\n|\n    b\n",
        "c<Backspace>", "def f():\n    a\n|\n    b\n", 0);
    row("an empty line below a house gets text", "def f():\n    a\n|\nb\n", "c",
        "def f():\n    a\nc|\nb\n");
    row("an empty line of a docstring gets text", "def f():\n    '''a\n\n|\n    '''\n", "c",
        "def f():\n    '''a\n\n    c|\n    '''\n");
    row("an empty line of a string without indentation gets text",
        "def f():\n    a = '''\nb\n|\n'''\n", "c", "def f():\n    a = '''\nb\nc|\n'''\n");

    row("blanks that were there stay in a line without text", "a\n    |\nb\n", "x<Backspace>",
        "a\n    |\nb\n", 0);
    row("Backspace in a new line", "if a:\n    if b:\n        c|\n", "<Return><Backspace>",
        "if a:\n    if b:\n        c\n    |\n", 2);

    row("a blank that Python does not know is deleted", "def f():\n    a\n\u3000|\n    b\n",
        "<Backspace>c", "def f():\n    a\n    c|\n    b\n");
    row("and leaves the indentation", "if a:\n    \u00a0|\n", "<Backspace>", "if a:\n    |\n");
    row("behind characters that end paragraphs", "a = '🐀\u2029\ufdd0\ufdd1|c'\n", "d<End>e",
        "a = '🐀\u2029\ufdd0\ufdd1dc'e|\n");
    row("keys of other editors", "ab|c\n", "<Ctrl+D><Ctrl+K><Alt+Shift+F>", "ab|c\n", 0);
    row("Backspace", "ab|c\n", "<Backspace>", "a|c\n");
    row("Backspace takes a whole emoji", "a🙂|c\n", "<Backspace>", "a|c\n");
    row("Backspace takes selected text at the start", "ab|c\n", "<Shift+Home><Backspace>", "|c\n");
    row("Backspace at the start", "ab\n|cd\n", "<Backspace>", "ab|cd\n");
    row("Backspace below an empty line", "def f():\n    a\n\n    |b\n", "<Backspace>",
        "def f():\n    a\n    |b\n");
    row("Backspace in a deeper line", "if a:\n        |b\n", "<Backspace>", "if a:\n    |b\n");
    row("Backspace in the first line", "|ab\n", "<Backspace>", "|ab\n", 0);
    row("Backspace in the empty first line", "|\nab\n", "<Backspace>", "|\nab\n", 0);
    row("Backspace on a header", "a\n|def f():\n    b\n", "<Backspace>", "a\n|def f():\n    b\n",
        0);
    row("Backspace on a header below an empty line", "a\n\n|def f():\n    b\n", "<Backspace>",
        "a\n|def f():\n    b\n");
    row("Backspace in a header of two lines", "def f(a,\n|b):\n    c\n", "<Backspace>",
        "def f(a,^b):\n    c\n");
    row("Delete in a header of two lines", "def f(a,|\n      b):\n    c\n", "<Delete>",
        "def f(a,|b):\n    c\n");
    row("Backspace on what was a header", "a\n|def f():\n    b\n",
        "<Delete><Delete><Delete><Delete><Backspace>", "a|f():\n    b\n", 2);
    row("Backspace at the top of a house", "def f():\n    |a\n", "<Backspace>",
        "def f():\n    |a\n", 0);
    row("Backspace in an empty line at the top", "def f():\n    |\n    a\n", "<Backspace>",
        "def f():^\n    a\n");
    row("Backspace in an empty last line", "def f():\n    a\n    |\nb\n", "<Backspace>",
        "def f():\n    a\n|\nb\n");
    row("Backspace in an empty line below a house", "def f():\n    a\n|\nb\n", "<Backspace>",
        "def f():\n    a|\nb\n");
    row("Backspace in a house without lines", "def f():|\nb\n", "<Return><Backspace>c",
        "def f():\nc|\nb\n", 2);

    row("Delete at the end", "ab|\ncd\n", "<Delete>", "ab|cd\n");
    row("Delete takes a whole emoji", "a|🙂c\n", "<Delete>", "a|c\n");
    row("Delete takes a whole combined emoji", "'|👩\u200d💻'\n", "<Delete>", "'|'\n");
    row("Delete above a deeper line", "if a:|\n    b\n", "<Delete>", "if a:|b\n");
    row("Delete in an empty line", "a\n|\n    b\n", "<Delete>", "a\n    |b\n");
    row("Delete in an empty line above a header", "a\n|\ndef f():\n    b\n", "<Delete>",
        "a\n|def f():\n    b\n");
    row("Delete above a header", "a|\ndef f():\n    b\n", "<Delete>", "a|\ndef f():\n    b\n", 0);
    row("Delete in a header above an empty line", "def f():|\n    b\n\nc\n", "<Delete>",
        "def f():|\n    b\nc\n");
    row("Delete in a name line above an empty line", "def f():^\n    \n    b\n", "<Delete>",
        "def f():^\n    b\n");
    row("Delete at the end of all", "a|\n", "<Delete>", "a|\n", 0);

    row("a header changes and changes back", "a\ndef| f():\n    b\n",
        "<Backspace>x<Up><Down><Backspace>f", "a\ndef| f():\n    b\n", 2);
    row("the same above the house", "a\ndef^ f():\n    b\n", "<Backspace><Down><Up>f",
        "a\ndef| f():\n    b\n", 2);
    row("Down from what was a header", "def f():\n    a\n|def g():\n    b\n", "# <Down><Home>#",
        "def f():\n    a\n# def g():\n    #|b\n", 2);
    row("Down from what is a header now", "a\n# |def f():\n    b\n",
        "<Backspace><Backspace><Down>c", "a\ndef f():\n    c|b\n", 2);
    row("Home and End", "  ab|c\n", "<Home>1<End>2", "  1abc2|\n");
    row("Left and Right over line ends", "a\n|b\n", "<Left><Left><Right><Right>", "a\n|b\n", 0);
    row("Left and Right by words", "a.bc\n|d e\n", "<Ctrl+Left><Ctrl+Left>", "a.|bc\nd e\n", 0);
    row("Right by words", "ab|\nc d\n", "<Ctrl+Right><Ctrl+Right>", "ab\nc |d\n", 0);
    row("Up and Down past a shorter line", "abcd|e\nf\nghijk\n", "<Down><Down>",
        "abcde\nf\nghij|k\n", 0);
    row("Up and Down past a deeper line", "if a:\n    bcd\nef|g\n", "<Up>1<Up>2",
        "if a:2|\n    1bcd\nefg\n", 2);
    row("Down into an emoji", "ab|c\na🙂b\n", "<Down>", "abc\na|🙂b\n", 0);
    row("Up in the first line", "a|b\nc\n", "<Up>", "a|b\nc\n", 0);
    row("Down in the last line", "a\nb|c\n", "<Down>", "a\nb|c\n", 0);
    row("Down into a house", "def f():\n    ab\ncd|e\n", "<Down><Down>", "def f():\n    ab|\ncde\n",
        0);
    row("Up out of a house", "def f():\n    a|b\ncd\n", "<Up><Up>", "def f():\n    ab\nc|d\n", 0);
    row("to the end of the file and back", "a|b\ncd\n", "<Ctrl+End>1<Ctrl+Home>2", "2|ab\ncd1\n",
        2);
    row("Page Down and Page Up", "ab|c\n\nabc\n", "<PgDown>1<PgUp>2", "abc2|\n\nab1c\n", 2);
    row("an empty house gets text and loses it", "def f():|\n", "<Return>a<Backspace>",
        "def f():\n(in a new house)", 0);
    row("an empty file gets text and loses it", "|", "a<Backspace>", "(in a new house)", 0);
    row("all of the text in an empty file gives way to Enter", "|", "ab<Shift+Home><Return>c",
        "\nc|\n", 2);
    row("an empty file gets text", "|", "a", "a|\n");
    row("text that is pasted into a name line ends its house", "def ^fg():\n    b\n",
        "<Shift+Right><Shift+Right><Ctrl+C><Home><Ctrl+V>", "fg|def fg():\n    b\n");
    row("a word is cut and another one typed", "    |return a\n",
        "<Ctrl+Shift+Right><Shift+Left><Ctrl+X>b", "    b| a\n", 2);
    row("text at the start of a line gives way", "if a:\n    |b\n    c d\n",
        "<Shift+Down><Shift+Right>e", "if a:\n    e| d\n", 2);
  }

  void keys_change_the_text_and_undo_takes_them_back() {
    QFETCH(QString, before);
    QFETCH(QString, after);
    QFETCH(int, steps);
    const auto without_cursor = [](QString text) {
      return text.remove('|').remove('^').remove("(in a new house)");
    };
    const QString text = without_cursor(before);
    TestCanvas canvas(text);
    show(canvas);
    CanvasScene& scene = canvas.scene();
    put_cursor(canvas, before);

    QFETCH(QString, keys);
    type(canvas.view(), keys);
    QCOMPARE(text_with_cursor(scene), after);
    scene.edit().leave();
    // A new line is indented for text. Without it no blanks are left.
    static const QRegularExpression unused_blanks("[ \\t]+(?=\\|\\n)");
    if (keys.contains("<Return>")) after.remove(unused_blanks);
    QCOMPARE(scene.document().text(), without_cursor(after));
    QCOMPARE(fault_of(scene.document()), "");
    QCOMPARE(canvas.widget.undo_stack.count(), steps);
    QCOMPARE(fault_of_undo(canvas, text), "");
  }

  void only_new_characters_that_no_source_can_have_are_replaced() {
    struct Case {
      QString before;
      QString typed;
      QString after;
    };
    const QString joined = "👩\u200d💻";
    const Case cases[] = {
        {"a | = 1", "\u00a0\u3000", "a    = 1"}, {"a = '|'", joined, "a = '" + joined + "'"},
        {"a  |# b", joined, "a  👩?💻# b"},        {"a  #|", "\u3000", "a  #\u3000"},
        {"a\u00a0=|", "1", "a\u00a0=1"},         {"a|\u00a0=", "1", "a1\u00a0="},
        {"|\u00a0=", "1<End>2", "1\u00a0=2"},
    };
    for (const Case& edit : cases) {
      TestCanvas canvas(QString(edit.before).remove('|'));
      show(canvas);
      put_cursor(canvas, edit.before);
      type(canvas.view(), edit.typed);
      canvas.scene().edit().leave();
      QCOMPARE(canvas.scene().document().text(), edit.after);
      const bool is_told = edit.after.contains('?');
      QTRY_COMPARE(canvas.messages.size(), is_told ? 1 : 0);
    }
  }

  void a_line_keeps_its_cursor_while_the_focus_is_elsewhere() {
    TestCanvas canvas("a\nb = 2\n");
    show(canvas);
    CanvasScene& scene = canvas.scene();
    put_cursor(canvas, "a\nb |= 2\n");
    type(canvas.view(), "34<Left>");

    QWidget other;
    other.show();
    other.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&other));
    QCOMPARE(canvas.widget.undo_stack.count(), 1);  // so the file has the text
    QCOMPARE(text_with_cursor(scene), "a\nb 3|4= 2\n");
    canvas.widget.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    type(canvas.view(), "5<Shift+Right>");
    QCOMPARE(text_with_cursor(scene), "a\nb 354|= 2\n");

    QMenu menu;
    menu.addAction("Copy");
    menu.popup(canvas.widget.mapToGlobal(QPoint(9, 9)));
    QTRY_VERIFY(menu.isVisible());
    QCOMPARE(canvas.widget.undo_stack.count(), 2);
    QCOMPARE(scene.edit().in_edit_text_item->textCursor().selectedText(), "4");
    menu.close();
    type(canvas.view(), "6");
    QCOMPARE(text_with_cursor(scene), "a\nb 356|= 2\n");
  }

  void only_a_left_click_into_a_line_leads_the_voice_back_to_the_code() {
    ListeningCanvas canvas("a = 1\nb = 2\n");
    show(canvas);
    const auto click = [&canvas](Qt::MouseButton button, Qt::KeyboardModifiers keys = {}) {
      const QPoint place = canvas.view().mapFromScene(row_of(*canvas.line(2)).center());
      QTest::mouseClick(canvas.view().viewport(), button, keys, place);
      return std::exchange(canvas.ways_back, 0);
    };
    QCOMPARE(click(Qt::LeftButton), 1);
    canvas.scene().placer().items_followed = {canvas.line(1)};  // and goes there
    QCOMPARE(click(Qt::LeftButton), 1);
    QCOMPARE(click(Qt::RightButton), 0);
    QCOMPARE(click(Qt::LeftButton, Qt::ControlModifier), 0);
    canvas.view().clearFocus();
    canvas.view().setFocus(Qt::PopupFocusReason);
    canvas.scene().edit().enter({canvas.line(1), 0});
    QCOMPARE(canvas.ways_back, 0);
  }

  void composed_text_stays_until_it_is_done() {
    TestCanvas canvas("a bc d\ne\n");
    show(canvas);
    CanvasScene& scene = canvas.scene();
    put_cursor(canvas, "a |bc d");
    type(canvas.view(), "<Shift+Right><Shift+Right>");
    compose(canvas.view(), "n");
    compose(canvas.view(), "ni");
    scene.undo().record_typing();  // as another window does
    scene.changed_add_item(canvas.line(1));
    scene.changed_layer_lists_check_subitems_and_boundary();
    const QTextLayout& layout = *scene.edit().in_edit_text_item->document()->firstBlock().layout();
    QCOMPARE(layout.preeditAreaText(), "ni");
    QCOMPARE(text_with_cursor(scene), "a | d\ne\n");
    compose(canvas.view(), {}, "你\n好");
    QCOMPARE(text_with_cursor(scene), "a 你 好| d\ne\n");
    compose(canvas.view(), "h");
    compose(canvas.view(), {});  // given up
    scene.edit().leave();
    QCOMPARE(scene.document().text(), "a 你 好 d\ne\n");
  }

  void text_that_is_being_composed_goes_into_the_line_that_is_left() {
    TestCanvas canvas("a\nbc\n");
    show(canvas);
    put_cursor(canvas, "a|");
    compose(canvas.view(), "ni");
    const CodeLine& line = *canvas.line(2);
    QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, {},
                      canvas.view().mapFromScene(line.left() + 1, line.top() + line.h / 2));
    QCOMPARE(text_with_cursor(canvas.scene()), "ani\n|bc\n");
    const CanvasCodeLineItem& left = *canvas.scene().line_items().first_code_item(canvas.line(1));
    QCOMPARE(left.document()->firstBlock().layout()->preeditAreaText(), "");
    QCOMPARE(canvas.widget.undo_stack.count(), 1);
  }

  void an_input_method_replaces_marked_text_only_when_it_types() {
    TestCanvas canvas("ab\ncd\n");
    show(canvas);
    put_cursor(canvas, "a|b\n");
    type(canvas.view(), "<Shift+Down>");
    compose(canvas.view(), {});  // comes with many keys
    QCOMPARE(canvas.scene().document().text(), "ab\ncd\n");
    compose(canvas.view(), {}, "中");
    QCOMPARE(canvas.scene().document().text(), "a中d\n");
  }

  void text_from_outside_stays_in_lines() {
    for (const QKeySequence& key : QKeySequence::keyBindings(QKeySequence::Paste)) {
      TestCanvas canvas("a\n");
      show(canvas);
      put_cursor(canvas, "a|");
      QGuiApplication::clipboard()->setText("b\nc");
      type(canvas.view(), '<' + key.toString() + '>');
      QCOMPARE(text_with_cursor(canvas.scene()), "ab\nc|\n");
    }
    TestCanvas canvas("a\n");
    show(canvas);
    put_cursor(canvas, "a|");
    QMimeData text;
    text.setText("b\nc");
    const QPoint place =
        canvas.view().mapFromScene(canvas.line(1)->left() + 4, canvas.line(1)->top() + 4);
    QDragEnterEvent enter(place, Qt::CopyAction, &text, Qt::LeftButton, {});
    QCoreApplication::sendEvent(canvas.view().viewport(), &enter);
    QDragMoveEvent move(place, Qt::CopyAction, &text, Qt::LeftButton, {});
    QCoreApplication::sendEvent(canvas.view().viewport(), &move);
    QDropEvent drop(place, Qt::CopyAction, &text, Qt::LeftButton, {});
    QCoreApplication::sendEvent(canvas.view().viewport(), &drop);
    QCOMPARE(text_with_cursor(canvas.scene()), "a|\n");
  }

  void an_arrow_key_begins_at_the_current_line() {
    TestCanvas canvas("a\nb\n");
    show(canvas);
    type(canvas.view(), "<Down>");
    QCOMPARE(text_with_cursor(canvas.scene()), "|a\nb\n");
    canvas.scene().edit().leave();
    canvas.scene().posline = canvas.line(2);
    type(canvas.view(), "<Up>");
    QCOMPARE(text_with_cursor(canvas.scene()), "a\n|b\n");
  }

  void keys_that_are_no_text_leave_none() {
    struct Case {
      int key;
      Qt::KeyboardModifiers modifiers;
      QString text;
      bool use_small_keyboard;
      QString after;
    };
    const Case cases[] = {{Qt::Key_A, Qt::AltModifier, "a", false, "bc|\n"},
                          {Qt::Key_A, Qt::AltModifier, "å", false, "bcå|\n"},  // of a Mac
                          {Qt::Key_At, Qt::ControlModifier | Qt::AltModifier, "@", false, "bc@|\n"},
                          {Qt::Key_J, Qt::ControlModifier, "\n", false, "bc|\n"},
                          {Qt::Key_Return, Qt::ShiftModifier, "\r", false, "bc\n|\n"},
                          {0, Qt::NoModifier, "🙂", false, "bc🙂|\n"},
                          {Qt::Key_7, Qt::NoModifier, "7", false, "bc7|\n"},
                          {Qt::Key_7, Qt::NoModifier, "7", true, "b|\n"},
                          {Qt::Key_7, Qt::KeypadModifier, "7", true, "b|\n"},
                          {Qt::Key_Meta, Qt::NoModifier, "", true, "bc|\n"}};
    for (const Case& press : cases) {
      TestCanvas canvas("bc\n");
      canvas.host().state.use_small_keyboard_flag = press.use_small_keyboard;
      show(canvas);
      put_cursor(canvas, "bc|");
      QTest::sendKeyEvent(QTest::Click, &canvas.view(), Qt::Key(press.key), press.text,
                          press.modifiers);
      QCOMPARE(text_with_cursor(canvas.scene()), press.after);
    }
  }

  void the_view_follows_the_cursor_and_comes_back_to_the_line_numbers() {
    TestCanvas canvas("a = '" + QString(300, 'b') + "'\nc\n");
    show(canvas);
    put_cursor(canvas, "|a");
    const auto sees = [&canvas](double x) {
      const QRectF visible = canvas.view().visible_scene_rect();
      return visible.left() < x && x < visible.right();
    };
    const double line_start = row_of(*canvas.line(1)).left();
    for (const QString keys : {"<End>", "<Home>", "<End>1", "<Return>"}) {
      type(canvas.view(), keys);
      QVERIFY(sees(canvas.scene().edit().in_edit_text_item->get_cursor_pos_x()));
      QCOMPARE(sees(line_start), !keys.startsWith("<End>"));
    }
  }

  void the_view_follows_a_line_out_of_its_function() {
    TestCanvas canvas("def f():\n" + QString("    a\n").repeated(100));
    show(canvas);
    put_cursor(canvas, canvas.scene().document().text().insert(101 * 6, '|'));
    const LinePtr line = canvas.scene().edit().text_cursor()->line;
    type(canvas.view(), "<Shift+Tab>");
    QCOMPARE(line->source(), "a");
    QVERIFY(canvas.view().is_item_visible(*line));
  }

  void a_suggested_line_is_shown_from_its_beginning() {
    TestCanvas canvas(QString(60, 'b') + '\n');
    canvas.widget.resize(400, 400);
    show(canvas);
    put_cursor(canvas, "|b");
    type(canvas.view(), "<End>");
    const double line_start = row_of(*canvas.line(1)).left();
    QVERIFY(canvas.view().visible_scene_rect().left() > line_start);
    canvas.scene().insert_suggestion('\n' + QString(25, 'c'));
    QVERIFY(canvas.view().visible_scene_rect().left() <= line_start);
  }

  void a_new_line_at_the_lower_edge_has_room_below() {
    TestCanvas canvas(QString("a\n").repeated(50));
    canvas.widget.resize(400, 400);
    show(canvas);
    put_cursor(canvas, "|a");
    const auto rows_below = [&canvas] {
      const LinePtr line = canvas.scene().upitem(*canvas.scene().edit().in_edit_text_item);
      const QRectF row = row_of(*line);
      return (canvas.view().visible_scene_rect().bottom() - row.bottom()) / row.height();
    };
    for (int i = 0; i < 30; ++i) type(canvas.view(), "<Down>");
    QVERIFY(rows_below() < 2);
    const double before = canvas.view().visible_scene_rect().top();
    type(canvas.view(), "b");
    QCOMPARE(canvas.view().visible_scene_rect().top(), before);
    for (int i = 0; i < 30; ++i) {
      type(canvas.view(), "<Return>c");
      QVERIFY(rows_below() > 4);
    }
  }

  void only_text_that_is_out_of_sight_brings_a_scroll_bar() {
    TestCanvas canvas("a = 1\n");
    canvas.widget.resize(400, 400);
    show(canvas);
    put_cursor(canvas, "a = 1|");
    const QScrollBar& bar = *canvas.view().horizontalScrollBar();
    QTest::keyClicks(&canvas.view(), "234");
    QCOMPARE(bar.maximum(), 0);
    QTest::keyClicks(&canvas.view(), QString(60, '5'));
    QVERIFY(bar.value() > 0);
  }

  void the_ai_area_takes_text_like_a_file() {
    TestCanvas canvas;
    CanvasWidget area(canvas.host(), CanvasKind::AiArea);
    CanvasScene& scene = *area.canvas_scene();
    scene.create_canvas_scene_content_from_py("why\nnot\n");
    area.show();
    QVERIFY(QTest::qWaitForWindowActive(&area));
    area.canvas_view()->setFocus();
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(2), 0});
    type(*area.canvas_view(), "<Backspace><Right><Return>");
    QCOMPARE(text_with_cursor(scene), "whyn\n|ot\n");
    QCOMPARE(area.undo_stack.count(), 2);
    area.canvas_view()->clearFocus();
    QVERIFY(!scene.edit().text_cursor());
  }
};

const AddTest<EditingTest> add("editing_test");
#include "editing_test.moc"
