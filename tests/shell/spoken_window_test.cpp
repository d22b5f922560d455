#include "shell/spoken_window.h"

#include <QInputDialog>
#include <QMenu>

#include "canvas/canvas_widget.h"
#include "canvas/search/command_line_edit.h"
#include "canvas/search/scene_search_bar.h"
#include "run/console/console_dock.h"
#include "shell/files/tool_panel.h"
#include "shell/look/main_menu_bar.h"
#include "shell/look/messenger.h"
#include "shell/search/canvas_search_window.h"
#include "shell/search/search_result_list.h"
#include "shell/test_window.h"
#include "test_registry.h"
#include "voice/fields/voice_line_edit.h"
#include "voice/voice_session.h"

namespace {

// Somebody who speaks, with two files open.
struct SpokenTo : TestWindow {
  SpokenTo() : TestWindow({{"boat.py", "boat = 1\nboat = 2\n"}, {"main.py", "print(6 * 7)\n"}}) {
    start(project);
    window->resize(1200, 800);
    window->activateWindow();
    if (!QTest::qWaitForWindowActive(window.get())) qFatal("no active window");
    for (const char* name : {"boat.py", "main.py"}) {
      click(name);
      QTRY_VERIFY(view() && text().toUtf8() == *read_file(path(name)));
    }
    session().take("ready@@**");
  }
  SpokenWindow* operator->() const { return window->findChild<SpokenWindow*>(); }
  CanvasHost& host() const { return window->findChild<FolderScene*>()->main_window(); }
  VoiceSession& session() const { return static_cast<VoiceSession&>(host().voice_input()); }
  VoiceStage stage() const { return session().stages.voice_stage(); }
  void begin(VoiceStage stage) const { session().stages.change_voice_stage_and_label_show(stage); }
  void write(const QString& word) const { session().intake.insert_text_edit_2(word); }

  MainMenuBar& menu_bar() const { return *window->findChild<MainMenuBar*>(); }
  QString titles() const {
    return menu_bar().file_menu->title() + '|' + menu_bar().language_menu->title();
  }
  QString tab_texts() const {
    QStringList texts;
    for (int index = 0; index < tabs().count(); ++index) texts += tabs().tabText(index);
    return texts.join('|');
  }
  QInputDialog* dialog() const { return window->findChild<QInputDialog*>(); }
  VoiceLineEdit& field() const { return window->findChild<SpokenWindow*>()->zimu_input_edit(); }
  // Over the field, while a name is asked for.
  QString name_in_field() const {
    const auto* name = field().findChild<QTextEdit*>();
    return name ? name->toPlainText() : "no name";
  }
};

}  // namespace

class SpokenWindowTest : public QObject {
  Q_OBJECT
 private slots:
  void menus_open_and_close_by_voice_and_hand() {
    const SpokenTo user;
    const MainMenuBar& bar = user.menu_bar();
    const std::pair<int, QMenu*> menus[] = {
        {97, bar.display_modes_menu}, {98, bar.language_menu}, {99, bar.file_menu}};
    for (const auto& [number, menu] : menus) {  // each with the one before still open
      QVERIFY(user->open_menu(number));
      QCOMPARE(QApplication::activePopupWidget(), menu);
      QVERIFY(user->in_showing_menu());
    }
    QTest::keyClick(bar.file_menu, Qt::Key_Escape);
    QVERIFY(!user->in_showing_menu());
    QVERIFY(!user->chuli_sub_mingling_in_caidan(5));
    user.write("x");
    QCOMPARE(user.text(), "x print(6 * 7)\n");
    QVERIFY(!user->open_menu(96));

    QTest::mouseClick(&user.menu_bar(), Qt::LeftButton, {},
                      bar.actionGeometry(bar.view_menu->menuAction()).center());
    QVERIFY(user->in_showing_menu());
    QVERIFY(user->hide_caidan_sub_items());
    QVERIFY(!user->in_showing_menu() && !user->hide_caidan_sub_items());

    user->open_menu(99);
    QVERIFY(user->show_tab(72) && !user->in_showing_menu());
    user.begin(VoiceStage::Menu);
    user->open_menu(99);
    user.session().take("点击");
    QVERIFY(!QApplication::activePopupWidget());
    QVERIFY(user->choose_folder_row(2) && user->show_folder_menu());
    QVERIFY(!user->in_showing_menu());
    QVERIFY(user->hide_caidan_sub_items());
    QVERIFY(!QApplication::activePopupWidget());
  }

