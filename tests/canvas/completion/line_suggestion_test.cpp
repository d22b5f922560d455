#include <QClipboard>
#include <QShortcut>
#include <QSignalSpy>

#include "canvas/document/canvas_tree.h"
#include "canvas/editing/text_change.h"
#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

class AgentCanvas : public TestCanvas, private VoiceInput {
 public:
  // "|" in the text is the text cursor. Below the last line it is in the empty house there.
  explicit AgentCanvas(const QString& text) : TestCanvas(QString(text).remove('|')) {
    widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&widget));
    if (!text.contains('|')) return;
    const QString before = text.section('|', 0, 0);
    const LinePtr at = line(int(before.count('\n')) + 1);
    const LinePtr last = outermost_line(scene().document().canvas_whole_grid(), -1);
    const qsizetype column = before.size() - before.lastIndexOf('\n') - 1;
    scene().edit().enter(at ? LineCursor{at, int(column - at->white_space().size())}
                            : LineCursor{last, 0});
  }

  LineSuggestion& suggestion() { return scene().suggestion(); }
  void ask_agent() { suggestion().send_message_to_super_from_item(*scene().item_in_edit()); }
  void press(int key, Qt::KeyboardModifiers modifiers = {}) {
    QTest::keyClick(&view(), Qt::Key(key), modifiers);
  }
  // With "|" at the text cursor.
  QString text() {
    const QString text = scene().document().text();
    const auto cursor = scene().edit().text_cursor();
    if (!cursor) return text;
    const int number = cursor->line->codelineno_with_comment();
    if (number < 1) return text + '|';
    QStringList lines = text.split('\n');
    lines[number - 1].insert(cursor->line->white_space().size() + cursor->index, '|');
    return lines.join('\n');
  }

  bool has_consent = true;
  QList<CompletionRequest> requests;
  QString kept;  // in the voice field
  QString header_of_kept;

 private:
  bool wants_completion_requests() const override { return has_consent; }
  void send_message_to_super(const CompletionRequest& request) override { requests += request; }
  VoiceInput& voice_input() override { return *this; }
  void keep_text(const QString& text, const FoundLine& header) override {
    kept = text;
    header_of_kept = header.line.lock()->text_find().toString();
  }
};

constexpr int first_line = Qt::Key_Tab;
constexpr int all_lines = Qt::Key_Return;

