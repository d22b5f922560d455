#include "shell/ai_area.h"

#include <QDialog>
#include <QDockWidget>
#include <QMainWindow>
#include <QPushButton>
#include <QVBoxLayout>

#include "assist/code_for_question.h"
#include "assist/question_dialogs.h"
#include "base/background.h"
#include "base/python_text.h"
#include "base/text_files.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/conversation.h"
#include "canvas/editing/ai_lines.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/widgets/note_bar.h"
#include "shell/canvas_sub_window.h"
#include "shell/code_width.h"
#include "shell/main_menu_bar.h"
#include "shell/messenger.h"
#include "shell/name_dialog.h"
#include "shell/text_dialogs.h"

namespace {

constexpr int least_area_width = 390;
constexpr int first_area_width = 520;
constexpr int code_beside_area = 500;

}  // namespace

AiArea::AiArea(QMainWindow& window, const MainMenuBar& menu_bar, CanvasHost& host,
               Messenger& messenger, NameDialog& name_dialog, const QString& res_path)
    : client(models, res_path),
      window_(window),
      host_(host),
      messenger_(messenger),
      name_dialog_(name_dialog),
      res_path_(res_path),
      model_menu_(*menu_bar.ai_model_menu, models, window, host.state) {
  connect_menu(menu_bar);
  connect(&models, &AiModelKeys::changed, this, &AiArea::show_what_to_do);
  // Both write and read by themselves, so a box would take the keys of whoever types.
  const auto tell = [this](const UiText& error) { messenger_.show_message(error, 10'000); };
  connect(&models, &AiModelKeys::write_failed, this, tell);
  connect(&prompts_, &PromptList::write_failed, this, tell);
}

// Its canvas needs what it talks to.
AiArea::~AiArea() { delete file_dock_widget2_; }

void AiArea::begin() {
  models.load(res_path_);
  prompts_.read_prompts_file(res_path_);
}

void AiArea::connect_menu(const MainMenuBar& menu_bar) {
  connect(menu_bar.view_menu, &QMenu::aboutToShow, this,
          [this, &menu_bar] { menu_bar.ai_area_action->setChecked(!panes_in_sight().isEmpty()); });
  connect(menu_bar.ai_area_action, &QAction::triggered, this, &AiArea::show_dock);
}

void AiArea::make_dock() {
  const Language language = host_.state.language;
  file_canvas_widget2_ = new CanvasWidget(host_, CanvasKind::AiArea);
  top_bar_ = new AiAreaTopBar(language);
  auto* bottom_bar = new AiAreaBottomBar(client, prompts_, language);
  connect_bars(*bottom_bar);
  show_what_to_do();

  auto* content = new QWidget;
  content->setMinimumWidth(least_area_width);
  auto* column = new QVBoxLayout(content);
  column->setContentsMargins(0, 0, 0, 0);
  column->setSpacing(0);
  column->addWidget(top_bar_);
  column->addWidget(file_canvas_widget2_, 1);
  column->addWidget(bottom_bar);

  file_dock_widget2_ = new QDockWidget(ui_text("AI Area", "AI区").in(language), &window_);
  file_dock_widget2_->setObjectName("AiArea");
  file_dock_widget2_->setWidget(content);
  file_canvas_widget2_->setFocusProxy(file_canvas_widget2_->canvas_view());
  file_dock_widget2_->hide();
  window_.addDockWidget(Qt::RightDockWidgetArea, file_dock_widget2_);
}

// While nothing else stands there.
void AiArea::show_what_to_do() {
  if (!file_canvas_widget2_) return;
  const UiText choose =
      ui_text("First choose a model in the menu “AI Model”,\nthen click “Ask Ai”.",
              "先在“AI 模型”菜单中选择模型，\n再点击“询问 AI”。");
  const UiText ask = ui_text("Click “Ask Ai”, or write your question here first.",
                             "点击“询问 AI”，或先在此处写下您的问题。");
  file_canvas_widget2_->canvas_view()->empty_text =
      (models.current_ai_model_key().isEmpty() ? choose : ask).in(host_.state.language);
  scene().update();
}

void AiArea::connect_bars(AiAreaBottomBar& bottom_bar) {
  const auto on_click = [this](const QPushButton* button, auto operation) {
    connect(button, &QPushButton::clicked, this, operation);
  };
  on_click(top_bar_->left_button, [this] { go_left_history_for_ai_area(); });
  on_click(top_bar_->right_button, [this] { go_right_history_for_ai_area(); });
  on_click(top_bar_->save_button, [this] { save_all_ai_lines(); });
  on_click(top_bar_->clear_button, [this] {
    show_text({});
    if (scene().hasFocus()) scene().placer().enter_text();  // for the next question
  });
  on_click(bottom_bar.ask_button, [this] { ask_ai_from_text(); });
  connect(&bottom_bar, &AiAreaBottomBar::prompt_chosen, this, &AiArea::write_in_prompt);
  // A text that somebody writes is newer than all in the history.
  connect(&scene().saving(), &SceneSaving::text_changed, top_bar_, [this] {
    top_bar_->left_button->setEnabled(!ai_area_history_.is_empty());
    top_bar_->right_button->setEnabled(false);
  });
  show_place_in_history();
}

void AiArea::show_dock(bool shows) {
  if (!file_dock_widget2_) make_dock();
  if (!shows) return file_dock_widget2_->hide();
  if (file_dock_widget2_->isHidden()) {
    const int code_width = window_.findChild<CanvasMdiArea*>()->width();
    keep_width_for_code(window_, code_width, least_area_width);
    const int old_width = file_dock_widget2_->width();
    const int width = old_width > least_area_width ? old_width : first_area_width;
    const int most = std::max(code_width - code_beside_area, least_area_width);
    file_dock_widget2_->show();
    window_.resizeDocks({file_dock_widget2_}, {std::min(width, most)}, Qt::Horizontal);
  }
  file_dock_widget2_->raise();
}

QList<QWidget*> AiArea::panes_in_sight() const {
  const bool is_in_sight = file_dock_widget2_ && !file_dock_widget2_->visibleRegion().isEmpty();
  if (!is_in_sight) return {};
  return {file_canvas_widget2_, file_dock_widget2_->findChild<AiAreaBottomBar*>()};
}

CanvasScene& AiArea::scene() {
  if (!file_canvas_widget2_) make_dock();
  return *file_canvas_widget2_->canvas_scene();
}

void AiArea::add_lines_for_ai_scene(const QString& text) {
  show_dock(true);
  ::add_lines_for_ai_scene(scene(), lead_to_question(scene()) + text);
}

void AiArea::show_text(const QString& text) {
  ai_area_history_.save(ai_area_text(scene()));
  clear_all_ai_lines(scene());
  if (!text.isEmpty()) add_lines_for_ai_scene(text);
  put_away_note();  // it spoke of the text before
  show_place_in_history();
}

// Offers what stands in the area, where the user may have put it together.
void AiArea::ask_ai_from_text() {
  if (question_dialog_) {
    question_dialog_->raise();
    return question_dialog_->activateWindow();
  }
  question_dialog_ = ask_ai_dialog(
      &window_, host_.state.language,
      {.labeltext = ui_text("The inquiry will be sent directly to AI without any other additional "
                            "analysis and information:",
                            "问题将直接发送给 AI，不附加任何其他分析和信息："),
       .question = get_question_with_code(scene())},
      [this](const std::optional<QString>& question) {
        if (question) ask(strip_right(*question));
      });
}

void AiArea::ask(const QString& question) {
  put_away_note();
  const QString shown = broken_question(question);
  if (!shows(shown)) show_text(shown);
  client.ask_ai_normal_once(question, [=, this](const Result<QString>& answer) {
    if (answer) return receive_ai_answer(*answer, shown);
    show_note(answer.error(), ui_text("Ask again", "重新询问"), [=, this] { ask(question); });
  });
}

// What was typed into the dialog has long lines. Those from the area can be code, and stay.
QString AiArea::broken_question(const QString& question) {
  const QStringList in_area = ai_area_text(scene()).split('\n');
  const QSet<QString> kept(in_area.begin(), in_area.end());
  QStringList lines = question.split('\n');
  for (QString& line : lines)
    if (!kept.contains(line)) line = break_prose(line, readable_columns(scene()));
  return lines.join('\n');
}

bool AiArea::shows(const QString& text) {
  return AiAreaHistory::is_same(ai_area_text(scene()), text);
}

// Whoever writes in the area meanwhile goes on, and finds the answer in the history, too.
void AiArea::receive_ai_answer(const QString& answer, const QString& question) {
  // In one piece, so that a question stays in sight above a long answer.
  const QString head = question.isEmpty() ? answer_head : question + "\n\n" + answer_head;
  const QString text = head + '\n' + break_prose(answer, readable_columns(scene()));
  const QWidget* focus = file_canvas_widget2_->window()->focusWidget();
  if (shows(question)) {
    clear_all_ai_lines(scene());  // it comes with the answer
  } else if (scene().item_in_edit() && file_canvas_widget2_->isAncestorOf(focus)) {
    ai_area_history_.save(text);
    show_place_in_history();
    return show_note(ui_text("The AI has answered.", "AI 已回答。"), ui_text("Show", "显示"),
                     [=, this] { show_text(text); });
  }
  show_text(text);
}

void AiArea::go_left_history_for_ai_area() {
  show_text(ai_area_history_.older_than(ai_area_text(scene())));
}

void AiArea::go_right_history_for_ai_area() {
  show_text(ai_area_history_.newer_than(ai_area_text(scene())));
}

void AiArea::show_place_in_history() {
  const QString text = ai_area_text(scene());
  top_bar_->left_button->setEnabled(ai_area_history_.has_older_than(text));
  top_bar_->right_button->setEnabled(ai_area_history_.has_newer_than(text));
}

void AiArea::save_all_ai_lines() {
  const QString text = ai_area_text(scene());
  if (is_blank(text))
    return messenger_.show_message(file_canvas_widget2_->canvas_view(),
                                   ui_text("There is nothing to save.", "没有可保存的内容。"));
  const QString folder = host_.state.folder_path + "/ask_ai_history";
  // Without a name the file would be hidden, and with another ending nobody could open it.
  const auto save = [text, folder](QString name) {
    if (name.endsWith(".txt")) name.chop(4);
    if (!is_blank(name)) name += ".txt";
    QDir().mkpath(folder);
    return save_text_to_numbered_file(text, folder, {}, strip(name));
  };
  const auto tell = [this](const Result<>& saved) {
    if (!saved) return messenger_.show_tips(saved.error());
    messenger_.show_message(file_canvas_widget2_->canvas_view(), ui_text("Saved.", "已保存。"),
                            1000);
    emit file_saved();
  };
  name_dialog_.create_dialog_to_input(
      {.default_file_name = ".txt", .cancel_label = ui_text("Auto", "自动")},
      [this, save, tell](const QString& name) {
        in_background(
            this, [save, name] { return save(name); }, tell);
      });
}

void AiArea::write_in_prompt(AiAreaBottomBar::Entry entry, const QString& prompt) {
  using Entry = AiAreaBottomBar::Entry;
  if (entry == Entry::Add) return add_new_prompt();
  if (entry == Entry::Prompt) return add_lines_for_ai_scene(prompt);
  const CanvasScene* code = host_.get_non_folder_the_last_paint_scene();
  const QString text = !code                      ? QString()
                       : entry == Entry::Line     ? edited_code_line(*code)
                       : entry == Entry::Function ? edited_code_function(*code)
                                                  : edited_code_structure(*code);
  if (!text.isEmpty()) return add_lines_for_ai_scene(text);
  messenger_.show_message(
      file_canvas_widget2_->canvas_view(),
      entry == Entry::Structure
          ? ui_text("Click into a function or class first.", "请先点击某个函数或类。")
          : ui_text("Click into the code that you mean first.", "请先点击要添加的代码。"));
}

void AiArea::add_new_prompt() {
  auto* dialog = new NewPromptDialog(host_.state.language, &window_);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  connect(dialog, &QDialog::accepted, this,
          [this, dialog] { prompts_.add_prompt(dialog->get_text()); });
  dialog->open();
}

void AiArea::show_note(const UiText& text, const UiText& answer,
                       const std::function<void()>& give) {
  put_away_note();
  show_dock(true);
  const Language language = host_.state.language;
  note_ = new NoteBar(file_canvas_widget2_);
  note_->show_note(text.in(language),
                   {{answer.in(language),
                     [this, give] {
                       put_away_note();
                       give();
                     }},
                    {ui_text("Close", "关闭").in(language), [this] { put_away_note(); }}});
}

void AiArea::put_away_note() {
  if (note_) note_->put_away();
}