  void an_entry_has_the_number_of_its_place() {
    const SpokenTo user;
    const bool vibe_coding = user.host().state.vibe_coding;
    user->open_menu(97);
    QVERIFY(!user->menu_has_numbers() && !user->chuli_sub_mingling_in_caidan(1));
    QVERIFY(user.host().state.vibe_coding == vibe_coding && !user->in_showing_menu());
    user->open_menu(98);
    QVERIFY(user->menu_has_numbers() && user->chuli_sub_mingling_in_caidan(2));
    QCOMPARE(user.host().state.language, Language::Chinese);
    user->open_menu(99);
    QVERIFY(user->chuli_sub_mingling_in_caidan(1));
    QVERIFY(user.dialog() && !user->in_showing_menu());
    QVERIFY(user->click_cancel_button());
    user->open_menu(99);
    QVERIFY(user->chuli_sub_mingling_in_caidan(5));
    QVERIFY(!user.window->isVisible());
  }

  void numbers_are_there_while_they_can_be_said() {
    SpokenTo user;
    const QString plain_titles = user.titles();
    QCOMPARE(user.tab_texts(), "boat.py|main.py");
    user.begin(VoiceStage::Menu);
    QCOMPARE(user.titles(), "文件(99)|语言(98)");
    QCOMPARE(user.tab_texts(), "boat.py (71)|main.py (72)");
    QVERIFY(write_file(user.path("new.py"), ""));
    user.open("new.py");  // leads back to the code
    QTRY_COMPARE(user.stage(), VoiceStage::Code);
    QCOMPARE(user.titles(), plain_titles);
    QCOMPARE(user.tab_texts(), "boat.py|main.py|new.py");

    user.begin(VoiceStage::Menu);
    emit user.tabs().tabCloseRequested(0);
    QCOMPARE(user.tab_texts(), "main.py (71)|new.py (72)");
    user.tabs().moveTab(0, 1);
    QCOMPARE(user.tab_texts(), "new.py (71)|main.py (72)");
    QVERIFY(user->show_tab(72) && !user->show_tab(73) && !user->show_tab(70));
    QTest::keyClicks(user.window->focusWidget(), "x");
    QVERIFY(user.text().startsWith("xprint"));
    QTRY_COMPARE(user.stage(), VoiceStage::Code);

    user.begin(VoiceStage::Menu);
    user.session().end();
    QCOMPARE(user.titles() + user.tab_texts(), plain_titles + "new.py|main.py");
  }

  void a_name_is_dictated() {
    const SpokenTo user;
    VoiceLineEdit& field = user.field();
    field.edit_by_voice([&] { field.insertPlainText("kept"); });
    field.edit_by_voice([&] { field.insertPlainText(" text"); });
    QVERIFY(!user->asks());
    user.choose("New File 01");
    QVERIFY(user->asks());
    QCOMPARE(user.name_in_field(), "new_canvas.py");
    for (const char* word : {"tide", "table"}) user->take_name(word);
    QCOMPARE(user.dialog()->textValue(), "tide_table.py");
    QTest::keyClicks(user.dialog()->findChild<QLineEdit*>(), "s_");
    user->take_name("2");
    QCOMPARE(user.dialog()->textValue(), "tide_tables_2.py");
    QCOMPARE(user.name_in_field(), "tide_tables_2.py");
    QVERIFY(user->click_ok_button());
    QVERIFY(!user->asks());
    QTRY_COMPARE(user.text(), "# This is a new file\n");
    QVERIFY(QFileInfo::exists(user.path("tide_tables_2.py")));
    QCOMPARE(user.name_in_field(), "no name");
    QCOMPARE(field.toPlainText(), "kept text");
    field.undo();
    QCOMPARE(field.toPlainText(), "kept");
  }

