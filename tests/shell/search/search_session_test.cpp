#include "shell/search/search_session.h"

#include <QLabel>
#include <QLineEdit>
#include <QMainWindow>
#include <QSplitter>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/marks/syntax_tips.h"
#include "canvas/search/scene_navigation.h"
#include "shell/ai/ai_area.h"
#include "shell/assist_area.h"
#include "shell/bottom_docks.h"
#include "shell/canvas_services.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/files/project_files.h"
#include "shell/look/main_menu_bar.h"
#include "shell/look/messenger.h"
#include "shell/look/name_dialog.h"
#include "shell/look/toast_label.h"
#include "shell/search/canvas_search_window.h"
#include "shell/search/line_jump_window.h"
#include "shell/search/search_canvas_view.h"
#include "shell/search/search_result_list.h"
#include "shell/voice/voice_area.h"
#include "test_registry.h"

namespace {

struct NobodySpeaks : VoiceWindow {
  VoiceLineEdit& zimu_input_edit() override { qFatal("somebody does"); }
};

// A project in which some files are open.
struct TestProject {
  explicit TestProject(const QMap<QString, QString>& files) {
    area.resize(800, 600);
    area.show();
    window.show();
    for (const auto& [name, text] : files.asKeyValueRange()) {
      CanvasWidget* canvas = registry.create_new_canvas(false);
      canvas->canvas_scene()->create_canvas_scene_content_from_py(text);
      canvas->widget_file_path = "/project/" + name;
      canvas->setWindowTitle(name);
    }
  }

  CanvasScene& scene(const QString& name) const {
    return *registry.canvas_of_file("/project/" + name)->canvas_scene();
  }
  // None until it is wanted first.
  static CanvasSearchWindow* search_window() {
    for (QWidget* each : QApplication::topLevelWidgets())
      if (auto* found = qobject_cast<CanvasSearchWindow*>(each)) return found;
    return nullptr;
  }
  static void search(const QString& text) {
    search_window()->search_line->setText(text);
    QTest::keyClick(search_window()->search_line, Qt::Key_Return);
  }
  static QString rows() {
    const SearchResultList& list = *search_window()->result_list_widget;
    QStringList texts;
    for (int row = 0; row < list.count(); ++row) texts += list.item(row)->text().trimmed();
    return texts.join('|');
  }
  static void click(int row) {
    const SearchResultList& list = *search_window()->result_list_widget;
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {},
                      list.visualItemRect(list.item(row)).center());
  }
  // As a mouse does it: the first of the two clicks counts, too.
  static void double_click(int row) {
    const SearchResultList& list = *search_window()->result_list_widget;
    const QPoint place = list.visualItemRect(list.item(row)).center();
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, place);
    QTest::mouseDClick(list.viewport(), Qt::LeftButton, {}, place);
  }
  static QString toast() {
    const auto* toast = search_window()->search_canvas_view->findChild<ToastLabel*>();
    return toast ? toast->text() : QString();
  }

  QMainWindow window;
  CanvasServices host{{},
                      window,
                      messenger,
                      {project_files, registry, session, line_jumps, docks, voice, assist, ai}};
  Messenger messenger{window, host.state};
  MainMenuBar menu_bar{host.state};
  QSplitter panes;
  NobodySpeaks spoken_window;
  VoiceArea voice{window, panes, menu_bar, host, spoken_window};
  AssistArea assist{host, messenger, window};
  NameDialog name_dialog{window, host.state};
  AiArea ai{window, menu_bar, host, messenger, name_dialog, {}};
  CanvasMdiArea area{"empty"};
  FileTabBar tabs;
  CanvasRegistry registry{host, area, tabs};
  ProjectFiles project_files{host, messenger, registry};
  SearchSession session{host, registry};
  LineJumpWindows line_jumps;
  BottomDocks docks{window, menu_bar, host};
};

}  // namespace

