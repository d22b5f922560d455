#include "canvas/windows/canvas_menu.h"

#include <QClipboard>
#include <QContextMenuEvent>
#include <QLineEdit>
#include <QMessageBox>

#include "base/files.h"
#include "canvas/items/line_places.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

const QString code =
    "first = 1\n"
    "def total(a, b):\n"
    "    both = a\n"
    "    return both + b\n"
    "last = total(first, 2)\n";

struct CanvasWithMenu : TestCanvas {
  explicit CanvasWithMenu(const QString& text = code) : TestCanvas(text) {
    widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&widget));
    view().setFocus();
  }

  QPoint point(int number) {
    return view().mapFromScene(
        QPointF(line(number)->left() + 3, row_of(*line(number)).center().y()));
  }
  QMenu* right_click(const QPoint& place) {
    QCoreApplication::processEvents();  // the window is active again after another menu
    QTest::mouseClick(view().viewport(), Qt::RightButton, {}, place);
    return ask_for_menu(QContextMenuEvent::Mouse, place);
  }
  QMenu* ask_for_menu(QContextMenuEvent::Reason reason, const QPoint& place = {}) {
    QContextMenuEvent event(reason, place, view().viewport()->mapToGlobal(place));
    QCoreApplication::sendEvent(view().viewport(), &event);
    return qobject_cast<QMenu*>(QApplication::activePopupWidget());
  }
  // Of the entries without their numbers, "-" for a line between them.
  static QStringList texts(const QMenu* menu) {
    static const QRegularExpression number(" \\d\\d$");
    QStringList texts;
    for (const QAction* action : menu->actions())
      texts += action->isSeparator() ? "-" : action->text().remove(number);
    return texts;
  }
  void choose(QMenu* menu, const QString& text) {
    QVERIFY(menu);
    for (QAction* action : menu->actions()) {
      if (!action->text().startsWith(text)) continue;
      menu->close();
      return action->trigger();
    }
    QFAIL(qPrintable("no entry " + text));
  }
  void choose(int number, const QString& text) { choose(right_click(point(number)), text); }
  QString text() { return scene().document().text(); }
};

struct DebuggedCanvas : CanvasWithMenu {
  bool check_debugpy_started() override { return is_debugged; }
  QStringList entries(const QPoint& place) {
    return texts(right_click(place)).filter("Breakpoint");
  }

  bool is_debugged = true;
};

struct FetchedCanvas : CanvasWithMenu {
  struct Field : VoiceInput {
    explicit Field(CanvasScene& canvas_scene) : scene(canvas_scene) {}
    void chuli_bianji_command(bool clean) override {
      fetched +=
          QString(clean ? "edit %1" : "add %1").arg(scene.posline->codelineno_with_comment());
      for (const auto& [line, start, end] : scene.highlighted_text().all_ranges())
        fetched.last() += QString(", %1 marked").arg(end - start);
    }
    CanvasScene& scene;
    QStringList fetched;
  };
  VoiceInput& voice_input() override { return voice; }

  Field voice{scene()};
};

struct AnsweredCanvas : CanvasWithMenu {
  using CanvasWithMenu::CanvasWithMenu;
  QString new_code_from_ai() override { return answer_code; }
  QStringList entries(const QPoint& place) {
    return texts(right_click(place)).filter(QRegularExpression("^(Compare|Accept) "));
  }

  QString answer_code;
};

}  // namespace