  void questions_are_answered() {
    const SpokenTo user;
    for (const bool is_sure : {false, true}) {
      user.choose("boat.py", "delete 25");
      QVERIFY(user->asks() && !user->asks_name());
      QCOMPARE(user.session().numbered(), VoiceInput::Numbered::Nothing);
      user->take_name("word");  // nobody asks for it
      QVERIFY(is_sure ? user->click_ok_button() : user->click_cancel_button());
      QVERIFY(!user->asks());
      QTRY_COMPARE(QFileInfo::exists(user.path("boat.py")), !is_sure);
    }
    user.window->focusWidget()->clearFocus();  // or a note would not wait for an answer
    user.host().message_box(ui_text("A note", "提示"));
    QVERIFY(user->asks() && user->click_ok_button());
    QVERIFY(!user->click_ok_button() && !user->click_cancel_button());
  }

  void a_question_can_be_left_without_an_answer() {
    const SpokenTo user;
    const UserSettings settings;
    Messenger messenger(*user.window, settings);
    const std::pair<const char*, std::optional<bool>> answers[] = {
        {"确认", true}, {"取消", false}, {"退出", std::nullopt}, {"退", std::nullopt}};
    for (const auto& [word, expected] : answers) {
      int count = 0;
      messenger.message_box({.text = ui_text("Copy?", "复制？")},
                            [&](std::optional<bool> answer, const QString&) {
                              QCOMPARE(answer, expected);
                              ++count;
                            });
      user.session().take(word);
      QCOMPARE(count, 1);
    }
  }

  void whatever_opens_by_voice_is_left_by_voice() {
    const SpokenTo user;
    CanvasWidget* canvas = user.view()->canvas_scene()->canvas_widget();
    const std::function<void()> openings[] = {
        [&] { user->yunxing_act(34); },
        [&] { user.host().show_subwindow(*canvas->canvas_scene(), {}); },
        [&] { user.host().open_search_window_for_widget(canvas); },
        [&] { emit user.window->findChild<ToolPanel*>()->video_wanted(); },
        [&] { user->open_menu(99); },
        [&] { user->show_folder_menu(); },
    };
    for (const auto& open : openings)
      for (const char* word : {"退出", "退"}) {
        user.begin(VoiceStage::Menu);
        QVERIFY(user->choose_folder_row(2));
        open();
        const auto front = [] {
          QWidget* popup = QApplication::activePopupWidget();
          return popup ? popup : QApplication::activeWindow();
        };
        QTRY_VERIFY(front() && front() != user.window.get());
        user.session().take(word);
        QTRY_COMPARE(front(), user.window.get());
      }
  }

  void a_number_counts_before_what_is_said_behind_it() {
    const SpokenTo user;
    user->show_tab(71);
    for (const char* word : {"零", "二", "删除"}) user.session().take(word);
    QCOMPARE(user.text(), "boat = 1\n");
  }

  void a_sign_is_written_by_its_name() {
    const SpokenTo user;
    user->show_tab(71);
    for (const char* word : {"输入", "标点", "加号", "2"}) user.session().take(word);
    QCOMPARE(user.text(), "boat = 1 + 2\nboat = 2\n");
    QCOMPARE(user.stage(), VoiceStage::Code);
  }

  void all_files_can_be_reached() {
    SpokenTo user;
    for (int number = 0; number < 99; ++number)
      QVERIFY(write_file(user.path(QString("n%1.py").arg(number)), ""));
    const FolderScene& folder = *user.window->findChild<FolderScene*>();
    QTRY_VERIFY(folder.list0().size() > 99);
    QVERIFY(!user->scroll_folder_rows(1));
    user.begin(VoiceStage::Menu);
    QVERIFY(user->choose_folder_row(1));
    QCOMPARE(folder.posline, folder.list0().first());
    for (int page = 0; page < 9; ++page) user.session().take("向下");
    int last = 54;
    while (!user->choose_folder_row(last)) --last;
    QCOMPARE(folder.posline, folder.list0().last());
  }

