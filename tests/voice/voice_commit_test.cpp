#include "voice/voice_commit.h"

#include <QClipboard>
#include <QLayout>
#include <QRandomGenerator>
#include <QUndoStack>

#include "base/python_text.h"
#include "canvas/document/canvas_tree.h"
#include "test_registry.h"
#include "voice/spoken_canvas.h"

namespace {

// A canvas with the voice's field beside it. In its text "|" is the cursor, or the ends of what is
// marked.
class CommitCanvas : public SpokenCanvas {
 public:
  explicit CommitCanvas(const QString& text) : SpokenCanvas(QString(text).remove('|')) {
    widget.layout()->addWidget(&field);
    field.show();
    QList<LineCursor> marks;
    const QStringList sources = text.split('\n');
    for (int i = 0; i < sources.size(); ++i) {
      QString source = sources[i];
      for (qsizetype at; (at = source.indexOf('|')) >= 0; source.remove(at, 1)) {
        const LinePtr place = line(i + 1) ? line(i + 1) : placeholder(i);
        marks += {place, int(at - place->white_space().size())};
      }
    }
    view().setFocus();
    if (marks.size() == 1) scene().edit().enter(marks[0]);
    if (marks.size() == 2) scene().highlighted_text().select(marks[0], marks[1]);
  }

  QString text() { return scene().document().text(); }
  void write(const QString& text) {
    field.edit_by_voice([&] { field.setPlainText(text); });
  }
  // With the text cursor.
  QString text_in_edit() {
    const auto cursor = scene().edit().text_cursor();
    return cursor ? cursor->line->text_find().toString().insert(cursor->index, '|') : QString();
  }

  VoiceField window{host()};
  VoiceLineEdit& field = window.field;
  VoiceCommit commit{host(), window};

 private:
  LinePtr placeholder(int number) {
    const HousePtr house =
        number > 0 ? line(number)->house() : scene().document().structure_house();
    return house->list0().first()->list0().first();
  }
  void show_hidden_canvas(CanvasWidget* canvas) override { canvas->canvas_view()->setFocus(); }
};

}  // namespace

