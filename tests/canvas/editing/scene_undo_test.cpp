#include "canvas/editing/scene_undo.h"

#include <QClipboard>
#include <QHBoxLayout>

#include "canvas/document/document_check.h"
#include "canvas/document/indent_lines.h"
#include "canvas/document/random_edits.h"
#include "canvas/document/structure_lines.h"
#include "canvas/editing/edit_command.h"
#include "canvas/items/code_line_item.h"
#include "canvas/typing.h"
#include "test_registry.h"

namespace {

using Kind = UndoState::Kind;

const QString two_functions = "def f():\n    a\n    b\ndef g():\n    c\nd\n";

LinePtr line_of(CanvasScene& scene, int number) {
  return scene.document().get_item_line_by_lineno_in_pyfile(number);
}

void type(CanvasScene& scene, const LineCursor& place, const QString& text) {
  scene.edit().enter(place);
  scene.edit().in_edit_text_item->insert_text(text);
}

void replace_all(CanvasScene& scene, const QString& old_word, const QString& new_word) {
  scene.undo().record(Kind::replace_content_of_lines, [&] {
    for (const LinePtr& line : scene.document().get_all_item_lines_from_canvas_scene(true))
      scene.document().set_text(line, line->text_find().toString().replace(old_word, new_word));
  });
}

void move_line(CanvasScene& scene, int from, int to) {
  const LinePtr line = line_of(scene, from);
  scene.undo().record(Kind::drag_items, [&] {
    scene.document().take_line(line);
    scene.document().insert_line(to, line);
  });
}

void replace_line(CanvasScene& scene, int number, const QString& source) {
  scene.undo().record(Kind::change_items_all_scope, [&] {
    scene.document().take_line(line_of(scene, number));
    scene.document().insert_line(number - 1, std::make_shared<CodeLine>(source));
  });
}

}  // namespace

class SceneUndoTest : public QObject {
  Q_OBJECT

 private slots:
  void every_edit_is_one_step_data() {
    using Edit = std::function<void(CanvasScene&)>;
    QTest::addColumn<Edit>("edit");
    QTest::addColumn<QString>("expected");
    const auto row = [](const char* name, const char* expected, const Edit& edit) {
      QTest::newRow(name) << edit << QString(expected);
    };
    row("typing", "def f():\n    axy\n    b\ndef g():\n    c\nd\n", [](CanvasScene& scene) {
      type(scene, {line_of(scene, 2), 1}, "x");
      scene.edit().in_edit_text_item->insert_text("y");
      scene.edit().leave();
    });
    row("typing in a name line", "def xf():\n    a\n    b\ndef g():\n    c\nd\n",
        [](CanvasScene& scene) {
          type(scene, {line_of(scene, 1)->house()->name_line(), 4}, "x");
          scene.edit().leave();
        });
    row("closing a function", "# def f():\n    a\n    b\ndef g():\n    c\nd\n",
        [](CanvasScene& scene) {
          type(scene, {line_of(scene, 1), 0}, "# ");
          scene.edit().leave();
        });
    row("deleting a function", "def g():\n    c\nd\n", [](CanvasScene& scene) {
      scene.undo().record(Kind::change_items_all_scope,
                          [&] { scene.document().take_line(line_of(scene, 1)); });
    });
    row("deleting everything", "", [](CanvasScene& scene) {
      scene.undo().record(Kind::change_items_all_scope, [&] {
        for (const int line : {6, 4, 1}) scene.document().take_line(line_of(scene, line));
      });
    });
    row("indenting", "    def f():\n        a\n        b\ndef g():\n    c\nd\n",
        [](CanvasScene& scene) {
          scene.undo().record(Kind::tab_indent,
                              [&] { voice_indent(scene.document(), {line_of(scene, 1)}); });
        });
    row("moving a line", "def f():\n    b\ndef g():\n    c\n    a\nd\n",
        [](CanvasScene& scene) { move_line(scene, 2, 4); });
    row("moving a function", "def g():\n    c\nd\ndef f():\n    a\n    b\n",
        [](CanvasScene& scene) { move_line(scene, 1, 3); });
    row("replacing a line", "def f():\n    a\n    b\ndef g():\n    c = 1\nd\n",
        [](CanvasScene& scene) { replace_line(scene, 5, "    c = 1"); });
    row("replacing everywhere", "dEf f():\n    a\n    b\ndEf g():\n    c\nd\n",
        [](CanvasScene& scene) { replace_all(scene, "de", "dE"); });
    row("several edits as one", "def f():\n    b\nx\ndef g():\n    c\n", [](CanvasScene& scene) {
      QUndoStack& stack = scene.canvas_widget()->undo_stack;
      stack.beginMacro({});
      move_line(scene, 6, 3);
      replace_line(scene, 4, "x");
      scene.undo().record(Kind::change_items_all_scope,
                          [&] { scene.document().take_line(line_of(scene, 2)); });
      stack.endMacro();
    });
    row("replacing once", "def f():\n    a\n    b\ndef g():\n    c2\nd\n", [](CanvasScene& scene) {
      const LinePtr line = line_of(scene, 5);
      scene.undo().record(Kind::replace_content_of_lines,
                          [&] { scene.document().set_text(line, "c2"); });
    });
  }