class SearchSessionTest : public QObject {
  Q_OBJECT
 private slots:
  void finds_lines_in_the_open_files_of_a_folder() {
    TestProject project({{"a.py", "tide = 1\n"},
                         {"sea/b.py", "def tide():\n    pass\n"},
                         {"sea/lib/c.py", "tide = 3\n"},
                         {"seals.py", "tide = 4\n"}});
    QVERIFY(!TestProject::search_window());
    const std::pair<QString, QString> cases[] = {
        {"/project", "a.py:|tide = 1|sea/b.py:|def tide():|seals.py:|tide = 4"},
        {"/project/sea", "sea/b.py:|def tide():"},
        {"/project/sea/lib", "sea/lib/c.py:|tide = 3"},
        {"/project/harbour", ""}};
    for (const auto& [folder, found] : cases) {
      project.session.open_search_window(folder);
      QVERIFY(QTest::qWaitForWindowActive(TestProject::search_window()));
      TestProject::search("tide");
      QCOMPARE(TestProject::rows(), found);
      QCOMPARE(TestProject::search_window()->windowTitle(),
               "Fuzzy Search: open files in " + QFileInfo(folder).fileName());
    }
    QCOMPARE(TestProject::search_window()->result_count->text(),
             "0 results in open files in harbour");
    project.session.open_search_window_for_widget(project.scene("a.py").canvas_widget());
    QCOMPARE(TestProject::rows(), "a.py:|tide = 1");  // the text is still there
    TestProject::search(" ");
    QCOMPARE(TestProject::rows(), "");
  }

  void a_click_shows_the_line_and_a_double_click_goes_there() {
    TestProject project({{"a.py", QString("\n").repeated(300) + "tide = 1\n"}, {"b.py", "b\n"}});
    const CanvasScene& there = project.scene("a.py");
    const LinePtr line = there.document().get_item_line_by_lineno_in_pyfile(301);
    project.session.open_search_window("/project");
    TestProject::search("tide");
    TestProject::click(0);  // the title
    QCOMPARE(TestProject::search_window()->search_canvas_view->scene(), nullptr);
    TestProject::click(1);
    QCOMPARE(TestProject::search_window()->search_canvas_view->scene(), &there);
    QVERIFY(!there.first_canvas_view()->is_item_visible(*line));
    TestProject::search("= 1");
    QCOMPARE(TestProject::search_window()->search_canvas_view->scene(), nullptr);
    project.registry.hide_canvas(*there.canvas_widget());
    TestProject::double_click(1);
    QVERIFY(!TestProject::search_window()->isVisible());
    QTRY_VERIFY(project.window.isActiveWindow());
    QCOMPARE(project.registry.get_active_canvas_widget(), there.canvas_widget());
    QVERIFY(there.first_canvas_view()->is_item_visible(*line));
    project.scene("a.py").navigation().jump_to_past_edit_line();  // back to where the search began
    QCOMPARE(project.registry.get_active_canvas_widget(), project.scene("b.py").canvas_widget());
  }

  void results_can_be_chosen_with_the_keyboard() {
    TestProject project({{"a.py", "tide = 1\n"}, {"b.py", "b\ndef f():\n    tide = 2\n"}});
    project.session.open_search_window("/project");
    CanvasSearchWindow& window = *TestProject::search_window();
    QTRY_COMPARE(QApplication::activeWindow(), &window);
    const auto press = [&window](Qt::Key key) { QTest::keyClick(window.windowHandle(), key); };
    QTest::keyClicks(window.search_line, "tide");
    press(Qt::Key_Down);
    QCOMPARE(window.result_list_widget->currentItem()->text().trimmed(), "tide = 1");
    press(Qt::Key_Down);  // not to the title
    QCOMPARE(window.result_list_widget->currentItem()->text().trimmed(), "tide = 2");
    CanvasScene& there = project.scene("b.py");
    QCOMPARE(window.search_canvas_view->scene(), &there);
    press(Qt::Key_Return);
    QVERIFY(!window.isVisible());
    project.area.activateWindow();
    QTRY_COMPARE(QApplication::activeWindow(), &project.area);
    QTest::keyClicks(there.first_canvas_view(), "low_");
    QCOMPARE(there.document().text(), "b\ndef f():\n    low_tide = 2\n");
    project.session.open_search_window("/project");
    QTRY_COMPARE(QApplication::activeWindow(), &window);
    press(Qt::Key_Escape);
    QVERIFY(!window.isVisible());
  }

