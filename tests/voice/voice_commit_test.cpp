#include "voice/voice_commit.h"

#include <QClipboard>
#include <QLayout>
#include <QRandomGenerator>
#include <QUndoStack>

#include "canvas/editing/text_change.h"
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

  CanvasScene* scene_in_use = &scene();
  VoiceField window{host()};
  VoiceLineEdit& field = window.field;
  VoiceCommit commit{host(), window};

 private:
  LinePtr placeholder(int number) {
    const HousePtr house =
        number > 0 ? line(number)->house() : scene().document().structure_house();
    return house->list0().first()->list0().first();
  }
  CanvasScene* get_non_folder_the_last_paint_scene() override { return scene_in_use; }
  void show_hidden_canvas(CanvasWidget* canvas) override { scene_in_use = canvas->canvas_scene(); }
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
    row("odd blanks", "a\t= '\u00a0\u3000'|  # b\n", "a\t= '\u00a0\u3000'  # b",
        "a\t= '\u00a0\u3000'  # c", "a\t= '\u00a0\u3000'  # c\n", "a\t= '\u00a0\u3000'  # c|");
    row("odd blanks that come in", "a|\n", "a", "a\u00a0= '\u00a0'", "a = '\u00a0'\n",
        "a = '\u00a0'|");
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

  void what_came_into_a_fetched_line_stays() {
    CommitCanvas canvas("|a\n");
    QVERIFY(canvas.commit.chuli_bianji_command());
    canvas.scene().edit().enter({canvas.line(1), 1});
    QTest::keyClicks(&canvas.view(), "b");
    canvas.write("c");
    QVERIFY(!canvas.commit.chuli_tihuan_command());
    canvas.write("a");  // as it was fetched
    QVERIFY(canvas.commit.chuli_tihuan_command());
    QCOMPARE(canvas.text(), "ab\n");
  }

  void the_text_goes_beside_a_line() {
    const QString file =
        "a\nclass A:\n    @x\n    def f(self):\n        if b:\n            c\n\n    def g(self):\n"
        "        d\ne\n";
    const struct {
      int line;
      int place;
      int expected;  // the line of the file that it becomes
      QString source;
    } rows[] = {{1, 1, 1, "new"},
                {1, 2, 2, "new"},
                {1, 3, 11, "new"},
                {2, 1, 2, "new"},
                {2, 2, 10, "new"},
                {4, 1, 3, "    new"},
                {4, 2, 7, "    new"},
                {4, 3, 10, "    new"},
                {5, 0, 5, "        new"},
                {5, 2, 6, "            new"},
                {6, 2, 7, "            new"},
                {6, 3, 7, "        new"},
                {6, 4, 7, "    new"},
                {9, 4, 10, "    new"},
                {10, 2, 11, "new"}};
    for (const auto& [number, place, expected, source] : rows) {
      CommitCanvas canvas(file);
      canvas.write("new");
      QVERIFY(canvas.commit.insert_beside(canvas.line(number), place));
      QStringList lines = file.split('\n');
      lines.insert(expected - 1, source);
      const QString row = QString("%1 at %2: ").arg(number).arg(place);
      QCOMPARE(row + canvas.text(), row + lines.join('\n'));
      QCOMPARE(canvas.text_in_edit(), "new|");
      QCOMPARE(canvas.field.toPlainText(), "");
      QCOMPARE(canvas.widget.undo_stack.count(), 1);
      QCOMPARE(fault_of_undo(canvas, file), "");
    }
  }

  void kept_text_goes_behind_its_function_and_replaces_nothing() {
    CommitCanvas canvas("class A:\n    def f():\n        a|\n        b\nc\n");
    canvas.commit.keep_text("\n    def g():\n        d",
                            found_line(canvas.scene(), canvas.line(2)));
    QVERIFY(canvas.commit.place_of_text().endsWith(" 5"));
    TestCanvas other("a\n");
    other.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&other.widget));
    other.view().setFocus();
    canvas.scene_in_use = &other.scene();
    QVERIFY(canvas.commit.chuli_tihuan_command());
    QCOMPARE(canvas.text(),
             "class A:\n    def f():\n        a\n        b\n\n    def g():\n        d\nc\n");
    canvas.commit.keep_text("e", found_line(canvas.scene(), canvas.line(2)));
    canvas.write("");
    QVERIFY(!canvas.commit.chuli_tihuan_command());
    canvas.scene().edit().enter({canvas.line(3), 0});
    canvas.write("f");
    QVERIFY(canvas.commit.chuli_tihuan_command());
    QVERIFY(canvas.text().startsWith("class A:\n    def f():\n        f\n        b\n"));
  }

  void what_follows_the_pointer_goes_there() {
    const QString file = "def f():\n    a\ndef g():\n    b\nc\n";
    CommitCanvas canvas(file);
    canvas.scene().placer().take_text("d\n");
    QVERIFY(canvas.commit.voice_fangzhi_hang(canvas.line(3)->house()->name_line(), 3));
    QCOMPARE(canvas.text(), "def f():\n    a\ndef g():\n    b\n    d\nc\n");
    canvas.scene().set_posline(canvas.line(1));
    canvas.scene().placer().voice_move_house();
    QCOMPARE(canvas.commit.voice_fangzhi_hang(canvas.line(2), 2).error().english,
             "The code stays where it is.");
    canvas.scene().set_posline(canvas.line(1));
    canvas.scene().placer().voice_move_house();
    QVERIFY(canvas.commit.voice_fangzhi_hang(canvas.line(3), 2));
    QCOMPARE(canvas.text(), "def g():\n    b\n    d\ndef f():\n    a\nc\n");
    QVERIFY(!canvas.scene().placer().in_moving_house);
    QCOMPARE(fault_of_undo(canvas, file), "");
  }

  void a_function_goes_beside_another_one() {
    const QString file = "def f():\n    a\ndef g():\n    b\n";
    CommitCanvas canvas(file);
    const HousePtr f = canvas.line(1)->house();
    const HousePtr g = canvas.line(3)->house();
    const struct {
      int place;
      std::function<bool()> is_there;
    } steps[] = {{1, [&] { return g->right() <= f->left(); }},
                 {4, [&] { return g->bottom() <= f->top(); }},
                 {2, [&] { return f->right() <= g->left(); }},
                 {3, [&] { return f->right() <= g->left(); }}};
    for (const auto& [place, is_there] : steps)
      for (const bool is_there_already : {false, true}) {
        canvas.scene().set_posline(canvas.line(3));
        canvas.scene().placer().voice_move_house();
        const Result<> moved = canvas.commit.voice_fangzhi_hang(f->name_line(), place);
        QCOMPARE(bool(moved), !is_there_already);
        QVERIFY(is_there());
        QCOMPARE(canvas.text(), file);
      }
  }

  void what_can_not_be_done_is_told_and_changes_nothing() {
    const auto finish = [](CommitCanvas& canvas) { return canvas.commit.chuli_tihuan_command(); };
    const auto take_out_line = [](CommitCanvas& canvas) {
      canvas.scene().selection().selected_item_lines = {canvas.line(2)};
      canvas.scene().clipboard().delete_act();
    };
    const struct {
      const char* file;
      const char* text;
      std::function<Result<>(CommitCanvas&)> command;
      const char* answer;
    } rows[] = {
        {"a|\n", " \n", finish, "The voice field is empty."},
        {"a|\n", " ",
         [](CommitCanvas& canvas) { return canvas.commit.insert_beside(canvas.line(1), 1); },
         "The voice field is empty."},
        {"a\n", "b", finish, "There is no current code line. Choose one first."},
        {"a|\n", "b",
         [&](CommitCanvas& canvas) {
           canvas.scene_in_use = nullptr;
           return finish(canvas);
         },
         "There is no current code line. Choose one first."},
        {"a\n", "b", [](CommitCanvas& canvas) { return canvas.commit.chuli_bianji_command(); },
         "Edit command! No current Code Line to edit."},
        {"def f():|\n    a\n", "",
         [&](CommitCanvas& canvas) {
           [&] { QVERIFY(canvas.commit.chuli_bianji_command()); }();
           canvas.write("");
           return finish(canvas);
         },
         "A function or class can't do without its first line."},
        {"a\nb|\n", "c",
         [&](CommitCanvas& canvas) {
           [&] { QVERIFY(canvas.commit.chuli_bianji_command()); }();
           canvas.write("c");
           take_out_line(canvas);
           const Result<> answer = finish(canvas);
           canvas.scene().undo().undo();
           return answer;
         },
         "The line that you fetched has left the file."},
        {"a = |b|\nb\n", "c",
         [&](CommitCanvas& canvas) {
           [&] { QVERIFY(canvas.commit.chuli_bianji_command()); }();
           canvas.write("c");
           canvas.scene().edit().enter({canvas.line(2), 1});
           return finish(canvas);
         },
         "The text that you fetched is no longer marked. Mark it again."},
        {"a = '\u2028'|\n", "c",
         [](CommitCanvas& canvas) { return canvas.commit.chuli_bianji_command(); },
         "The voice field can't show a character of this line."},
        {"def f():\n    a\nb\n", "c",
         [](CommitCanvas& canvas) {
           canvas.scene().highlighted_text().mark({canvas.line(3), 0}, {canvas.line(2), 1});
           return canvas.commit.chuli_bianji_command();
         },
         "The marked lines do not follow one another in the file."},
        {"a\n", "b",
         [](CommitCanvas& canvas) {
           return canvas.commit.insert_beside(std::make_shared<CodeLine>("a"), 1);
         },
         "There is no current code line. Choose one first."},
        {"a\n", "b",
         [](CommitCanvas& canvas) { return canvas.commit.voice_fangzhi_hang(canvas.line(1), 1); },
         "There is nothing to put down."},
    };
    for (const auto& [file, text, command, answer] : rows) {
      CommitCanvas canvas(file);
      canvas.write(text);
      const Result<> result = command(canvas);
      QVERIFY2(!result, answer);
      QCOMPARE(result.error().english, answer);
      QCOMPARE(canvas.text(), QString(file).remove('|'));
      QCOMPARE(canvas.field.toPlainText(), text);
      QVERIFY(canvas.scene().placer().items_followed.isEmpty());
    }
  }

  void a_line_that_is_being_changed_is_not_fetched_anew() {
    CommitCanvas canvas("def f():|\n    a\nb\n");
    QTest::keyClicks(&canvas.view(), "  # one");
    QVERIFY(canvas.commit.chuli_bianji_command());
    QCOMPARE(canvas.field.toPlainText(), "def f():  # one");
    QCOMPARE(canvas.commit.bianji_line(), canvas.line(1));
    canvas.write("def g():");
    canvas.field.set_cursor_position({}, true);
    canvas.scene().edit().enter({canvas.line(1)->house()->name_line(), 0});
    QVERIFY(canvas.commit.chuli_bianji_command());
    QCOMPARE(canvas.field.toPlainText(), "def g():");
    QVERIFY(canvas.field.hasFocus());

    canvas.scene().edit().enter({canvas.line(3), 0});
    QVERIFY(canvas.commit.chuli_bianji_command(false));
    QCOMPARE(canvas.field.toPlainText(), "def g():\nb");
    QVERIFY(canvas.commit.chuli_tihuan_command());  // looking at another line leads nowhere else
    QCOMPARE(canvas.text(), "def g():\n    a\nb\n");
  }

  void marked_text_stays_the_same_when_typed_blanks_become_indentation() {
    CommitCanvas canvas("if a:\n    |b = c\n");
    QTest::keyClicks(&canvas.view(), "  ");
    canvas.scene().highlighted_text().select({canvas.line(2), 2}, {canvas.line(2), 3});
    QVERIFY(canvas.commit.chuli_bianji_command());
    QCOMPARE(canvas.field.toPlainText(), "b");
    canvas.write("d");
    QVERIFY(canvas.commit.chuli_tihuan_command());
    QCOMPARE(canvas.text(), "if a:\n      d = c\n");
  }

  void a_text_goes_back_to_its_own_canvas() {
    CommitCanvas canvas("a|\n");
    CanvasWidget other(canvas.host());
    other.canvas_scene()->create_canvas_scene_content_from_py("b\n");
    QVERIFY(canvas.commit.chuli_bianji_command());
    canvas.write("c");
    canvas.scene_in_use = other.canvas_scene();
    canvas.scene_in_use->set_posline(
        other.canvas_scene()->document().structure_house()->list0()[0]->list0()[0]);
    canvas.field.clearFocus();              // which stands in the canvas only here
    change_text(canvas.scene(), "d\na\n");  // as another program has written it
    QVERIFY(canvas.commit.chuli_tihuan_command());
    QCOMPARE(canvas.scene_in_use, &canvas.scene());
    QCOMPARE(canvas.text(), "d\nc\n");
    QCOMPARE(other.canvas_scene()->document().text(), "b\n");
  }

  void a_canvas_can_go_while_its_text_is_changed() {
    CommitCanvas canvas("a\n");
    for (const bool is_marked : {false, true}) {
      auto other = std::make_unique<CanvasWidget>(canvas.host());
      CanvasScene& scene = *other->canvas_scene();
      scene.create_canvas_scene_content_from_py("b\n");
      const LinePtr line = scene.document().get_item_line_by_lineno_in_pyfile(1);
      canvas.scene_in_use = &scene;
      scene.set_posline(line);
      if (is_marked) scene.highlighted_text().mark({line, 0}, {line, 1});
      QVERIFY(canvas.commit.chuli_bianji_command());
      canvas.scene_in_use = &canvas.scene();
      other.reset();
      QCOMPARE(canvas.commit.bianji_line(), nullptr);
      QVERIFY(!canvas.commit.chuli_tihuan_command());
      QCOMPARE(canvas.field.toPlainText(), "b");
      QCOMPARE(canvas.text(), "a\n");
    }
  }

  void nothing_is_lost_whatever_goes_to_and_fro() {
    const QString files[] = {
        "import a\n\n\nclass A:\n    '''One.\n\n      Two.\n    '''\n\n    @x\n    def f(self,\n"
        "          b):\n        if b:\n            return (1,\n                    2)\n\n"
        "    def g(self):\n        pass\n\n\nc = '''\n  d\n'''\n",
        "def f():  \n\tif a:\n\t\tb = [\n\t\t\t1,\n\t\t]\n\n\tdef g():\n\t\tc\n\treturn g\r\nd\r\n",
        "", "if a:\n  b\nelse:\n  def f():\n    c \\\n      + 1"};
    const QStringList texts{"x",
                            "x = 1\ny",
                            "def h(z):\n    return z",
                            "'''",
                            "(1,\n2)",
                            "",
                            "if x:\n    y\nelse:\n    z\n",
                            "class B:",
                            "\n",
                            "\u3000é🙂"};
    for (const QString& file : files) {
      for (int seed = 0; seed < 6; ++seed) {
        QRandomGenerator random(seed + qEnvironmentVariableIntValue("SEED"));
        const auto below = [&random](qsizetype limit) { return int(random.bounded(int(limit))); };
        CommitCanvas canvas(file);
        CanvasScene& scene = canvas.scene();
        const auto any_place = [&] {
          QList<LinePtr> lines = scene.document().get_all_item_lines_from_canvas_scene(true);
          if (lines.isEmpty()) lines = scene.document().structure_house()->list0()[0]->list0();
          const LinePtr line = lines[below(lines.size())];
          return LineCursor{line, below(line->text_find().size() + 1)};
        };
        QStringList done;
        for (int step = 0; step < 60; ++step) {
          const int kind = below(9);
          const QString old_text = canvas.text();
          const QString& text = texts[below(texts.size())];
          const LineCursor place = any_place();
          done += QString("%1, %2, %3")
                      .arg(kind)
                      .arg(place.line->codelineno_with_comment())
                      .arg(canvas.field.toPlainText());
          if (kind == 0) scene.edit().enter(place);
          if (kind == 1) scene.highlighted_text().select(any_place(), place);
          if (kind == 2) (void)canvas.commit.chuli_bianji_command(below(4));
          if (kind == 3) canvas.write(below(2) ? text : canvas.field.toPlainText() + text);
          if (kind == 4) (void)canvas.commit.insert_beside(place.line, below(5));
          if (kind == 5) below(2) ? scene.undo().undo() : scene.undo().redo();
          if (kind == 6) (void)canvas.commit.chuli_tihuan_command();
          if (kind == 7) {
            VoiceCommit unchanged(canvas.host(), canvas.window);
            if (unchanged.chuli_bianji_command()) (void)unchanged.chuli_tihuan_command();
          }
          if (kind == 8) {  // another program changes the file
            const int start = below(old_text.size() + 1);
            change_text(scene, QString(old_text).remove(start, below(9)));
          }
          if (kind > 3) scene.edit().leave();
          const QString fault = fault_of(scene.document());
          if (!fault.isEmpty()) QFAIL(qPrintable(fault + "\n" + done.join("\n") + "\n" + old_text));
          if (kind < 4 || kind == 7) QCOMPARE(canvas.text(), old_text);
          QCOMPARE(scene.undo().recorded_text(), canvas.text());
        }
        while (canvas.widget.undo_stack.canRedo()) scene.undo().redo();
        QCOMPARE(fault_of_undo(canvas, file), "");
      }
    }
  }
};

const AddTest<VoiceCommitTest> add("voice_commit_test");
#include "voice_commit_test.moc"
