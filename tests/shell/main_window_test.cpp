#include "shell/main_window.h"

#include <QAbstractButton>
#include <QDropEvent>
#include <QFileDialog>
#include <QInputDialog>
#include <QLineEdit>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QMessageBox>
#include <QMimeData>
#include <QPushButton>
#include <QTextBrowser>
#include <QWindow>
#include <csignal>

#include "base/files.h"
#include "base/state_file_names.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "canvas/folders/folder_scene.h"
#include "canvas/marks/breakpoints.h"
#include "canvas/marks/traced_lines.h"
#include "canvas/search/scene_navigation.h"
#include "changed_variable.h"
#include "run/console/console_dock.h"
#include "run/console/console_text.h"
#include "run/debugger/debugger_panel.h"
#include "run/debugger/variables_tree.h"
#include "run/project_runner_dock.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/files/folder_select_dialog.h"
#include "shell/look/main_menu_bar.h"
#include "shell/look/toast_label.h"
#include "shell/test_window.h"
#include "test_registry.h"

class MainWindowTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    qputenv("PATH", "/usr/bin:" + qgetenv("PATH"));  // others may be without the debug server
  }

  void a_click_in_the_project_folder_opens_a_file() {
    TestWindow test({{"a.txt", "no code"}, {"b.py", "first = 1\r\n"}, {"c.py", "2\n"}});
    test.start(test.project);
    test.click("b.py");
    QTRY_VERIFY(test.view());  // keys work at once
    QCOMPARE(test.text(), "first = 1\r\n");
    QCOMPARE(test.view()->canvas_scene()->pyfile_path, test.path("b.py"));
    QTest::mouseDClick(test.folders().viewport(), Qt::LeftButton, {}, test.place_of("b.py"));
    QVERIFY(test.view());
  }

  void folders_opened_before_are_offered_at_the_next_start() {
    TestWindow test({{"b.py", "1\n"}});
    test.start(test.project);
    test.click("b.py");
    test.start();
    QTRY_VERIFY(test.window->findChild<FolderSelectDialog*>());
    test.window->findChild<FolderSelectDialog*>()->accept();
    QTRY_VERIFY(test.row("b.py"));
  }

  void a_missing_folder_leads_to_the_default_one() {
    const EmptyHome home;
    TestWindow test;
    const QString folder = QDir::homePath() + "/Desktop/zodi_ruzivov";
    test.start(test.path("nowhere"));
    const auto& rows = test.window->findChild<FolderScene*>()->list0();
    QTRY_VERIFY(!rows.isEmpty());
    QCOMPARE(rows[0]->folder_path, folder);
    QVERIFY(!rows[0]->icon_is_right);
    QCOMPARE(test.question(), "");
  }

  void a_new_file_in_a_closed_folder_is_shown() {
    TestWindow test({{"harbour/tide.py", "a = 1\n"}});
    test.start(test.project);
    QTRY_VERIFY(test.row("harbour"));
    test.choose("harbour", "new file 26");
    test.window->findChild<QInputDialog*>()->accept();
    QTRY_VERIFY(test.row("harbour/new_canvas.py"));
    QTRY_VERIFY(test.text().startsWith("# This is a new file"));
    test.window->activateWindow();  // no window manager does it here
    QTRY_VERIFY(test.view()->canvas_scene()->isActive());
    QTest::keyClicks(test.view(), "a = 1");
    QTRY_COMPARE(test.text(), "a = 1\n");
  }

  void the_first_run_leaves_the_code_in_sight() {
    TestWindow test({{"main.py", "print(1)\n"}});
    test.start(test.project);
    test.click("main.py");
    QTRY_VERIFY(test.view());
    const int width = test.window->width();
    test.press("Run Project 31");
    QTRY_VERIFY(test.console() && test.console()->isVisible());
    QTRY_VERIFY(test.view()->height() > test.window->height() / 4);  // beside tabs and title
    QCOMPARE(test.window->width(), width);
    const int edge = test.window->screen()->availableGeometry().bottom();
    QVERIFY(test.window->frameGeometry().bottom() <= edge);
  }

  void all_can_be_done_without_a_mouse() {
    TestWindow test({{"tide.py", "print(1)\n"}});
    test.start(test.project);
    QTRY_VERIFY(test.row("tide.py"));
    test.window->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(test.window.get()));
    const auto press = [&test](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
      QWidget* menu = QApplication::activePopupWidget();
      QTest::keyClick(menu ? menu : test.window->focusWidget(), key, modifiers);
    };
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Return}) press(key);
    QTRY_VERIFY(test.view());
    press(Qt::Key_End);
    QTest::keyClicks(test.window->focusWidget(), "  # 2");

    press(Qt::Key_R, Qt::AltModifier);
    const auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    QVERIFY(menu);
    while (!menu->activeAction() || menu->activeAction()->text() != "Run File") press(Qt::Key_Down);
    press(Qt::Key_Return);
    QTRY_VERIFY(test.console());
    QTRY_COMPARE(test.console()->toPlainText(), "1\n[Finished, exit code 0]\n");
    QCOMPARE(*read_file(test.path("tide.py")), "print(1)  # 2\n");
    test.window->activateWindow();  // no window manager does it here
    QTRY_COMPARE(QApplication::activeWindow(), test.window.get());
    QTest::keyClicks(test.window->focusWidget(), "3");
    press(Qt::Key_F6);
    QCOMPARE(test.window->focusWidget(), test.console());
    const auto reached = [&](QWidget* widget) {
      for (int count = 0; count < 30 && test.window->focusWidget() != widget; ++count)
        press(Qt::Key_Tab);
      return test.window->focusWidget() == widget;
    };
    QVERIFY(reached(&test.folders()));  // around the window, and the code stays as it is
    QVERIFY(reached(test.console()));
    press(Qt::Key_Escape);
    QTest::keyClicks(test.window->focusWidget(), "4");
    QCOMPARE(test.text(), "print(1)  # 234\n");

    press(Qt::Key_F10, Qt::ShiftModifier);
    QVERIFY(QApplication::activePopupWidget());
    press(Qt::Key_Escape);
    press(Qt::Key_W, Qt::ControlModifier);
    QTRY_COMPARE(test.window->focusWidget(), &test.folders());
    press(Qt::Key_F10);
    QCOMPARE(QApplication::activePopupWidget(), test.window->menuBar()->actions()[0]->menu());
  }

  void what_is_closed_gives_the_keyboard_back() {
    TestWindow test({{"tide.py", "print(1)\n"}});
    const auto close_runner = [&test] {
      QTRY_VERIFY(test.window->findChild<ProjectRunnerDock*>());
      auto* runner = test.window->findChild<ProjectRunnerDock*>();
      runner->show();
      runner->setFocus();
      QVERIFY(runner->isAncestorOf(test.window->focusWidget()));
      runner->close();
    };
    close_runner();
    QCOMPARE(test.window->focusWidget(), &test.folders());
    test.open("tide.py");
    close_runner();
    QVERIFY(test.view());
  }

  void a_chinese_window_is_chinese() {
    TestWindow test({{"tide.py", "print(1)\n"}});
    QVERIFY(write_file(test.folder.filePath("resources/Plenwick_res/language.txt"), "1"));
    test.start(test.project);
    QTRY_VERIFY(test.row("tide.py"));
    for (const char* entry : {"控制台", "调试器"}) test.choose(entry);
    test.choose("tide.py", "重命名 26");
    test.choose("打开文件夹 02");
    QTRY_VERIFY(test.window->findChild<FolderSelectDialog*>());
    emit test.window->findChild<MainMenuBar*>()->run_menu->aboutToShow();
    QStringList texts;
    for (const QAction* action : test.window->findChildren<QAction*>()) texts += action->text();
    for (const QWidget* widget : test.window->findChildren<QWidget*>()) {
      texts += {widget->windowTitle(), widget->toolTip()};
      for (const char* property : {"text", "placeholderText"})
        texts += widget->property(property).toString();
    }
    const QRegularExpression words("[A-Za-z]{2}");
    const QRegularExpression chinese("[\u4e00-\u9fff]");
    texts.removeIf([&](const QString& text) {
      return !text.contains(words) || text.contains(chinese) || text.contains(test.project);
    });
    const QStringList names{"English 01", "Dromble", "tide.py"};
    for (const QString& name : names) texts.removeAll(name);
    QCOMPARE(texts.join(", "), "");
  }

  void the_console_leaves_room_for_the_code() {
    const TestWindow test;
    test.window->resize(1000, 800);
    test.choose("Console");
    QTRY_VERIFY(test.folders().height() < test.window->height() * 2 / 3);
    QVERIFY(test.folders().height() > test.window->height() / 3);
  }

  void an_open_file_follows_its_folder() {
    TestWindow test({{"harbour/tide.py", "a = 1\n"}});
    test.start(test.project);
    test.click("harbour");
    test.click("harbour/tide.py");
    QTRY_VERIFY(test.view());
    QVERIFY(QTest::qWaitForWindowActive(test.window.get()));
    test.type("2");  // on its way to the disk
    test.choose("harbour", "rename 25");
    auto* dialog = test.window->findChild<QInputDialog*>();
    dialog->setTextValue("port");
    dialog->accept();
    QTRY_VERIFY(test.row("port/tide.py"));
    test.window->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(test.window.get()));
    test.type("3");
    QVERIFY(test.window->close());
    QCOMPARE(*read_file(test.path("port/tide.py")), "a = 123\n");
    QVERIFY(!QFileInfo::exists(test.path("harbour")));
  }

  void control_b_leads_to_definitions_in_other_files() {
    TestWindow test({{"harbour.py", "from tide import level\nfrom textwrap import dedent\n"},
                     {"tide.py", QByteArray("\n").repeated(300) + "def level():\n    pass\n"}});
    test.start(test.project);
    for (const char* state : {"closed", "hidden", "open"}) {
      test.click("harbour.py");
      QTRY_VERIFY(test.window->windowTitle().contains("harbour.py"));
      test.press_control_b(1);
      QTRY_VERIFY2(test.view() && test.view()->canvas_scene()->pyfile_path == test.path("tide.py"),
                   state);
      const LinePtr line = test.view()->canvas_scene()->edit().text_cursor()->line;
      QCOMPARE(line->text_find(), u"def level():");
      QVERIFY(test.view()->is_item_visible(*line));
      if (state == QString("closed")) emit test.tabs().tabCloseRequested(1);
    }
    test.click("harbour.py");
    test.press_control_b(2);
    QTRY_VERIFY(test.view()->canvas_scene()->pyfile_path.endsWith("/textwrap.py"));
  }

  void control_b_says_when_there_is_no_definition() {
    const TestWindow test({{"tide.py", "level\n"}});
    test.open("tide.py");
    for (const QString text : {"No definition found.", "没有找到定义。"}) {
      test.press_control_b(1);
      const auto says_it = [&text](const ToastLabel* toast) { return toast->text() == text; };
      QTRY_VERIFY(std::ranges::any_of(
          test.view()->canvas_scene()->canvas_widget()->findChildren<ToastLabel*>(), says_it));
      test.choose("中文 02");
    }
  }

  void a_dropped_python_file_is_opened() {
    const TestWindow test({{"tide.py", "a = 1\n"}, {"wave.py", "b = 2\n"}, {"notes.md", "no"}});
    QVERIFY(!test.drop("notes.md"));
    test.open("tide.py");
    QCOMPARE(test.text(), "a = 1\n");
    test.open("wave.py");  // over a canvas, which would take it
    QCOMPARE(test.text(), "b = 2\n");
  }

  void text_files_come_by_drop_click_and_dialog() {
    TestWindow test({{"notes.txt", "caf\xe9"}});
    test.start(test.project);
    const auto choose_in_dialog = [&test] {
      test.window->findChild<MainMenuBar*>()->open_file_action->trigger();
      auto* dialog = test.window->findChild<QFileDialog*>();
      QVERIFY(dialog->nameFilters().first().contains("(*)"));
      emit dialog->fileSelected(test.path("notes.txt"));
      dialog->close();
    };
    const std::function<void()> ways[] = {[&test] { test.drop("notes.txt"); },
                                          [&test] { test.click("notes.txt"); }, choose_in_dialog};
    for (const auto& open : ways) {
      open();
      QTRY_VERIFY(test.question().contains("notes.txt is no UTF-8 text"));
      test.answer("OK");
      QTRY_VERIFY(!test.box());
    }
  }

  void a_closed_tab_keeps_its_canvas() {
    const TestWindow test({{"tide.py", "a = 1\n"}, {"wave.py", "b = 2\n"}});
    test.open("tide.py");
    QVERIFY(QTest::qWaitForWindowActive(test.window.get()));
    test.type("2");
    test.open("wave.py");
    emit test.tabs().tabCloseRequested(0);
    QCOMPARE(test.tabs().count(), 1);
    QCOMPARE(test.text(), "b = 2\n");
    test.open("tide.py");
    QCOMPARE(test.text(), "a = 12\n");
    test.view()->canvas_scene()->canvas_widget()->undo_action_menu->trigger();
    QCOMPARE(test.text(), "a = 1\n");
  }

  void without_tabs_there_is_no_current_canvas() {
    const TestWindow test({{"tide.py", "a = 1\n"}});
    test.open("tide.py");
    emit test.tabs().tabCloseRequested(0);
    QVERIFY(!test.view());
    QCOMPARE(test.window->windowTitle(), "AI Assistant");
    QVERIFY(test.window->close());
  }

  void says_why_a_file_does_not_open() {
    const TestWindow test({{"latin.py", "caf\xe9 = 1\n"}});
    QVERIFY(test.drop("latin.py"));
    QTRY_VERIFY(test.question().contains("latin.py"));
    QCOMPARE(test.tabs().count(), 0);
    const QString resources = test.folder.filePath("resources");
    QVERIFY(!QFileInfo::exists(json_file_path(resources, test.path("latin.py"))));
  }

  void a_large_file_is_opened_only_after_a_question() {
    const QByteArray large = QByteArray(1'100, '#').append('\n').repeated(10'000);
    const TestWindow test({{"large.py", large}});
    QVERIFY(test.drop("large.py"));
    QTRY_VERIFY(test.question().contains("large.py has 11 MB"));
    test.answer("Cancel");
    QTRY_VERIFY(!test.box());
    QVERIFY(test.drop("large.py"));
    QTRY_VERIFY(test.box());
    QCOMPARE(test.tabs().count(), 0);
    test.answer("Open");
    QTRY_COMPARE_WITH_TIMEOUT(test.tabs().count(), 1, 60'000);
  }

  void what_is_typed_is_on_disk_when_the_window_goes() {
    TestWindow test({{"tide.py", "a = 1\n"}, {"wave.py", "b = 2\n"}});
    for (const bool is_closed : {true, false}) {  // a session can end without closing windows
      test.start();
      test.open("tide.py");
      QVERIFY(QTest::qWaitForWindowActive(test.window.get()));
      test.type("2");
      emit test.tabs().tabCloseRequested(0);
      test.open("wave.py");
      test.window->activateWindow();
      QVERIFY(QTest::qWaitForWindowActive(test.window.get()));
      test.type("3");
      if (is_closed) QVERIFY(test.window->close());
    }
    test.window.reset();
    QCOMPARE(*read_file(test.path("tide.py")), "a = 122\n");
    QCOMPARE(*read_file(test.path("wave.py")), "b = 233\n");
    const QString backup =
        backup_file_path(test.folder.filePath("resources"), test.path("tide.py"));
    QCOMPARE(*read_file(backup), "a = 12\n");
  }

  void an_error_message_leads_to_its_line() {
    TestWindow test({{"main.py", "import deep\ndeep.fail()\n"},
                     {"deep.py", "def fail():\n    x = 1\n    x / 0\n"}});
    test.start(test.project);
    QTRY_VERIFY(test.row("main.py"));
    test.press("Run Project 31");
    QTRY_VERIFY(test.console());
    QTRY_VERIFY(test.console()->toPlainText().endsWith("[Finished, exit code 1]\n"));
    const QTextCursor reference = test.console()->document()->find("deep.py");
    emit test.console()->anchorClicked(reference.charFormat().anchorHref());
    QTRY_COMPARE(test.tabs().count(), 1);
    QTRY_VERIFY(test.view());
    const CanvasScene& scene = *test.view()->canvas_scene();
    const auto line = [&scene] {
      return scene.edit().text_cursor()->line->codelineno_with_comment();
    };
    QCOMPARE(line(), 3);
    QTRY_COMPARE(scene.traced_lines().executed_lines.size(), 3);

    test.choose("deep.py", "rename 26");  // the message still has the old name
    auto* dialog = test.window->findChild<QInputDialog*>();
    dialog->setTextValue("shoal.py");
    dialog->accept();
    QTRY_VERIFY(test.row("shoal.py"));
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(1), 0});
    emit test.console()->anchorClicked(reference.charFormat().anchorHref());
    QTRY_COMPARE(line(), 3);
    QCOMPARE(test.tabs().count(), 1);

    QVERIFY(write_file(test.path("deep.py"), "x = 1\n\nx / 0\n"));  // which a command may run
    emit test.console()->anchorClicked(reference.charFormat().anchorHref());
    QTRY_COMPARE(test.tabs().count(), 2);
  }

  void a_file_opened_after_a_run_shows_which_lines_ran() {
    TestWindow test({{"main.py", "import tide, port\n"},
                     {"tide.py", "a = 1\nif not a:\n    b = 2\n"},
                     {"port.py", "a = 1\n"}});
    test.start(test.project);
    QTRY_VERIFY(test.row("main.py"));
    test.press("Run Project 31");
    QTRY_VERIFY(test.console());
    QTRY_COMPARE(test.console()->toPlainText(), "[Finished, exit code 0]\n");
    QVERIFY(write_file(test.path("port.py"), "b = 2\na = 1\n"));  // the numbers mean others now
    test.open("port.py");
    const CanvasScene& port = *test.view()->canvas_scene();
    test.open("tide.py");
    QTRY_COMPARE(test.view()->canvas_scene()->traced_lines().executed_lines.size(), 2);
    QCOMPARE(port.traced_lines().executed_lines.size(), 0);
  }

  void a_program_is_led_from_line_to_line() {
    const TestWindow test({{"tide.py", "level = [1, 2]\nlevel = level + [3]\nprint(level)\n"}});
    test.open("tide.py");
    test.press("Debug 37");
    DebuggerPanel& panel = *test.window->findChild<DebuggerPanel*>();
    const auto says = [&panel](const char* text) {
      return panel.output_text->toPlainText().contains(text);
    };
    // The first words of the buttons that can do something.
    const auto useful_buttons = [&panel] {
      QStringList names;
      for (const QPushButton* button : panel.findChildren<QPushButton*>())
        if (button->isEnabled()) names += button->text().section(' ', 0, 1);
      return names.join(", ");
    };
    QTRY_VERIFY(says("connected"));
    QCOMPARE(useful_buttons(), "Run Code, Restart Debugging, Exit Debugging");
    CanvasScene& scene = *test.view()->canvas_scene();
    scene.posline = scene.document().get_item_line_by_lineno_in_pyfile(2);
    scene.breakpoints().set_breakpoint();
    test.press("Run Code");
    QTRY_VERIFY(scene.breakpoints().pause_line);
    QCOMPARE(useful_buttons(),
             "Clear All, Send Command, Continue to, Step Over, Step Into, Step Out, "
             "Restart Debugging, Exit Debugging");

    const auto level = [&panel] {
      const auto items = panel.variablesTree->findItems("level", Qt::MatchRecursive);
      return items.isEmpty() ? QString() : items[0]->text(1);
    };
    QTRY_COMPARE(level(), "[1, 2]");
    panel.command_input->setFocus();
    QTest::keyClicks(panel.command_input, "level.append(7)");
    QTest::keyClick(panel.command_input, Qt::Key_Return);
    QTRY_COMPARE(level(), "[1, 2, 7]");
    test.press("Step Over (Don't enter function)");
    QTRY_COMPARE(level(), "[1, 2, 7, 3]");
    QTest::keyClicks(panel.command_input, "level[2:]");  // in place of the last one
    test.press("Send Command");
    QTRY_VERIFY(says("\nlevel[2:]\n[7, 3]\n"));

    panel.output_text->clear();
    test.press("Restart Debugging");
    QTRY_VERIFY(says("connected"));
    test.press("Run Code");
    QTRY_VERIFY(scene.breakpoints().pause_line);
    test.press("Clear All Breakpoints");
    QVERIFY(scene.breakpoints().breakpoint_lines.isEmpty());
    test.press("Continue to Next Breakpoint");
    QTRY_VERIFY(says("[1, 2, 3]"));
    QTRY_COMPARE(useful_buttons(), "Restart Debugging, Exit Debugging");

    panel.output_text->clear();
    test.press("Restart Debugging");
    QTRY_VERIFY(says("connected"));
    panel.close();
    QTRY_VERIFY(says("[Stopped]"));
  }

  void the_canvas_of_the_next_line_comes_to_the_front() {
    TestWindow test({{"moon.py", "def rise():\n    return 1\n"},
                     {"tide.py", "import moon\nmoon.rise()\nmoon.rise()\n"}});
    test.start(test.project);
    test.click("tide.py");
    QTRY_VERIFY(test.view());
    test.press("Debug 37");
    const auto* panel = test.window->findChild<DebuggerPanel*>();
    QTRY_VERIFY(panel->output_text->toPlainText().contains("connected"));
    CanvasScene& scene = *test.view()->canvas_scene();
    scene.posline = scene.document().get_item_line_by_lineno_in_pyfile(2);
    scene.breakpoints().set_breakpoint();
    test.press("Run Code");
    const auto pause = [&test] {
      for (const CanvasScene* each : test.window->findChildren<CanvasScene*>())
        if (const LinePtr& line = each->breakpoints().pause_line)
          return test.tabs().tabText(test.tabs().currentIndex()) + ':' +
                 QString::number(line->codelineno_with_comment());
      return QString();
    };
    for (int round = 0; round < 2; ++round) {
      const QString line = "tide.py:" + QString::number(2 + round);
      QTRY_COMPARE(pause(), line);
      round == 0 ? panel->command_input->setFocus() : scene.views().first()->setFocus();
      test.press("Step Into (Enter function)");
      QTRY_COMPARE(pause(), "moon.py:2");
      QTest::keyClicks(test.window->focusWidget(), "7");  // but not in the code
      QCOMPARE(panel->command_input->text(), "7");
      for (const CanvasScene* each : test.window->findChildren<CanvasScene*>())
        QVERIFY(!each->document().text().contains('7'));
      test.press("Step Out of Function");
      QTRY_COMPARE(pause(), line);
      test.press("Step Over (Don't enter function)");
    }
  }

  void who_types_is_not_led_to_the_next_line() {
    TestWindow test({{"moon.py", QByteArray(200, '\n') + "import tide\nlevel = tide.rise()\n"},
                     {"sun.py", "import moon\n"},
                     {"tide.py", "def rise():\n    input()\n    return 1\n"}});
    test.start(test.project);
    test.window->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(test.window.get()));
    test.click("sun.py");
    QTRY_VERIFY(test.view());
    test.press("Debug 37");
    const auto* panel = test.window->findChild<DebuggerPanel*>();
    QTRY_VERIFY(panel->output_text->toPlainText().contains("connected"));
    test.click("tide.py");
    QTRY_VERIFY(test.text().startsWith("def rise"));
    Breakpoints& tide = test.view()->canvas_scene()->breakpoints();
    test.view()->canvas_scene()->posline =
        test.view()->canvas_scene()->document().get_item_line_by_lineno_in_pyfile(2);
    tide.set_breakpoint();
    test.press("Run Code");
    QTRY_VERIFY(tide.pause_line);
    test.press("Step Out of Function");
    test.type("7", 3);
    QTest::keyClick(panel->command_input, Qt::Key_Return);  // what the program waits for
    QTRY_VERIFY(test.window->findChild<ToastLabel*>());
    QCOMPARE(test.window->findChild<ToastLabel*>()->text(),
             "The program waits in moon.py, line 202");
    QTest::keyClicks(test.window->focusWidget(), "8");
    QVERIFY(test.text().endsWith("return 178\n"));

    QCOMPARE(test.tabs().tabText(2), "moon.py");
    test.tabs().setCurrentIndex(2);
    QTRY_VERIFY(
        test.view()->is_item_visible(*test.view()->canvas_scene()->breakpoints().pause_line));
  }

  void docks_in_one_place_each_have_their_height() {
    const TestWindow test({{"tide.py", "a = 1\n"}});
    test.window->resize(1000, 800);
    test.open("tide.py");
    QTRY_VERIFY(test.tabs().height() > 0);
    auto* runner = test.window->findChild<ProjectRunnerDock*>();
    const int height = runner->height();
    const int code_height = test.view()->height();
    for (int round = 0; round < 2; ++round) {
      test.press("Debug 37");
      auto* debugger = test.window->findChild<DebuggerPanel*>();
      QTRY_VERIFY(!debugger->visibleRegion().isEmpty());
      QTRY_VERIFY(debugger->height() > 800 / 4);
      const int debugger_height = debugger->height();
      test.choose("Console");
      QTRY_VERIFY(test.view()->height() < code_height / 2);
      QTRY_VERIFY(qAbs(debugger->height() - debugger_height) < 50);
      test.choose("Console");
      QTRY_VERIFY(test.view()->height() > code_height / 2);
      QVERIFY(qAbs(debugger->height() - debugger_height) < 50);  // the tabs may have come up late
      auto* dock_tabs = test.window->findChild<QTabBar*>(QString(), Qt::FindDirectChildrenOnly);
      QTest::mouseClick(dock_tabs, Qt::LeftButton, {}, dock_tabs->tabRect(0).center());
      QTRY_COMPARE(runner->height(), height);
      QTRY_VERIFY(test.view()->height() > code_height - 50);  // there are tabs now
      test.press("Exit Debugging");
    }
    test.window->findChild<DebuggerPanel*>()->close();
    QTRY_COMPARE(test.view()->height(), code_height);
  }

  void the_debugger_can_always_be_brought_to_the_front() {
    const TestWindow test({{"tide.py", "a = 1\n"}});
    test.window->resize(1280, 975);
    test.open("tide.py");
    QWidget* code = test.view();
    test.press("Debug 37");
    auto* debugger = test.window->findChild<DebuggerPanel*>();
    const auto* runner = test.window->findChild<ProjectRunnerDock*>();
    const auto& menu_bar = *test.window->findChild<MainMenuBar*>();
    const auto choose_in_view_menu = [&menu_bar](QAction* entry) {
      emit menu_bar.view_menu->aboutToShow();
      entry->trigger();
    };
    // Whatever lies at the place of the tab gets the click.
    const auto click_on_tab = [&test] {
      for (const QTabBar* tabs : test.window->findChildren<QTabBar*>())
        for (int i = 0; i < tabs->count(); ++i) {
          if (tabs->tabText(i) != "Debugger") continue;
          const QPoint place = tabs->mapTo(test.window.get(), tabs->tabRect(i).center());
          QWidget* there = test.window->childAt(place);
          QTest::mouseClick(there, Qt::LeftButton, {}, there->mapFrom(test.window.get(), place));
        }
    };
    const auto is_in_sight = [](const QWidget* dock) { return !dock->visibleRegion().isEmpty(); };
    QTRY_VERIFY(is_in_sight(debugger));
    choose_in_view_menu(menu_bar.runner_action);
    QTRY_VERIFY(is_in_sight(runner));
    test.press("Run File");  // the console comes up for the first time
    QTRY_VERIFY(test.window->findChild<ConsoleOutputDock*>()->isVisible());
    const std::function<void()> ways[] = {click_on_tab,
                                          [&] { choose_in_view_menu(menu_bar.debugger_action); },
                                          [&] { test.press("Debug 37"); },
                                          [&] {
                                            debugger->setFloating(true);
                                            debugger->setFloating(false);
                                          }};
    for (const auto& bring_to_front : ways) {
      QVERIFY(!is_in_sight(debugger));
      bring_to_front();
      QTRY_VERIFY(is_in_sight(debugger));
      code->setFocus();
      test.choose("Next Pane");
      QVERIFY(is_in_sight(debugger));
      choose_in_view_menu(menu_bar.runner_action);
      QTRY_VERIFY(is_in_sight(runner));
    }
    test.choose("Console");
    test.window->findChild<ConsoleOutputDock*>()->search_line_edit->setFocus();
    test.press("Debug 37");  // the console gives way, and the keyboard goes on in the debugger
    QCOMPARE(test.window->focusWidget(), debugger->command_input);
  }

  void the_window_takes_along_all_that_it_has_started() {
    TestWindow test({{"main.py",
                      "import os, signal, subprocess, time\n"
                      "signal.signal(signal.SIGTERM, signal.SIG_IGN)\n"
                      "print(os.getpid(), subprocess.Popen(['sleep', '100']).pid)\n"
                      "time.sleep(100)\n"}});
    test.start(test.project);
    test.click("main.py");
    QTRY_VERIFY(test.view());
    test.press("Debug 37");
    const QTextBrowser& debugged = *test.window->findChild<DebuggerPanel*>()->output_text;
    QTRY_VERIFY(debugged.toPlainText().contains("connected"));
    test.press("Run Code");
    test.press("Run Project 31");
    QTRY_VERIFY(test.window->findChild<ConsoleOutputDock*>());
    const QTextBrowser& console = *test.window->findChild<ConsoleOutputDock*>()->console_output;
    QList<int> all;
    for (const QTextBrowser* output : {&debugged, &console}) {
      const QRegularExpression numbers("\\b(\\d+) (\\d+)\\n");
      QTRY_VERIFY(output->toPlainText().contains(numbers));
      const QRegularExpressionMatch processes = numbers.match(output->toPlainText());
      all += {processes.captured(1).toInt(), processes.captured(2).toInt()};
    }
    QVERIFY(test.window->close());
    for (const int process : all) QTRY_VERIFY(::kill(process, 0) != 0);
  }

  void unsaved_text_is_given_up_only_when_the_user_says_so() {
    const TestWindow test({{"tide.py", "a = 1\n"}});
    test.open("tide.py");
    QVERIFY(QTest::qWaitForWindowActive(test.window.get()));
    test.type("2");
    const QString aside = test.folder.filePath("aside");
    QVERIFY(QDir().rename(test.project, aside));

    QVERIFY(!test.window->close());
    QVERIFY(test.question().contains(test.path("tide.py")));
    test.answer("Cancel");
    QTRY_VERIFY(!test.box());
    QVERIFY(test.window->isVisible());
    test.window->activateWindow();                      // no window manager does it here
    QTest::keyClicks(test.window->focusWidget(), "3");  // the line has stayed in edit
    QCOMPARE(test.text(), "a = 123\n");

    QVERIFY(!test.window->close());
    test.answer("Close");
    QVERIFY(!test.window->isVisible());
  }

  void text_that_cannot_be_saved_is_put_aside_when_nobody_can_be_asked() {
    TestWindow test({{"tide.py", "a = 1\n"}, {"wave.py", "b = 1\n"}, {"notes.txt", "c"}});
    test.start(test.project);
    test.click("notes.txt");
    const auto notes = [&test]() -> CanvasView* {
      const auto* dock = test.window->findChild<QDockWidget*>("AiArea");
      return dock && dock->windowTitle().endsWith("notes.txt") ? dock->findChild<CanvasView*>()
                                                               : nullptr;
    };
    QTRY_VERIFY(notes());
    notes()->setFocus();
    test.type("2");
    for (const QString name : {"wave.py", "tide.py"}) {
      test.open(name);
      QVERIFY(QTest::qWaitForWindowActive(test.window.get()));
      test.type("2");
    }
    QVERIFY(write_file(test.path("tide.py"), "foreign\n"));
    QSignalSpy closed(test.window.get(), &MainWindow::closed);
    test.window->close_unasked();
    QCOMPARE(closed.count(), 1);
    QCOMPARE(*read_file(test.path("wave.py")), "b = 12\n");
    QCOMPARE(*read_file(test.path("tide.py")), "foreign\n");
    const QDir copies(test.folder.filePath("resources/Plenwick_backup"));
    QList<QByteArray> aside;
    for (const QFileInfo& file : copies.entryInfoList({"*.unsaved-*.py"}, QDir::Files))
      aside += *read_file(file.filePath());
    std::ranges::sort(aside);
    QCOMPARE(aside, QList<QByteArray>({"a = 12\n", "c2"}));
    QCOMPARE(*read_file(test.path("notes.txt")), "c");  // saved only when the user wants it
  }
};

const AddTest<MainWindowTest> add("main_window_test");
#include "main_window_test.moc"