  void commands_in_the_preview_are_answered_where_the_user_looks() {
    TestProject project({{"a.py", "def tide():\n    pass\n"}, {"b.py", "b\n"}});
    project.session.open_search_window("/project");
    CanvasSearchWindow& window = *TestProject::search_window();
    TestProject::search("pass");
    TestProject::click(1);
    QVERIFY(QTest::qWaitForWindowActive(&window));
    CanvasScene& scene = project.scene("a.py");
    scene.set_posline(scene.navigation().matched_item_need_show);
    scene.navigation().show_users_of_pos_func();
    QCOMPARE(window.findChild<ToastLabel*>()->text(), "No usages of tide in the open files.");
    project.host.show_hidden_canvas(scene.canvas_widget());
    QVERIFY(!window.isVisible());
    QTRY_VERIFY(project.window.isActiveWindow());
  }

  void a_line_that_is_gone_is_no_way_to_go() {
    TestProject project({{"a.py", "tide\nhigh tide\n"}, {"b.py", "tide"}});
    project.session.open_search_window("/project");
    TestProject::search("tide");
    QCOMPARE(TestProject::rows(), "a.py:|tide|high tide|b.py:|tide");
    CanvasScene& scene = project.scene("a.py");
    scene.undo().record(SceneUndo::Kind::change_items_all_scope, [&scene] {
      scene.document().take_line(scene.document().get_item_line_by_lineno_in_pyfile(1));
    });
    delete project.scene("b.py").canvas_widget()->sub_window;
    const std::pair<int, QString> cases[] = {
        {1, "Code line pos changed or deleted yet.!."},
        {4, "canvas_scene has been deleted, please search again"}};
    for (const auto& [row, message] : cases) {
      TestProject::double_click(row);
      QCOMPARE(TestProject::toast(), message);
      QVERIFY(TestProject::search_window()->isVisible());
      qDeleteAll(TestProject::search_window()->search_canvas_view->findChildren<ToastLabel*>());
    }
    TestProject::search("tide");
    QCOMPARE(TestProject::rows(), "a.py:|high tide");
    QCOMPARE(TestProject::toast(), "tip: canvas_widget had been deleted");
  }

  void lines_found_by_others_are_listed() {
    TestProject project({{"a.py", "def tide():\n    level\n"}, {"b.py", "tide\n"}});
    CanvasScene& scene = project.scene("a.py");
    for (const int number : {2, 1})
      scene.add_line_to_past_line_list(scene.document().get_item_line_by_lineno_in_pyfile(number));
    project.session.show_past_edit_lines();
    const CanvasSearchWindow& window = *TestProject::search_window();
    QCOMPARE(window.windowTitle(), "Edit history");
    QCOMPARE(TestProject::rows(), "a.py:|level|def tide():");
    QCOMPARE(window.result_list_widget->item(1)->text(), QString(12, ' ') + "level");
    TestProject::double_click(1);
    QCOMPARE(scene.navigation().matched_item_need_show->text_find(), u"level");
    project.host.past_line_list.clear();
    project.session.show_past_edit_lines();
    QCOMPARE(TestProject::rows(), "");
    TestProject::search("tide");  // in all open files
    QCOMPARE(TestProject::rows(), "a.py:|def tide():|b.py:|tide");
    QCOMPARE(window.windowTitle(), "Fuzzy Search: all open files");
    project.session.show_past_edit_lines();
    QCOMPARE(TestProject::search_window()->search_line->text(), "");
  }