// What a key makes of an answer. "|" is the text cursor.
const struct {
  const char* name;
  QString file;
  QString answer;
  int key;
  QString result;
  QString kept = {};
} acceptances[] = {
    {"at a line's end", "a = |\nb = 2\n", "1\nc = 3", first_line, "a = 1|\nb = 2\n"},
    {"all", "a = |\nb = 2\n", "1\nc = 3", all_lines, "a = 1\nc = 3|\nb = 2\n"},
    {"inside a line", "a = | + 2\n", "1", first_line, "a = 1| + 2\n"},
    {"all inside a line", "a = [|2]\n", "1,\n     3, ", all_lines, "a = [1,\n     3, |2]\n"},
    {"the rest is not repeated", "foo(|)\n", "a, b)", all_lines, "foo(a, b)|\n"},
    {"nor by one line", "foo(|)\n", "a, b)\nbar()", first_line, "foo(a, b)|\n"},
    {"nor above others", "foo(|)\n", "a, b)\nbar()", all_lines, "foo(a, b)\nbar()|\n"},
    {"nor on the last line", "foo(|)\n", "\n    a,\n)", all_lines, "foo(\n    a,\n)|\n"},
    {"nor on several lines", "foo(g(|))\n", "1)\n)", all_lines, "foo(g(1)\n)|\n"},
    {"nor above a blank line", "a = [|]\n", "1,\n     2]\n", all_lines, "a = [1,\n     2]\n|\n"},
    {"nor within a line", "foo(|)\n", "a, b) + 1", all_lines, "foo(a, b) + 1|\n"},
    {"a bracket of its own", "foo(|)\n", "bar()", all_lines, "foo(bar()|)\n"},
    {"a word that it has, too", "return |x\n", "max + ", all_lines, "return max + |x\n"},
    {"blank first line", "a = 1|\n", "\nb = 2\nc = 3", first_line, "a = 1\nb = 2|\n"},
    {"below a new block", "if a:|\nb = 2\n", "\n    b = 1\n    c = 2", first_line,
     "if a:\n    b = 1|\nb = 2\n"},
    {"at a block's end", "def f():\n    a = 1|\n\n\nb = 2\n", "\n    return a\n\n\nc = 3",
     all_lines, "def f():\n    a = 1\n    return a\n\n\nc = 3|\n\n\nb = 2\n"},
    {"empty line in a block", "def f():\n    a = 1\n|\n    b = 2\n", "if a:\n        return",
     all_lines, "def f():\n    a = 1\n    if a:\n        return|\n    b = 2\n"},
    {"white space twice", "def f():\n    a = 1\n    |\n", "    return a\n    b", all_lines,
     "def f():\n    a = 1\n    return a\n    b|\n"},
    {"empty line, blank first line", "def f():\n    a = 1\n    |\n", "\n    b = 2", first_line,
     "def f():\n    a = 1\n\n    b = 2|\n"},
    {"empty house", "def f():\n|", "a = 1\n    return a", all_lines,
     "def f():\n    a = 1\n    return a|\n"},
    {"empty house, one line", "def f():\n|", "a = 1\n    return a", first_line,
     "def f():\n    a = 1|\n"},
    {"empty house, blank first line", "def f():\n|", "\n    return a", all_lines,
     "def f():\n\n    return a|\n"},
    {"head of an empty house", "def f(|):\n", "):\n    a = 1\n\n\nf()", all_lines,
     "def f():\n    a = 1\n\n\nf()|\n"},
    {"empty file", "|", "import os\nimport re", all_lines, "import os\nimport re|\n"},
    {"Chinese and emoji", "a = '你好😀' + |\n", "'é😀'\nb = 1", all_lines,
     "a = '你好😀' + 'é😀'\nb = 1|\n"},
    {"tabs", "if a:|\n", "\n\tb\t= '\t'", all_lines, "if a:\n    b    = '\t'|\n"},
    {"file with tabs", "if a:\n\tif b:|\n", "\n\t\tc = 1\n\t\td = 1", all_lines,
     "if a:\n\tif b:\n\t\tc = 1\n\t\td = 1|\n"},
    {"string over several lines", "a = '''b|'''\n", "\n  c\n\td\n", all_lines,
     "a = '''b\n  c\n\td\n|'''\n"},
    {"other line ends", "a = |\n", "[\r\n    1,\r    2]", all_lines, "a = [\n    1,\n    2]|\n"},
    {"no Python", "a = |\n", QString("1\u200b +\u00a02") + QChar(0) + QChar(7), all_lines,
     "a = 1 + 2|\n"},
    {"last line", "a = 1\nb = |", "2\nc = 3", all_lines, "a = 1\nb = 2\nc = 3|"},
    {"in a head's middle", "def f(a|, b):\n    pass\n", ", c):\n    return c", all_lines,
     "def f(a, c):#, b):\n    return c|\n    pass\n"},
    {"within a head", "def f(|):\n    pass\n", "a, b", all_lines, "def f(a, b|):\n    pass\n"},
    {"a head that becomes longer", "def f(|):\n    pass\n", "a,\n      b", all_lines,
     "def f(a,\n      b|):\n    pass\n"},
    {"a head that goes on below", "def f(a|,\n      b):\n    pass\n", ",\n      c", all_lines,
     "def f(a,\n      c|,\n      b):\n    pass\n"},
    {"a comma", "a = [\n    |,\n]\n", "1, 2", all_lines, "a = [\n    1, 2|,\n]\n"},
    {"within brackets over several lines", "a = [\n    foo(|),\n]\n", "1),\n    bar", all_lines,
     "a = [\n    foo(1),\n    bar|\n]\n"},
    {"a word above others", "a = |b\n", "b\nc = 1", all_lines, "a = b\nc = 1|\n"},
    {"a head with its end", "def f(|):\n    pass\n", "a):\n    return a\n\n", all_lines,
     "def f(a):\n    return a|\n    pass\n"},
    {"decorated method", "class A:\n    @property\n    def b(self):|\n        pass\n",
     "\n        c = 1\n        d = 2\n    def e(self):\n        pass\n", all_lines,
     "class A:\n    @property\n    def b(self):\n        c = 1\n        d = 2|\n        pass\n",
     "    def e(self):\n        pass"},
    {"blanks at the end", "def f():\n    a = |\n\n\nb = 2\n", "1\n    return a \n\n", all_lines,
     "def f():\n    a = 1\n    return a|\n\n\nb = 2\n"},
    {"a blank line ends the block", "def f():|\n    pass\n", "\n    a = 1\n\n    b = 2", all_lines,
     "def f():\n    a = 1|\n    pass\n", "\n    b = 2"},
};