  void every_edit_is_one_step() {
    QFETCH(std::function<void(CanvasScene&)>, edit);
    QFETCH(QString, expected);
    TestCanvas canvas(two_functions);
    CanvasScene& scene = canvas.scene();
    const QUndoStack& stack = canvas.widget.undo_stack;
    const QList<LinePtr> lines = scene.document().item_line_list_as_codelineno();
    scene.search().after_search_no_change = true;
    edit(scene);
    QCOMPARE(scene.document().text(), expected);
    QCOMPARE(stack.count(), 1);
    QVERIFY(!scene.search().after_search_no_change);
    const QList<LinePtr> new_lines = scene.document().item_line_list_as_codelineno();
    for (int round = 0; round < 2; ++round) {
      scene.undo().undo();
      QCOMPARE(scene.document().text(), two_functions);
      QCOMPARE(fault_of(scene.document()), "");
      QVERIFY(scene.document().item_line_list_as_codelineno() == lines);
      scene.undo().redo();
      QCOMPARE(scene.document().text(), expected);
      QCOMPARE(fault_of(scene.document()), "");
      QVERIFY(scene.document().item_line_list_as_codelineno() == new_lines);
    }
    QCOMPARE(stack.count(), 1);
  }

  void editing_goes_on_where_something_changes_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<int>("line");  // in which somebody types, in a name line if negative
    QTest::addColumn<int>("index");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("undone");  // the text with the cursor
    QTest::addColumn<QString>("redone");
    const auto row = [](const char* name, const char* text, int line, int index, const char* keys,
                        const char* undone, const char* redone) {
      QTest::newRow(name) << QString(text) << line << index << QString(keys) << QString(undone)
                          << QString(redone);
    };
    row("typing", "a = 1\n", 1, 2, "xy", "a |= 1\n", "a xy|= 1\n");
    row("indented", "if a:\n    b \n", 2, 1, "xy", "if a:\n    b| \n", "if a:\n    bxy| \n");
    row("Enter", "ab\nc\n", 1, 1, "<Return>", "a|b\nc\n", "a\n|b\nc\n");
    row("Enter in an empty function", "if a:\n    pass\ndef f():\n", 3, 8, "<Return><Return>",
        "if a:\n    pass\ndef f():|\n", "if a:\n    pass\ndef f():\n\n    |\n");
    row("joining", "ab\ncd\n", 2, 0, "<Backspace>", "ab\n|cd\n", "ab|cd\n");
    row("Tab", "ab\nc\n", 1, 1, "<Tab>", "a|b\nc\n", "    a|b\nc\n");
    row("first letter of a file", "", 0, 0, "x", "|", "x|\n");
    row("name line", "def f():\n    a\n", -1, 4, "x", "def |f():\n    a\n", "def x|f():\n    a\n");
    row("pasting above a name line", "def f():\n    a\n", -1, 0, "<Ctrl+V>", "|def f():\n    a\n",
        "def g():|\n    b\ndef f():\n    a\n");
    row("deleting a function", "b\ndef f():\n    a\nc\n", -2, 4, "<Ctrl+X>",
        "b\ndef |f():\n    a\nc\n", "b|\nc\n");
  }

  void editing_goes_on_where_something_changes() {
    QFETCH(QString, text);
    QFETCH(int, line);
    QFETCH(int, index);
    QFETCH(QString, keys);
    TestCanvas canvas(text);
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    CanvasScene& scene = canvas.scene();
    const LinePtr typed = line == 0  ? scene.document().structure_house()->list0()[0]->list0()[0]
                          : line < 0 ? canvas.line(-line)->house()->name_line()
                                     : canvas.line(line);
    scene.edit().enter({typed, index});
    QGuiApplication::clipboard()->setText("def g():\n    b\n");
    type(canvas.view(), keys);
    const auto shown = [&scene] {
      const auto cursor = scene.edit().text_cursor();
      if (!cursor) return QString("no cursor");
      const LinePtr header = cursor->line->line_mapping();
      const LinePtr in_file = header ? header : cursor->line;
      QString lines;
      for (const LinePtr& other : scene.document().item_line_list_as_codelineno()) {
        QString source = other->source();
        if (other == in_file) source.insert(other->white_space().size() + cursor->index, '|');
        lines += source + '\n';
      }
      return lines.isEmpty() ? "|" : lines;
    };
    QTest::keyClick(&canvas.view(), Qt::Key_Z, Qt::ControlModifier);
    QTEST(shown(), "undone");
    QVERIFY(scene.edit().text_cursor()->line->line_mapping() || line >= 0);
    QTest::keyClick(&canvas.view(), Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
    QTEST(shown(), "redone");
    // Also while another window is the active one.
    QWidget other;
    other.show();
    other.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&other));
    scene.undo().undo();
    QTEST(shown(), "undone");
  }

  void the_changed_line_comes_into_sight() {
    TestCanvas canvas("def f():\n    a\n" + QString("a\n").repeated(500));
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    CanvasScene& scene = canvas.scene();
    const LinePtr line = canvas.line(400);
    canvas.set_line(400, "b");
    scene.undo().undo();
    QVERIFY(canvas.view().is_item_visible(*line));
    QCOMPARE(scene.posline, line);
    QVERIFY(!scene.edit().text_cursor());

    replace_line(scene, 3, "c");
    scene.undo().undo();
    QVERIFY(canvas.view().is_item_visible(*canvas.line(3)));
    QCOMPARE(scene.posline, canvas.line(3));

    canvas.set_line(1, "def g():");
    const LinePtr name_line = canvas.line(1)->house()->name_line();
    canvas.view().jump_to_item_line(name_line);
    scene.undo().undo();
    QVERIFY(canvas.view().is_item_visible(*name_line));
  }

  void typing_is_taken_back_before_older_steps() {
    TestCanvas canvas("a\nb\n");
    CanvasScene& scene = canvas.scene();
    move_line(scene, 1, 1);
    type(scene, {canvas.line(1), 1}, "x");
    scene.undo().record_typing();  // as when another window gets the focus
    scene.edit().in_edit_text_item->insert_text("y");
    for (const char* text : {"bx\na\n", "b\na\n", "a\nb\n", "a\nb\n"}) {
      scene.undo().undo();
      QCOMPARE(scene.document().text(), text);
    }
    scene.undo().redo();
    type(scene, {canvas.line(1), 0}, "z");
    scene.undo().redo();  // what was undone is out of reach now
    QCOMPARE(scene.document().text(), "zb\na\n");
  }

  void only_the_canvas_with_the_focus_answers() {
    QWidget window;
    TestCanvas first("a\n");
    TestCanvas second("a\n");
    QHBoxLayout layout(&window);
    for (TestCanvas* canvas : {&first, &second}) {
      layout.addWidget(&canvas->widget);
      QVERIFY(!canvas->widget.undo_action_menu->isEnabled());
      canvas->set_line(1, "b");
      QVERIFY(canvas->widget.undo_action_menu->isEnabled());
    }
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    const auto press = [](TestCanvas& canvas, Qt::KeyboardModifiers modifiers) {
      canvas.view().setFocus();
      QTest::keyClick(&canvas.view(), Qt::Key_Z, modifiers);
    };
    const auto texts = [&] { return first.line(1)->source() + second.line(1)->source(); };
    press(second, Qt::ControlModifier);
    QCOMPARE(texts(), "ba");
    press(first, Qt::ControlModifier);
    QCOMPARE(texts(), "aa");
    press(second, Qt::ControlModifier | Qt::ShiftModifier);
    QCOMPARE(texts(), "ab");
    first.scene().edit().enter({first.line(1), 0});  // now the line gets the key, not the action
    press(first, Qt::ControlModifier | Qt::ShiftModifier);
    QCOMPARE(texts(), "bb");
    for (TestCanvas* canvas : {&first, &second}) canvas->widget.setParent(nullptr);
  }

  void a_colour_comes_back() {
    TestCanvas canvas("x = 'a'\n" + QString("b\n").repeated(300));
    CanvasScene& scene = canvas.scene();
    const auto colors = [&] {
      for (const LinePtr& line : scene.document().item_line_list_as_codelineno())
        scene.items_of(line);  // so many that those go again which nobody needs
      QCoreApplication::processEvents();
      return scene.line_items().first_code_item(canvas.line(1))->token_colors();
    };
    const auto own_colors = colors();
    const decltype(own_colors) red{{7, Qt::red}};
    QVERIFY(own_colors.size() > 1);
    scene.undo().set_color(canvas.line(1), Qt::red);
    QCOMPARE(colors(), red);
    scene.undo().undo();
    QCOMPARE(colors(), own_colors);
    scene.undo().redo();
    QCOMPARE(colors(), red);
  }

  void a_step_that_does_not_fit_leaves_the_right_text() {
    TestCanvas canvas(two_functions);
    CanvasScene& scene = canvas.scene();
    QUndoStack& stack = canvas.widget.undo_stack;
    canvas.set_line(6, "e");
    const QString text = scene.document().text();
    stack.beginMacro({});
    canvas.set_line(6, "f");
    scene.document().take_line(canvas.line(2));
    scene.changed_layer_lists_check_subitems_and_boundary();
    const LineEdit edit = scene.document().take_edit();
    UndoState wrong(Kind::change_items_all_scope, edit.before);
    wrong.add_items[0].number = 4;
    scene.undo().push_undo_command(wrong, {Kind::change_items_all_scope, edit.after});
    stack.endMacro();
    QCOMPARE(stack.count(), 2);

    scene.edit().enter({canvas.line(3), 0});
    scene.undo().undo();
    QCOMPARE(scene.document().text(), text);
    QCOMPARE(fault_of(scene.document()), "");
    QCOMPARE(stack.count(), 0);
    QCOMPARE(canvas.messages.size(), 1);  // the user is told why nothing more can be undone
    QVERIFY(scene.edit().text_cursor());
    type(scene, {canvas.line(1), 0}, "x");
    scene.undo().undo();
    QCOMPARE(scene.document().text(), text);
  }

  void steps_end_with_their_lines() {
    QUndoStack stack;
    {
      TestCanvas canvas("a\n");
      CanvasScene& scene = canvas.scene();
      const UndoState none(Kind::change_items_all_scope);
      for (int i = 0; i < 2; ++i) stack.push(new CanvasEditCommand(&scene, none, none));
      move_line(scene, 1, 0);
      canvas.set_line(1, "b");
      QCOMPARE(canvas.widget.undo_stack.count(), 1);
      scene.create_canvas_scene_content_from_py("c\n");
      QCOMPARE(canvas.widget.undo_stack.count(), 0);
      stack.undo();
      QCOMPARE(stack.count(), 1);
      QCOMPARE(scene.document().text(), "c\n");
    }
    stack.undo();
    QCOMPARE(stack.count(), 0);
  }

  void what_no_step_needs_is_freed() {
    QList<std::weak_ptr<CodeLine>> gone;
    {
      TestCanvas canvas(two_functions);
      CanvasScene& scene = canvas.scene();
      const auto insert = [&] {
        const auto line = std::make_shared<CodeLine>("x");
        gone += line;
        scene.undo().record(Kind::change_items_all_scope,
                            [&] { scene.document().insert_line(0, line); });
        type(scene, {line, 0}, "y");
        scene.edit().leave();
      };
      insert();
      QVERIFY(!gone[0].expired());
      scene.undo().undo();
      scene.undo().undo();
      QVERIFY(!gone[0].expired());
      insert();  // what was undone can't come back
      scene.edit().last_edit_line.reset();
      scene.main_window().past_line_list.clear();
      QVERIFY(gone[0].expired());
      gone += canvas.line(2);
      scene.undo().record(Kind::change_items_all_scope,
                          [&] { scene.document().take_line(canvas.line(2)); });
    }
    for (const std::weak_ptr<CodeLine>& line : std::as_const(gone)) QVERIFY(line.expired());
  }

  void hundreds_of_edits_are_undone_and_redone() {
    QString text = QChar(QChar::ByteOrderMark) + two_functions.repeated(100);
    text.replace("b\n", "b\r").replace("c\n", "c\r\n").chop(1);
    TestCanvas canvas(text);
    CanvasScene& scene = canvas.scene();
    RandomEdits edits(scene.document(), 7);
    QStringList texts = {scene.document().text()};
    QUndoStack& stack = canvas.widget.undo_stack;
    while (stack.count() < 500) {
      const int count = stack.count();
      if (count % 7 == 0) scene.edit().leave();
      if (count % 7 == 3) scene.edit().enter({canvas.line(1 + count), 0});
      scene.undo().record(Kind::change_items_all_scope, [&edits] { edits.change(); });
      if (stack.count() > count) texts += scene.document().text();
      if (count % 5 == 0) QCOMPARE(scene.undo().recorded_text(), texts.last());
    }
    scene.edit().enter({canvas.line(1), 0});
    for (int round = 0; round < 2; ++round) {
      while (stack.canUndo()) {
        scene.undo().undo();
        QVERIFY(scene.edit().text_cursor());
        QCOMPARE(scene.document().text(), texts[stack.index()]);
      }
      QCOMPARE(fault_of(scene.document()), "");
      while (stack.canRedo()) {
        scene.undo().redo();
        QVERIFY(scene.edit().text_cursor());
        QCOMPARE(scene.document().text(), texts[stack.index()]);
      }
      QCOMPARE(fault_of(scene.document()), "");
    }
  }

  void what_was_arranged_by_hand_survives_typing_data() {
    QTest::addColumn<int>("line");
    QTest::addColumn<QString>("text");
    QTest::newRow("closing a class") << 1 << "C";
    QTest::newRow("closing a function") << 5 << "f";
    QTest::newRow("opening one around the beginning of a column") << 8 << "def g():";
    QTest::newRow("nothing around it") << 3 << "x";
  }

  void what_was_arranged_by_hand_survives_typing() {
    QFETCH(int, line);
    QFETCH(QString, text);
    TestCanvas canvas(
        "class C:\n    a\n    b\n    c\n    def f():\n        d\n        e\nif a:\n    g\n    "
        "h\ni\n");
    CanvasScene& scene = canvas.scene();
    for (const int start : {3, 7, 10, 11})
      scene.columns().recreate_column_group_from_line(canvas.line(start));
    scene.document().place_by_hand({{{2, 0, 0, 0, 3}, canvas.line(5)->house()}});
    scene.changed_layer_lists_check_subitems_and_boundary();
    const QStringList arranged = structure_output(scene.document(), {});
    QCOMPARE(arranged.size(), 5);
    const QUndoStack& stack = canvas.widget.undo_stack;
    for (const char* way : {"undone in edit", "left", "another window in between"}) {
      scene.edit().enter({canvas.line(line), -1});
      scene.edit().in_edit_text_item->setPlainText({});
      scene.edit().in_edit_text_item->insert_text(text.chopped(1));
      if (way == QString("another window in between")) scene.undo().record_typing();
      scene.edit().in_edit_text_item->insert_text(text.last(1));
      if (way != QString("undone in edit")) scene.edit().leave();
      for (int round = 0; round < 2; ++round) {
        do scene.undo().undo();
        while (stack.canUndo());
        QVERIFY2(structure_output(scene.document(), {}) == arranged, way);
        while (stack.canRedo()) scene.undo().redo();
      }
      while (stack.canUndo()) scene.undo().undo();
    }
  }

  void a_canvas_gets_its_size_back() {
    QUndoStack stack;
    {
      TestCanvas canvas;
      stack.push(new CanvasResizeCommand(&canvas.scene(), {300, 200}, {900, 800}));
      QCOMPARE(stack.undoText(), "Resize canvas to 900x800");
      QCOMPARE(canvas.scene().sceneRect(), QRectF(0, 0, 900, 800));
      stack.undo();
      QCOMPARE(canvas.scene().sceneRect(), QRectF(0, 0, 300, 200));
    }
    stack.redo();
    QCOMPARE(stack.count(), 0);
  }

  void steps_in_the_ai_area_end_with_its_text() {
    TestCanvas canvas;
    CanvasWidget area(canvas.host(), CanvasKind::AiArea);
    CanvasScene& scene = *area.canvas_scene();
    scene.create_canvas_scene_content_from_py("a\nb\n");
    move_line(scene, 1, 1);
    QCOMPARE(scene.document().text(), "b\na\n");
    scene.undo().undo();
    QCOMPARE(scene.document().text(), "a\nb\n");
    scene.create_canvas_scene_content_from_py("c\n");
    QCOMPARE(area.undo_stack.count(), 0);
  }
};

const AddTest<SceneUndoTest> add("scene_undo_test");
#include "scene_undo_test.moc"