class CanvasMenuTest : public QObject {
  Q_OBJECT
 private slots:
  void the_menu_has_what_fits_the_place() {
    CanvasWithMenu canvas;
    const QMenu* menu = canvas.right_click({700, 550});
    const QStringList everywhere = {"Undo",
                                    "Redo",
                                    "Subwindow",
                                    "copy",
                                    "copy Function",
                                    "paste from system clipboard",
                                    "edit",
                                    "add",
                                    "cut",
                                    "delete",
                                    "-",
                                    "Adjust columns positions in current func",
                                    "-",
                                    "Show Definition(Ctrl B)",
                                    "show usages",
                                    "show edit history",
                                    "-",
                                    "save code and structure ctrl+s",
                                    "save as",
                                    "View code text",
                                    "add pic item",
                                    "Search (ctrl+F)",
                                    "Fuzzy Search",
                                    "Maximize",
                                    "Compare clipboard content",
                                    "Close current Canvas",
                                    "export as picture",
                                    ""};
    QCOMPARE(canvas.texts(menu), everywhere);

    menu = canvas.right_click(canvas.point(3));  // the menu opens each time
    QStringList added = canvas.texts(menu);
    added.removeIf([&](const QString& text) { return everywhere.contains(text); });
    QCOMPARE(added,
             QStringList({"Split code column", "Add trace-stop line", "Remove trace-stop line",
                          "move current code column", "move code column and its followed columns",
                          "move code column and its parallel columns", "Move Function ",
                          "Play block", "Show Columns "}));
    QCOMPARE(canvas.texts(menu).mid(everywhere.size() + 5),
             QStringList({"Play block", "export as picture", "Show Columns ", ""}));

    QWidget window;
    window.setWindowState(Qt::WindowMaximized);
    canvas.widget.sub_window = &window;
    canvas.host().state.language = Language::Chinese;
    menu = canvas.right_click(canvas.point(3));
    QCOMPARE(menu->actions()[2]->text(), "子窗口 23");
    QCOMPARE(canvas.host().context_menu.action(23), menu->actions()[2]);
    QCOMPARE(canvas.host().context_menu.action(30), nullptr);
    QCOMPARE(menu->actions()[menu->actions().size() - 7]->text(), "最大化 51");
    QVERIFY(menu->actions()[menu->actions().size() - 7]->isChecked());
  }

  void what_it_changes_can_be_undone() {
    CanvasWithMenu canvas;
    canvas.choose(5, "delete");
    QCOMPARE(canvas.text(), code.chopped(23));
    canvas.choose(1, "cut");
    QCOMPARE(QGuiApplication::clipboard()->text(), "first = 1\n");
    canvas.choose(2, "copy Function");
    canvas.choose(canvas.right_click({700, 550}), "Undo");
    canvas.choose(canvas.right_click({700, 550}), "Undo");
    QCOMPARE(canvas.text(), code);
  }

  void an_entry_that_can_do_nothing_says_why() {
    CanvasWithMenu canvas;
    for (const auto& [number, text] : {std::pair(0, "delete"),
                                       {0, "cut"},
                                       {0, "edit"},
                                       {3, "Split code column"},
                                       {3, "Adjust columns positions"},
                                       {3, "Remove trace-stop line"},
                                       {1, "show usages"}}) {
      canvas.messages.clear();
      canvas.choose(canvas.right_click(number ? canvas.point(number) : QPoint(700, 550)), text);
      QVERIFY2(canvas.messages.size() == 1, text);
      QCOMPARE(canvas.text(), code);
    }
  }

  void entries_stand_whatever_has_changed_while_the_menu_was_open() {
    const auto take_out = [](CanvasScene& scene, int first, int last) {
      scene.undo().record(SceneUndo::Kind::change_items_all_scope, [&] {
        for (int number = last; number >= first; --number)
          scene.document().take_line(scene.document().get_item_line_by_lineno_in_pyfile(number));
      });
    };
    const std::function<void(CanvasScene&)> changes[] = {
        [&](CanvasScene& scene) { take_out(scene, 4, 4); },
        [&](CanvasScene& scene) { take_out(scene, 2, 4); },
        [](CanvasScene& scene) { scene.create_canvas_scene_content_from_py("a = 1\n"); },
        [](CanvasScene& scene) { scene.create_empty_canvas_scene_content(); }};
    for (const auto& change : changes) {
      CanvasWithMenu canvas;
      QMenu* menu = canvas.right_click(canvas.point(4));
      change(canvas.scene());
      menu->close();
      for (QAction* action : menu->actions()) action->trigger();
      QVERIFY(canvas.messages.contains("The code there has changed."));
      QCOMPARE(fault_of(canvas.scene().document()), "");
    }
  }