void type(AgentCanvas& canvas, const QString& text) { QTest::keyClicks(&canvas.view(), text); }

void compose(AgentCanvas& canvas, const QString& composed, const QString& committed) {
  QInputMethodEvent event(composed, {});
  event.setCommitString(committed);
  QCoreApplication::sendEvent(&canvas.view(), &event);
}

// What is left of "foo(1)" at the end of "a = " in the first line.
const struct {
  const char* name;
  std::function<void(AgentCanvas&)> act;
  QString left = {};
} events[] = {
    {"typed", [](auto& canvas) { type(canvas, "fo"); }, "o(1)"},
    {"spoken",
     [](auto& canvas) {
       VoiceEditTarget& item = *canvas.scene().item_in_edit();
       item.edit_by_voice([&item] { item.insertPlainText("foo"); });
     },
     "(1)"},
    {"by an input method", [](auto& canvas) { compose(canvas, {}, "fo"); }, "o(1)"},
    {"all of it", [](auto& canvas) { type(canvas, "foo(1)"); }},
    {"something else", [](auto& canvas) { type(canvas, "fa"); }},
    {"other keys", [](auto& canvas) { canvas.press(Qt::Key_C, Qt::ControlModifier); }, "foo(1)"},
    {"taken back",
     [](auto& canvas) {
       type(canvas, "f");
       canvas.press(Qt::Key_Backspace);
     }},
    {"undone",
     [](auto& canvas) {
       type(canvas, "f");
       canvas.press(Qt::Key_Z, Qt::ControlModifier);
     }},
    {"there and back",
     [](auto& canvas) {
       canvas.press(Qt::Key_Left);
       canvas.press(Qt::Key_Right);
     }},
    {"another line", [](auto& canvas) { canvas.press(Qt::Key_Down); }},
    {"new line", [](auto& canvas) { canvas.press(Qt::Key_Return); }},
    {"indented", [](auto& canvas) { canvas.scene().placer().voice_indent(); }},
    {"marked", [](auto& canvas) { canvas.press(Qt::Key_Left, Qt::ShiftModifier); }},
    {"marked lines", [](auto& canvas) { canvas.press(Qt::Key_Down, Qt::ShiftModifier); }},
    {"composing", [](auto& canvas) { compose(canvas, "f", {}); }},
    {"deleted line", [](auto& canvas) { canvas.press(Qt::Key_X, Qt::ControlModifier); }},
    {"another program", [](auto& canvas) { change_text(canvas.scene(), "a = \nb = 3\n"); }},
    {"another text",
     [](auto& canvas) { canvas.scene().create_canvas_scene_content_from_py("a = \n"); }},
    {"Escape", [](auto& canvas) { canvas.press(Qt::Key_Escape); }},
};

}  // namespace

// What is asked of the completion agent, how long its answer is shown, and how it gets into the
// file.
class LineSuggestionTest : public QObject {
  Q_OBJECT

 private slots:
  void sends_the_file_and_the_place_of_the_cursor() {
    const struct {
      QString file, sent;
    } cases[] = {{"a = 1|\nb = 2\n", "a = 1|\nb = 2"},
                 {"x = '你好😀'|  # é\n\n", "x = '你好😀'|  # é"},
                 {"if a:\n    b = |2\n\n\n", "if a:\n    b = |2"},
                 {"if a:\n    b = 2\n    |\n\n", "if a:\n    b = 2\n    |"},
                 // With the white space that the first letter brings along.
                 {"def f():\n    a = 1\n|\n    b = 2\n", "def f():\n    a = 1\n    |\n    b = 2"},
                 {"def f():\n|", "def f():\n    |"},
                 {"class A:\n\tdef f():\n|", "class A:\n\tdef f():\n\t\t|"}};
    for (const auto& [file, sent] : cases) {
      AgentCanvas canvas(file);
      canvas.ask_agent();
      QCOMPARE(canvas.requests.size(), 1);
      const auto& request = canvas.requests.first();
      QCOMPARE(request.content.toUtf8().insert(request.offset, '|'), sent.toUtf8());
      QCOMPARE(request.scene, &canvas.scene());
    }
  }