class VoiceCommitTest : public QObject {
  Q_OBJECT
 private slots:
  void what_was_fetched_goes_back_changed_data() {
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("fetched");
    QTest::addColumn<QString>("changed");
    QTest::addColumn<QString>("expected");
    QTest::addColumn<QString>("in_edit");
    const auto row = [](const char* name, const char* file, const char* fetched,
                        const char* changed, const char* expected, const char* in_edit) {
      QTest::newRow(name) << QString(file) << QString(fetched) << QString(changed)
                          << QString(expected) << QString(in_edit);
    };
    row("two lines", "def f():\n    a = |1\n    b\nc\n", "a = 1", "a = 2\nd\n",
        "def f():\n    a = 2\n    d\n    b\nc\n", "a = 2|");
    row("a block with tabs", "if a:\n\tb|\nc\n", "b", "if b:\n    d", "if a:\n\tif b:\n\t\td\nc\n",
        "if b:|");
    row("the line above a block", "if |a:\n  b\n", "if a:", "d\nif c:", "d\nif c:\n  b\n", "d|");
    row("a line that becomes a function", "class A:\n    a|\n    b\n", "a",
        "def f(self):\n    return 1", "class A:\n    def f(self):\n        return 1\n    b\n",
        "def f(self):|");
    row("a header", "class A:\n    def |f(self):\n        a\n    b\n",
        "def f(self):", "\n  def g(self, c):  \n    d",
        "class A:\n    def g(self, c):\n        a\n    b\n", "def g(self, c):|");
    row("a text", "def f():\n    '''One.\n\n      Tw|o.\n    '''\n    a\n", "Two.",
        "Two,\n\n  three.",
        "def f():\n    '''One.\n\n      Two,\n\n        three.\n    '''\n    a\n", "Two,|");
    row("an argument", "f(a,\n\t  b|,\n  c)\n", "b,", "b,\nd,", "f(a,\n\t  b,\n\t  d,\n  c)\n",
        "b,|");
    row("the last argument", "if a:\n    f(b,\n      c|)\n", "c)", "c)\nd",
        "if a:\n    f(b,\n      c)\n    d\n", "c)|");
    row("a new string", "if a:\n    b|\n", "b", "s = '''\nx\n  y'''\nc",
        "if a:\n    s = '''\nx\n  y'''\n    c\n", "s = '''|");
    row("nothing of a line", "def f():\n    a|\n    b\n", "a", " ", "def f():\n    \n    b\n", "|");
    row("an empty line", "def f():\n    a\n|\n    b\n", "", "c\nd",
        "def f():\n    a\n    c\n    d\n    b\n", "c|");
    row("an empty function", "def f():\n|", "", "a\nb", "def f():\n    a\n    b\n", "a|");
    row("an empty file", "|", "", "\na\n", "\na\n", "|");
    row("a word", "a = |old| + 1\n", "old", "new", "a = new + 1\n", "a = new| + 1");
    row("a word of a header", "def |old|(a):\n    b\n", "old", "new", "def new(a):\n    b\n",
        "def new|(a):");
    row("a word into lines", "if a:\n    f(|b|)\n", "b", "b,\n  c", "if a:\n    f(b,\n      c)\n",
        "f(b,|");
    row("lines", "if a:\n|        b\n    c|\nd\n", "    b\nc", "    b\ne\nf",
        "if a:\n        b\n    e\n    f\nd\n", "b|");
    row("lines to the next one", "if a:\n    |b\n    c\n|d\n", "b\nc", "e", "if a:\n    e\nd\n",
        "e|");
    row("parts of lines", "if a:\n    b = |c\n    d| = e\n", "c\nd", "f\ng",
        "if a:\n    b = f\n    g = e\n", "b = f|");
    row("lines with a function", "|a\ndef f():\n    b\nc|\n", "a\ndef f():\n    b\nc",
        "a\ndef f():\n    b\nd", "a\ndef f():\n    b\nd\n", "a|");
    row("lines with a string", "if a:\n|    s = '''\n  x'''\n    b|\n",
        "    s = '''\n  x'''\n    b", "    s = '''\n  x'''\n    c",
        "if a:\n    s = '''\n  x'''\n    c\n", "s = '''|");
  }

  void what_was_fetched_goes_back_changed() {
    QFETCH(QString, file);
    QFETCH(QString, changed);
    CommitCanvas canvas(file);
    const QString start = file.remove('|');
    canvas.write("older");
    QVERIFY(canvas.commit.chuli_bianji_command());
    QTEST(canvas.field.toPlainText(), "fetched");
    QVERIFY(canvas.field.hasFocus());
    QVERIFY(canvas.host().dictation_target.for_words() == &canvas.field);
    QCOMPARE(canvas.text(), start);

    canvas.write(changed);
    QVERIFY(canvas.commit.chuli_tihuan_command());
    QTEST(canvas.text(), "expected");
    QTEST(canvas.text_in_edit(), "in_edit");
    QVERIFY(canvas.view().hasFocus());
    QVERIFY(canvas.host().dictation_target.for_words() == canvas.scene().item_in_edit());
    QCOMPARE(canvas.commit.bianji_line(), nullptr);
    QCOMPARE(canvas.field.toPlainText(), "");
    QCOMPARE(QGuiApplication::clipboard()->text(),
             changed.endsWith('\n') ? changed : changed + '\n');
    canvas.field.undo();
    QCOMPARE(canvas.field.toPlainText(), changed);
    canvas.field.undo();
    canvas.field.undo();
    QCOMPARE(canvas.field.toPlainText(), "older");

    canvas.scene().edit().leave();
    QCOMPARE(fault_of(canvas.scene().document()), "");
    QCOMPARE(canvas.widget.undo_stack.count(), 1);
    QCOMPARE(fault_of_undo(canvas, start), "");
  }
};

const AddTest<VoiceCommitTest> add("voice_commit_test");
#include "voice_commit_test.moc"