  void tips_are_listed_and_lead_to_their_lines() {
    TestProject project({{"a.py", "tide\n\nsea\n"}, {"b.py", "tide\n"}});
    CanvasScene& scene = project.scene("a.py");
    scene.pyfile_path = scene.canvas_widget()->widget_file_path;
    const auto set_tips = [&scene](const QList<SyntaxTip>& tips) {
      scene.syntax_tips().set_tips(SyntaxTips::Check::Pylint, tips);
    };
    set_tips({{3, true, "No sea"}, {1, false, "No <b>tide"}});
    scene.syntax_tips().show_tips_of_syntax();
    const CanvasSearchWindow& window = *TestProject::search_window();
    QCOMPARE(window.windowTitle(), "Tips: a.py");
    QCOMPARE(TestProject::rows(), "a.py:|No <b>tide|No sea");
    QCOMPARE(window.result_count->text(), "1 error, 1 tip");
    const auto chosen = [&window] {
      const QListWidgetItem* row = window.result_list_widget->currentItem();
      return row ? row->text() : "none";
    };
    QCOMPARE(chosen(), "No sea");  // the error, which may stand far below
    QTest::keyClick(window.search_line, Qt::Key_Down);
    QCOMPARE(chosen(), "No sea");
    QCOMPARE(window.search_canvas_view->scene(), &scene);
    QTest::keyClick(window.search_line, Qt::Key_Return);
    QVERIFY(!window.isVisible());
    QCOMPARE(scene.navigation().matched_item_need_show->text_find(), u"sea");

    scene.syntax_tips().show_tips_of_syntax();
    TestProject::click(1);
    TestProject::click(2);
    QCOMPARE(scene.navigation().matched_item_need_show->text_find(), u"sea");
    project.window.activateWindow();
    QTRY_VERIFY(project.window.isActiveWindow());
    const auto add_line = [&scene] {
      scene.undo().record(SceneUndo::Kind::change_items_all_scope, [&scene] {
        scene.document().insert_line(0, std::make_shared<CodeLine>("new"));
      });
    };
    add_line();
    set_tips({{1, false, "New"}, {2, false, "No tide"}, {4, true, "No sea"}});
    QCOMPARE(TestProject::rows(), "a.py:|New|No tide|No sea");
    QCOMPARE(chosen(), "No sea");
    set_tips({{1, false, "New"}, {2, false, "No tide"}});
    QCOMPARE(chosen(), "No tide");
    QVERIFY(project.window.isActiveWindow());

    add_line();
    TestProject::double_click(2);
    QVERIFY(!window.isVisible());
    QCOMPARE(scene.navigation().matched_item_need_show->place(), 2);
    set_tips({});
    QVERIFY(!window.isVisible());
    scene.syntax_tips().show_tips_of_syntax();
    QCOMPARE(TestProject::rows(), "No tips.");
    QCOMPARE(window.search_canvas_view->scene(), nullptr);

    TestProject::search("tide");
    set_tips({{1, false, "New"}});
    QCOMPARE(TestProject::rows(), "a.py:|tide|b.py:|tide");
  }

  void the_list_of_tips_says_what_is_not_looked_for() {
    TestProject project({{"a.py", "tide\n"}});
    CanvasScene& scene = project.scene("a.py");
    project.session.show_tips_of_syntax(scene, ui_text("pylint is missing.", ""));
    const QLabel& note = *TestProject::search_window()->note;
    QVERIFY(note.isVisible());
    QCOMPARE(note.text(), "pylint is missing.");
    project.session.tips_changed(scene, std::nullopt);
    QVERIFY(!note.isVisible());
    project.session.tips_changed(scene, ui_text("pylint is missing.", ""));
    TestProject::search("tide");
    QVERIFY(!note.isVisible());
  }

  void usages_stand_at_the_left_below_the_name_of_their_function() {
    TestProject project({{"a.py", "class Sea:\n    def tide(self):\n        self.tide()\n"}});
    CanvasScene& scene = project.scene("a.py");
    scene.set_posline(scene.document().get_item_line_by_lineno_in_pyfile(3));
    scene.navigation().show_users_of_pos_func();
    QCOMPARE(TestProject::search_window()->windowTitle(), "Usages of tide in the open files");
    QCOMPARE(TestProject::search_window()->result_list_widget->item(1)->text(), "    self.tide()");
  }
};

const AddTest<SearchSessionTest> add("search_session_test");
#include "search_session_test.moc"