  void run_buttons_are_pressed() {
    const SpokenTo user;
    for (const int number : {31, 32}) {
      QVERIFY(user->yunxing_act(number));
      QTRY_VERIFY(user.console() && user.console()->toPlainText().contains("42"));
      QVERIFY(user->yunxing_act(number));  // leaves the program
      QVERIFY(!user.console()->isVisible());
      QVERIFY(!user->voice_out_running_program());
      user.console()->clear();
    }
    QVERIFY(user->yunxing_act(31));
    QTRY_VERIFY(user.console()->toPlainText().contains("42"));
    user.begin(VoiceStage::Menu);
    user.session().take("退出");
    QVERIFY(!user.console()->isVisible());
    QCOMPARE(user.stage(), VoiceStage::Code);
    QVERIFY(user->yunxing_act(36));
    QVERIFY(user.console()->isVisible());
    QVERIFY(!user->yunxing_act(38) && !user->leave_debugger());

    user->show_tab(71);
    user.view()
        ->canvas_scene()
        ->canvas_widget()
        ->search_bar()
        .open_singal_scene_text_search_no_ctrl("boat");
    SceneSearchBar& bar = *user.window->findChild<SceneSearchBar*>();
    QVERIFY(bar.switch_input_widget());
    user.write("ship");
    QVERIFY(bar.switch_input_widget());
    user.write("s");
    QVERIFY(bar.switch_input_widget());
    const QList<CommandLineEdit*> lines = bar.findChildren<CommandLineEdit*>();
    QCOMPARE(lines[0]->text() + '|' + lines[1]->text(), "boat s|ship");
    lines[0]->setText("boat");
    QVERIFY(user->yunxing_act(36));
    bar.hide_search_line();
    QVERIFY(!bar.switch_input_widget());
    QCOMPARE(user.text(), "ship = 1\nship = 2\n");
  }

  void the_search_window_is_led_by_voice() {
    const SpokenTo user;
    user->show_tab(71);
    user.type("");
    QVERIFY(!user->goto_next_folder_search_line(1) && !user->search_typed_text() &&
            !user->close_search_window());
    user.begin(VoiceStage::Menu);
    user.host().open_search_window_for_widget(user.view()->canvas_scene()->canvas_widget());
    auto* window = user.window->findChild<CanvasSearchWindow*>();
    QTRY_COMPARE(QApplication::activeWindow(), window);
    user.session().take("boat");
    QCOMPARE(window->search_line->text(), "boat");
    QVERIFY(user->search_typed_text());
    const SearchResultList& list = *window->result_list_widget;
    for (const auto& [steps, number] : {std::pair(1, 1), {1, 2}, {1, 1}, {-1, 2}, {-1, 1}}) {
      QVERIFY(user->goto_next_folder_search_line(steps));
      QCOMPARE(list.currentItem(), list.get_result_item_by_index(number));
    }
    user.window->activateWindow();
    QTRY_COMPARE(QApplication::activeWindow(), user.window.get());
    user.write("+");  // is for the code, and so are commands
    QVERIFY(!user->goto_next_folder_search_line(1) && !user->search_typed_text());
    QVERIFY(user->yunxing_act(39));
    QVERIFY(!window->isVisible());
    user.begin(VoiceStage::Menu);
    QVERIFY(!user->yunxing_act(39));
    user.begin(VoiceStage::Code);
    QVERIFY(user->yunxing_act(39));
    QVERIFY(window->isVisible());
    QCOMPARE(window->windowTitle(), "Tips: boat.py");
    QVERIFY(user->yunxing_act(39));
    QVERIFY(!window->isVisible());
    QCOMPARE(user.text(), "boat = 1 +\nboat = 2\n");
  }

  void lists_of_words_go_with_their_stage() {
    const SpokenTo user;
    const auto list = [&user] {
      const auto* text = user.window->findChild<QTextEdit*>("word_list");
      return text && text->isVisible() ? text->toPlainText() : "none";
    };
    user.begin(VoiceStage::Keywords);
    QVERIFY(list().contains("33. if :"));
    user.begin(VoiceStage::Code);
    QCOMPARE(list(), "none");
    user->show_word_list(VoiceWindow::WordList::Combinations);
    user.session().stages.huabu_tishi({});
    QCOMPARE(list(), "");
    user->show_word_list(VoiceWindow::WordList::Combinations);
    QCOMPARE(list(), "none");
    user->show_word_list(VoiceWindow::WordList::Combinations);
    user.session().end();
    QCOMPARE(list(), "none");
  }
};

const AddTest<SpokenWindowTest> add("spoken_window_test");
#include "spoken_window_test.moc"