  void a_click_asks_the_agent_only_with_consent() {
    AgentCanvas canvas("a = 1\nb = 2\n");
    const auto click = [&canvas](int number) {
      const QPointF place = row_of(*canvas.line(number)).center();
      QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, {},
                        canvas.view().mapFromScene(place));
      QCoreApplication::processEvents();
    };
    canvas.has_consent = false;
    click(1);
    QVERIFY(canvas.requests.isEmpty());
    canvas.has_consent = true;
    click(2);
    QCOMPARE(canvas.requests.size(), 1);
  }

  void asks_when_typing_pauses() {
    AgentCanvas canvas("a = |1\nb = 2\n");
    const auto asks = [&canvas](int patience = 5000) {
      canvas.requests.clear();
      return QTest::qWaitFor([&canvas] { return !canvas.requests.isEmpty(); }, patience);
    };
    QTest::keyClicks(&canvas.view(), "23");
    QVERIFY(canvas.requests.isEmpty());
    QVERIFY(asks());
    QCOMPARE(canvas.requests.size(), 1);
    canvas.press(Qt::Key_Return);
    QVERIFY(asks());
    canvas.press(Qt::Key_Left);
    QVERIFY(!asks(400));
    canvas.press(Qt::Key_X);
    canvas.press(Qt::Key_Left, Qt::ShiftModifier);  // marks it
    QVERIFY(!asks(400));
    canvas.press(Qt::Key_Y);
    QVERIFY(asks());
    canvas.suggestion().show_completion_of_supermaven("z = 3");
    canvas.press(Qt::Key_Z);
    QVERIFY(!asks(400));
    QCOMPARE(canvas.suggestion().super_completion(), " = 3");
    canvas.has_consent = false;
    canvas.press(Qt::Key_Backspace);
    QVERIFY(!asks(400));
  }

  void lines_outside_a_block_are_for_behind_it() {
    const QString file = "class A:\n    def f():|\n        a = 1\nb = 2\n";
    for (const auto& [answer, header] :
         {std::pair("\n        c\n\n    def g():\n        d", "def f():"),
          std::pair("\n        c\n\nclass B:\n    d", "class A:")}) {
      AgentCanvas canvas(file);
      canvas.ask_agent();
      canvas.suggestion().show_completion_of_supermaven(answer);
      canvas.press(all_lines, Qt::ControlModifier);
      QCOMPARE(canvas.header_of_kept, header);
    }
  }

  void takes_the_first_line_or_all_lines() {
    QStringList faults;
    for (const auto& [name, file, answer, key, result, kept] : acceptances) {
      AgentCanvas canvas(file);
      const auto expect = [&, name = name](const QString& what, const QString& found,
                                           const QString& expected) {
        if (found != expected)
          faults += QString("%1, %2: \"%3\" instead of \"%4\"").arg(name, what, found, expected);
      };
      const auto expect_text = [&](const QString& when, const QString& expected) {
        expect(when, canvas.text(), expected);
        expect(when, fault_of(canvas.scene().document()), "");
      };
      QGuiApplication::clipboard()->setText("copied");
      const QString old_text = canvas.scene().document().text();
      const QString old_place = canvas.text();
      canvas.ask_agent();
      canvas.suggestion().show_completion_of_supermaven(answer);
      canvas.press(key, key == all_lines ? Qt::ControlModifier : Qt::NoModifier);
      expect_text("taken", result);
      expect("voice field", canvas.kept, kept);
      expect("clipboard", QGuiApplication::clipboard()->text(), "copied");
      expect("requests", QString::number(canvas.requests.size()), "2");
      expect("steps", QString::number(canvas.widget.undo_stack.count()), "1");
      canvas.press(Qt::Key_Z, Qt::ControlModifier);
      // From an empty house it leads to the head, like any undo.
      expect_text("undone", old_place.endsWith("\n|") ? "def f():|\n" : old_place);
      canvas.press(Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
      expect("redone", canvas.text().remove('|'), QString(result).remove('|'));
      expect("all steps", fault_of_undo(canvas, old_text), "");
    }
    QVERIFY2(faults.isEmpty(), qPrintable(faults.join('\n')));
  }

  void belongs_to_the_place_for_which_it_was_made() {
    for (const auto& [name, act, left] : events) {
      for (const bool comes_late : {false, true}) {
        if (comes_late && name == QString("Escape")) continue;
        AgentCanvas canvas("a = |\nb = 2\n");
        LineSuggestion& suggestion = canvas.suggestion();
        canvas.ask_agent();
        if (!comes_late) suggestion.show_completion_of_supermaven("foo(1)");
        act(canvas);
        if (!comes_late) QVERIFY2(suggestion.super_completion() == left, name);
        suggestion.show_completion_of_supermaven("foo(1)");  // once more, or with more text
        QVERIFY2(suggestion.super_completion() == left, name);
      }
    }
  }

  void a_head_takes_it_above_its_house_too() {
    const QString file = "def f():\n    pass\n";
    AgentCanvas canvas(file);
    const LinePtr name = canvas.line(1)->house()->name_line();
    canvas.scene().edit().enter({name, 6});
    canvas.ask_agent();
    type(canvas, "a");
    canvas.suggestion().show_completion_of_supermaven("a, b):\n    return a\nf(1, 2)");
    QCOMPARE(canvas.suggestion().super_completion(), ", b):\n    return a\nf(1, 2)");
    canvas.press(Qt::Key_Enter, Qt::ControlModifier | Qt::KeypadModifier);
    QCOMPARE(canvas.text(), "def f(a, b):\n    return a|\n    pass\n");
    QCOMPARE(canvas.kept, "f(1, 2)");
    canvas.press(Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(canvas.text(), "def f(a|):\n    pass\n");
    QCOMPARE(canvas.scene().edit().text_cursor()->line, name);
    canvas.press(Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
    QCOMPARE(fault_of_undo(canvas, file), "");
  }

  void a_head_that_is_none_any_more_has_the_cursor_behind_it() {
    AgentCanvas canvas("class A:\n");
    canvas.scene().edit().enter({canvas.line(1)->house()->name_line(), 8});
    canvas.ask_agent();
    canvas.suggestion().show_completion_of_supermaven(" a = 1");
    canvas.press(Qt::Key_Tab);
    QCOMPARE(canvas.text(), "class A: a = 1|\n");
  }

  void its_keys_do_what_they_did_without_one() {
    AgentCanvas canvas("a = |\nb = 2\n");
    QShortcut escape(Qt::Key_Escape, &canvas.widget);
    QSignalSpy closed(&escape, &QShortcut::activated);
    canvas.ask_agent();
    canvas.suggestion().show_completion_of_supermaven("1");
    canvas.press(Qt::Key_Escape);
    QCOMPARE(closed.size(), 0);
    canvas.press(Qt::Key_Escape);
    QCOMPARE(closed.size(), 1);
    canvas.press(Qt::Key_Tab);
    QCOMPARE(canvas.text(), "    a = |\nb = 2\n");
    canvas.press(Qt::Key_Enter, Qt::ControlModifier);
    QCOMPARE(canvas.text(), "    a = |\nb = 2\n");
    canvas.ask_agent();
    canvas.suggestion().show_completion_of_supermaven(" \n\n");  // nothing to see
    canvas.press(Qt::Key_Backtab);
    canvas.press(Qt::Key_Enter, Qt::ControlModifier);
    QCOMPARE(canvas.text(), "a = |\nb = 2\n");
    QCOMPARE(canvas.messages, QStringList(2, "No completion to show."));
  }

  void typing_before_is_a_step_of_its_own() {
    AgentCanvas canvas("a = |\n");
    canvas.ask_agent();
    type(canvas, "fo");
    canvas.suggestion().show_completion_of_supermaven("foo(1)");
    canvas.press(Qt::Key_Tab);
    QCOMPARE(canvas.text(), "a = foo(1)|\n");
    canvas.press(Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(canvas.text(), "a = fo|\n");
    canvas.press(Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(canvas.text(), "a = |\n");
  }

  void the_mouse_hides_it_until_the_next_one_comes() {
    AgentCanvas canvas("a = |\n");
    LineSuggestion& suggestion = canvas.suggestion();
    QWidget* viewport = canvas.view().viewport();
    QTest::mouseMove(viewport, {300, 300});
    canvas.ask_agent();
    suggestion.show_completion_of_supermaven("foo(1)");
    QTest::mouseMove(viewport, {300, 300});  // the window system sends some without a move
    QVERIFY(suggestion.is_shown());
    QTest::mouseMove(viewport, {310, 300});
    QVERIFY(!suggestion.is_shown());
    type(canvas, "f");
    QVERIFY(!suggestion.is_shown());
    QTRY_COMPARE(canvas.requests.size(), 2);
    suggestion.show_completion_of_supermaven("oo(2)");
    QVERIFY(suggestion.is_shown());
  }
};

const AddTest<LineSuggestionTest> add("line_suggestion_test");
#include "line_suggestion_test.moc"