  // Not the line in edit, at which marked text ends, and not the one that was current before.
  void entries_mean_what_is_under_the_pointer() {
    CanvasWithMenu canvas;
    QTemporaryDir folder;
    canvas.scene().pyfile_path = folder.filePath("a.py");
    const QPoint empty(700, 550);
    const auto mark_from_first_to_last_line = [&canvas] {
      canvas.scene().edit().enter({canvas.line(1), 0});
      canvas.scene().highlighted_text().select({canvas.line(1), 0}, {canvas.line(5), 20});
    };
    mark_from_first_to_last_line();
    canvas.choose(2, "copy Function");
    QCOMPARE(QGuiApplication::clipboard()->text(),
             "def total(a, b):\n    both = a\n    return both + b\n");
    mark_from_first_to_last_line();
    const LinePtr last = canvas.line(5);
    const QPoint name(int(x_in_line(*last, 9)), int(row_of(*last).center().y()));
    canvas.choose(canvas.right_click(canvas.view().mapFromScene(name)), "Show Definition");
    QTRY_COMPARE(canvas.scene().navigation().matched_item_need_show,
                 canvas.line(2)->house()->name_line());

    for (const char* text : {"copy", "copy Function", "cut", "Show Definition", "show usages"}) {
      QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, Qt::ControlModifier,
                        canvas.point(5));
      canvas.messages.clear();
      canvas.choose(canvas.right_click(empty), text);
      QVERIFY2(canvas.messages.size() == 1, text);
      QCOMPARE(canvas.text(), code);
    }
  }

  void typing_goes_on_after_a_menu_that_opened_while_another_window_was_active() {
    CanvasWithMenu canvas;
    canvas.scene().edit().enter({canvas.line(1), 0});
    QWidget other;
    other.show();
    other.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&other));
    canvas.choose(canvas.right_click({700, 550}), "copy Function");
    QCoreApplication::processEvents();
    canvas.widget.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    QTest::keyClicks(&canvas.view(), "a");
    QCOMPARE(canvas.text(), 'a' + code);
  }

  void a_line_or_marked_text_goes_into_the_voice_field() {
    FetchedCanvas canvas;
    canvas.scene().edit().enter({canvas.line(1), 0});
    canvas.choose(4, "edit");
    canvas.scene().highlighted_text().select({canvas.line(5), 0}, {canvas.line(5), 4});
    canvas.choose(5, "add");
    canvas.scene().edit().enter({canvas.line(1), 0});
    canvas.choose(canvas.right_click({700, 550}), "edit");
    QCOMPARE(canvas.voice.fetched, QStringList({"edit 4", "add 5, 4 marked"}));
    QCOMPARE(canvas.messages, QStringList("There is no code line here."));
  }

  void columns_are_split_moved_and_joined() {
    CanvasWithMenu canvas;
    canvas.choose(4, "Split code column");
    const HousePtr house = canvas.line(2)->house();
    QCOMPARE(house->list0().size(), 2);
    const double top = house->list0()[1]->top();
    canvas.choose(4, "move current code column");
    QTest::mouseMove(canvas.view().viewport(), canvas.point(4));
    QTest::mouseMove(canvas.view().viewport(), canvas.point(4) + QPoint(0, 40));
    QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, {}, canvas.point(4));
    QCOMPARE(house->list0()[1]->top(), top + 40);
    canvas.choose(4, "Adjust columns positions");
    QCOMPARE(house->list0()[1]->top(), top);

    canvas.scene().layout().move_columns({house->list0()[1]}, 40);
    const QPointF below_first_column(house->list0()[0]->left(), house->bottom() - 5);
    canvas.choose(canvas.right_click(canvas.view().mapFromScene(below_first_column)),
                  "Adjust columns positions");
    QCOMPARE(house->list0()[1]->top(), top);
    QCOMPARE(canvas.messages, QStringList());
    canvas.choose(4, "Combine code column");
    QCOMPARE(house->list0().size(), 1);
    QCOMPARE(canvas.widget.undo_stack.count(), 0);
  }

  void a_long_function_gets_columns_and_one_again() {
    QString text = "def f():\n";
    for (int i = 1; i <= 100; ++i) text += QString("    if a:\n        b(%1)\n").arg(i);
    CanvasWithMenu canvas(text);
    const HousePtr house = canvas.line(1)->house();
    const QString many = "Show Columns ";
    const QString one = "Single Column ";
    canvas.set_line(3, "c");
    QVERIFY(!canvas.texts(canvas.right_click(canvas.point(2))).contains(one));
    canvas.choose(2, many);
    QVERIFY(house->list0().size() > 1);
    for (const ColumnPtr& column : house->list0())
      QVERIFY(column->list0().first()->text_find().startsWith(u"if"));
    QCOMPARE(canvas.widget.undo_stack.count(), 1);
    canvas.choose(2, one);
    QCOMPARE(house->list0().size(), 1);
    canvas.choose(2, many);
    canvas.scene().undo().undo();
    QCOMPARE(canvas.text(), text);
    QCOMPARE(canvas.messages, QStringList());
  }

  void a_header_is_copied_with_what_belongs_to_it() {
    CanvasWithMenu canvas;
    const QString entry = "copy with Function content";
    QVERIFY(!canvas.texts(canvas.right_click(canvas.point(3))).contains(entry));
    canvas.scene().edit().enter({canvas.line(5), 0});
    canvas.choose(2, entry);
    QCOMPARE(QGuiApplication::clipboard()->text(),
             canvas.text().split("first = 1\n")[1].chopped(23));
    canvas.choose(2, "copy");
    QCOMPARE(QGuiApplication::clipboard()->text(), "def total(a, b):\n");
    canvas.scene().highlighted_text().select({canvas.line(1), 0}, {canvas.line(2), 3});
    QVERIFY(!canvas.texts(canvas.right_click(canvas.point(2))).contains(entry));
  }

  void a_trace_stop_is_added_and_removed() {
    CanvasWithMenu canvas;
    canvas.choose(4, "Add trace-stop line");
    QCOMPARE(canvas.scene().traced_lines().trace_linenos(), QList({4}));
    QCOMPARE(canvas.messages, QStringList());
    canvas.choose(4, "Add trace-stop line");
    QCOMPARE(canvas.messages, QStringList("This line is a trace-stop line already."));
    canvas.choose(4, "Remove trace-stop line");
    QCOMPARE(canvas.scene().traced_lines().trace_linenos(), QList<int>());
  }

  void breakpoints_are_offered_while_a_program_is_debugged() {
    DebuggedCanvas canvas;
    const QString clear = "Clear All Breakpoints of this file";
    const QPoint empty(700, 550);
    QCOMPARE(canvas.entries(empty), QStringList());
    QCOMPARE(canvas.entries(canvas.point(4)), QStringList("Set Breakpoint"));
    canvas.choose(4, "Set Breakpoint");
    canvas.choose(1, "Set Breakpoint");
    QCOMPARE(canvas.scene().breakpoints().breakpoint_lines,
             QList({canvas.line(1), canvas.line(4)}));
    QCOMPARE(canvas.entries(canvas.point(4)), QStringList({clear, "Cancel Breakpoint"}));
    QCOMPARE(canvas.entries(canvas.point(5)), QStringList({clear, "Set Breakpoint"}));
    QCOMPARE(canvas.entries(empty), QStringList(clear));
    const QStringList texts = canvas.texts(canvas.right_click(empty));
    QCOMPARE(texts.mid(texts.indexOf("Maximize")),
             QStringList({"Maximize", clear, "Compare clipboard content", "Close current Canvas",
                          "export as picture", ""}));

    canvas.choose(4, "Cancel Breakpoint");
    QCOMPARE(canvas.scene().breakpoints().breakpoint_lines, QList({canvas.line(1)}));
    canvas.is_debugged = false;
    QCOMPARE(canvas.entries(canvas.point(1)), QStringList());
    canvas.is_debugged = true;
    canvas.choose(5, clear);
    QCOMPARE(canvas.scene().breakpoints().breakpoint_lines, QList<LinePtr>());
  }

  void differences_are_offered_while_there_are_some() {
    QString filler;
    for (int i = 0; i < 500; ++i) filler += QString("x = %1\n").arg(i);
    AnsweredCanvas canvas("a = 1\n" + filler + "b = 2\n" + filler + "c = 3\n");
    const QPoint empty(700, 300);
    QCOMPARE(canvas.entries(empty), QStringList("Compare clipboard content"));
    canvas.answer_code = "a = 10\n" + filler + "b = 20\n" + filler + "c = 30\n";
    const QStringList to_compare = {"Compare AI Answer", "Compare clipboard content"};
    QCOMPARE(canvas.entries(empty), to_compare);

    canvas.choose(canvas.right_click(empty), "Compare AI Answer");
    canvas.widget.search_bar().go_to_next_item();
    const QStringList to_accept = {"Accept all comparison differences",
                                   "Accept this comparison difference"};
    const QRectF seen = canvas.view().visible_scene_rect();
    QVERIFY(!canvas.view().is_item_visible(*canvas.line(1)));
    for (const QPoint& press : {empty, canvas.point(504)}) {
      QCOMPARE(canvas.entries(press), to_compare + to_accept);
      canvas.choose(canvas.right_click(press), "copy");
      QCOMPARE(canvas.scene().compare().shown_difference()->line, canvas.line(502));
      QCOMPARE(canvas.view().visible_scene_rect(), seen);
    }
    canvas.choose(504, "Accept this");
    const QString accepted = "a = 1\n" + filler + "b = 20\n" + filler + "c = 3\n";
    QCOMPARE(canvas.text(), accepted);
    canvas.choose(canvas.right_click(empty), "Accept all");
    QCOMPARE(canvas.text(), canvas.answer_code);
    QTRY_COMPARE(canvas.entries(empty), to_compare);
    canvas.choose(canvas.right_click(empty), "Undo");
    QCOMPARE(canvas.text(), accepted);
  }

  void the_clicked_line_is_deleted_and_not_the_difference_on_show() {
    CanvasWithMenu canvas("a = 1\nb = 2\nc = 3\n");
    canvas.widget.search_bar().open_comparison("d = 4\n");
    canvas.choose(2, "delete");
    QCOMPARE(canvas.text(), "a = 1\nc = 3\n");
    QVERIFY(canvas.scene().in_compare_content());
  }

  void only_text_on_the_clipboard_is_compared() {
    CanvasWithMenu canvas;
    const auto compare = [&canvas] {
      canvas.choose(canvas.right_click({700, 550}), "Compare clipboard");
      return canvas.scene().in_compare_content();
    };
    QGuiApplication::clipboard()->clear();
    QVERIFY(!compare());
    QGuiApplication::clipboard()->setImage(QImage(9, 9, QImage::Format_RGB32));
    QVERIFY(!compare());
    QCOMPARE(canvas.messages, QStringList(2, "There is no text on the clipboard."));
    QGuiApplication::clipboard()->setText("first = 2\n");
    QVERIFY(compare());
  }

  void the_paused_line_stays_marked_when_others_are_found_and_clicked() {
    CanvasWithMenu canvas;
    CanvasScene& scene = canvas.scene();
    scene.breakpoints().show_pause(3);
    scene.navigation().jump_to_pylineno(5);
    QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, {}, canvas.point(1));
    QCOMPARE(scene.navigation().matched_item_need_show, nullptr);
    QCOMPARE(scene.breakpoints().pause_line, canvas.line(3));
  }

  void a_line_that_begins_a_column_stays_in_sight() {
    CanvasWithMenu canvas("def f():\n    a = '" + QString(150, 'x') + "'\n    b = 1\n");
    const double old_x = canvas.line(3)->left();
    canvas.choose(3, "Split code column");
    QVERIFY(canvas.line(3)->left() > old_x + canvas.view().width());
    QVERIFY(canvas.view().is_item_visible(*canvas.line(3)));
  }

  void a_number_typed_in_the_menu_leads_to_the_line() {
    QString long_code;
    for (int i = 1; i <= 1500; ++i) long_code += QString("line = %1\n").arg(i);
    CanvasWithMenu canvas(long_code);
    const auto type = [&canvas](const QString& keys) {
      QMenu* menu = canvas.right_click({700, 550});
      for (const QChar key : keys)
        QTest::keyClick(menu->focusWidget() ? menu->focusWidget() : menu, key.toLatin1());
      return menu;
    };
    QPointer<QMenu> menu = type("12\r");
    QCOMPARE(canvas.scene().navigation().matched_item_need_show, canvas.line(12));
    QVERIFY(!menu->isVisible());
    QTest::keyClicks(&canvas.view(), "the_");
    QCOMPARE(canvas.line(12)->text_find(), u"the_line = 12");
    menu = type("150");  // three digits need no Return
    QTRY_COMPARE(canvas.scene().navigation().matched_item_need_show, canvas.line(150));
    QVERIFY(canvas.view().is_item_visible(*canvas.line(150)));
    QTest::keyClicks(menu->focusWidget(), "0\r");  // late
    QCOMPARE(canvas.scene().navigation().matched_item_need_show, canvas.line(1500));
    QVERIFY(!menu->isVisible());
    type("150");
    QTRY_COMPARE(canvas.scene().navigation().matched_item_need_show, canvas.line(150));
    type("120")->close();  // the user has changed his mind
    QTest::qWait(1700);    // longer than the menu waits for a fourth digit
    QCOMPARE(canvas.scene().navigation().matched_item_need_show, canvas.line(150));

    menu = type("9999\r");
    auto* warning = canvas.widget.findChild<QMessageBox*>();
    QVERIFY(warning);
    QCOMPARE(warning->text(), "Lines in this file: 1500");
    warning->accept();
    QTRY_VERIFY(menu && menu->isVisible());
    menu->close();
    QTest::keyClicks(&canvas.view(), "same_");
    QCOMPARE(canvas.line(150)->text_find(), u"same_line = 150");
  }

  void the_menu_key_asks_for_the_current_line() {
    CanvasWithMenu canvas;
    canvas.scene().edit().enter({canvas.line(1), 0});
    const QMenu* menu = canvas.ask_for_menu(QContextMenuEvent::Keyboard);
    QVERIFY(menu);
    QVERIFY(canvas.texts(menu).contains("Split code column"));
    const QPoint place = canvas.view().viewport()->mapFromGlobal(menu->pos());
    QVERIFY(std::abs(place.y() - canvas.point(1).y()) < 20);
    canvas.scene().posline = nullptr;
    QVERIFY(canvas.ask_for_menu(QContextMenuEvent::Keyboard));
  }

  void results_of_a_search_lead_to_definitions() {
    QCOMPARE(remove_suffix("Sea (class)"), "Sea");
    QCOMPARE(remove_suffix("level(function)"), "level");
    QCOMPARE(remove_suffix(" tide "), " tide ");
    CanvasWithMenu canvas;
    QTemporaryDir folder;
    canvas.scene().pyfile_path = folder.filePath("a.py");
    QVERIFY(write_file(canvas.scene().pyfile_path, code.toUtf8()));
    canvas.widget.menu().show_search_results_menu(canvas.scene().pyfile_path, *canvas.line(5),
                                                  {{"total(function)", {}}, {"x", {"Sea", "Bay"}}});
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    QVERIFY(menu);
    QCOMPARE(menu->actions()[1]->text(), "22: x    /Sea.Bay. ");
    canvas.choose(menu, "21: total");
    QTRY_COMPARE(canvas.scene().navigation().matched_item_need_show,
                 canvas.line(2)->house()->name_line());
  }

  // Commands act on what is marked or selected when the menu opens, and typing goes on afterwards.
  void the_menu_leaves_the_line_in_edit() {
    CanvasWithMenu canvas;
    canvas.scene().edit().enter({canvas.line(3), 4});
    QTest::keyClick(&canvas.view(), Qt::Key_Right, Qt::ShiftModifier);
    QMenu* menu = canvas.ask_for_menu(QContextMenuEvent::Keyboard);
    canvas.choose(menu, "copy");
    QCOMPARE(QGuiApplication::clipboard()->text(), " ");
    QTest::keyClick(&canvas.view(), Qt::Key_X);
    QCOMPARE(canvas.line(3)->text_find(), u"bothx= a");

    canvas.right_click({700, 550})->close();
    QTest::keyClick(&canvas.view(), Qt::Key_Y);
    QCOMPARE(canvas.line(3)->text_find(), u"bothxy= a");
    const auto choose_beside_lines = [&canvas](const QString& entry) {
      canvas.choose(canvas.right_click({700, 550}), entry);
      canvas.widget.activateWindow();  // which a window manager does
      QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    };
    choose_beside_lines("Adjust columns");
    QTest::keyClick(&canvas.view(), Qt::Key_Z);
    QCOMPARE(canvas.line(3)->text_find(), u"bothxyz= a");
    choose_beside_lines("Search");
    QTest::keyClick(canvas.widget.focusWidget(), Qt::Key_Escape);
    QTest::keyClick(&canvas.view(), Qt::Key_A);
    QCOMPARE(canvas.line(3)->text_find(), u"bothxyza= a");
  }
};

const AddTest<CanvasMenuTest> add("canvas_menu_test");
#include "canvas_menu_test.moc"
