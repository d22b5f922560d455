#include "shell/look/main_menu_bar.h"

#include <QShortcut>

#include "canvas/canvas_host.h"

MainMenuBar::MainMenuBar(const CanvasHostState& settings)
    : file_menu(addMenu(ui_text("&File", "文件(&F)").in(settings.language))),
      language_menu(addMenu(ui_text("&language", "语言(&L)").in(settings.language))),
      display_modes_menu(addMenu(ui_text("&Display Modes", "显示模式(&D)").in(settings.language))),
      view_menu(addMenu(ui_text("&View", "视图(&V)").in(settings.language))),
      run_menu(addMenu(ui_text("&Run", "运行(&R)").in(settings.language))),
      ai_model_menu(addMenu(ui_text("&AI Model", "AI 模型(&A)").in(settings.language))),
      voice_menu(addMenu(ui_text("V&oice", "语音(&O)").in(settings.language))),
      tips_menu(addMenu(ui_text("&Tips", "提示(&T)").in(settings.language))),
      new_canvas_action(
          file_menu->addAction(ui_text("New File 01", "新建文件 01").in(settings.language))),
      open_folder_action(
          file_menu->addAction(ui_text("Open Folder 02", "打开文件夹 02").in(settings.language))),
      open_file_action(
          file_menu->addAction(ui_text("Open File 03", "打开文件 03").in(settings.language))),
      open_source_folder_action(file_menu->addAction(
          ui_text("Open Resource Folder 04", "打开资源文件夹 04").in(settings.language))),
      close_action(file_menu->addAction(ui_text("Close 05", "关闭 05").in(settings.language))),
      English_action(language_menu->addAction("English 01")),
      zh_action(language_menu->addAction("中文 02")),
      console_action(view_menu->addAction(ui_text("Console", "控制台").in(settings.language))),
      runner_action(view_menu->addAction(ui_text("Project Runner", "运行").in(settings.language))),
      debugger_action(view_menu->addAction(ui_text("Debugger", "调试器").in(settings.language))),
      ai_area_action(view_menu->addAction(ui_text("AI Area", "AI区").in(settings.language))),
      completion_action(view_menu->addAction(ui_text("Completion", "补全").in(settings.language))),
      combination_action(
          view_menu->addAction(ui_text("Combination", "组合").in(settings.language))),
      next_pane_action(new QAction(ui_text("Next Pane", "下一个窗格").in(settings.language), this)),
      start_voice_action(voice_menu->addAction(ui_text("Start", "启动").in(settings.language))),
      kaldi_model_action(
          voice_menu->addAction(ui_text("Kaldi Model", "Kaldi 模型").in(settings.language))),
      read_words_action(
          tips_menu->addAction(ui_text("Read Similar Words", "朗读相似词").in(settings.language))),
      create_word_lists_action(
          tips_menu->addAction(ui_text("Create Word Lists", "生成词表").in(settings.language))),
      file_title_(file_menu->title()),
      language_title_(language_menu->title()) {
  // Pictures would delay the program's start.
  connect(language_menu, &QMenu::aboutToShow, this,
          [this, images = settings.res_path() + "/images/"] {
            English_action->setIcon(QIcon(images + "English.png"));
            zh_action->setIcon(QIcon(images + "中文.png"));
          });
  for (QAction* action : {console_action, runner_action, debugger_action, ai_area_action,
                          completion_action, combination_action, start_voice_action})
    action->setCheckable(true);
  view_menu->addSeparator();
  view_menu->addAction(next_pane_action);
  next_pane_action->setShortcut(Qt::Key_F6);
  connect(new QShortcut(Qt::Key_F10, this), &QShortcut::activated, this,
          [this] { setActiveAction(file_menu->menuAction()); });
  const std::pair<DisplayMode, UiText> modes[] = {
      {&UserSettings::vibe_coding, ui_text("Vibe Coding", "Vibe 编程")},
      {&UserSettings::auto_hide_notes, ui_text("Choose Lines in Analysis", "分析时选择行")},
      {&UserSettings::always_show_function_name_background,
       ui_text("Function Name Background", "函数名背景")},
      {&UserSettings::always_show_function_border, ui_text("Function Border", "函数边框")},
      {&UserSettings::always_show_lineno, ui_text("Line Numbers", "行号")}};
  for (const auto& [mode, text] : modes) {
    QAction* action = display_modes_menu->addAction(text.in(settings.language));
    action->setCheckable(true);
    action->setChecked(settings.*mode);
    connect(action, &QAction::triggered, this,
            [this, mode = mode](bool checked) { emit display_mode_chosen(mode, checked); });
  }
}

void MainMenuBar::switch_caidan_text(bool with_numbers) {
  file_menu->setTitle(with_numbers ? "文件(99)" : file_title_);
  language_menu->setTitle(with_numbers ? "语言(98)" : language_title_);
}
