#include "shell/ai/ai_area.h"

#include <QDialog>
#include <QMainWindow>
#include <QPushButton>
#include <QTextEdit>

#include "assist/debugging/question_dialogs.h"
#include "assist/questions/code_for_question.h"
#include "base/ai_code_text.h"
#include "base/background.h"
#include "base/error_log.h"
#include "base/files.h"
#include "base/paths.h"
#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/conversation.h"
#include "canvas/document/file_writer.h"
#include "canvas/editing/ai_area_text.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/widgets/note_bar.h"
#include "shell/files/tool_request.h"
#include "shell/look/main_menu_bar.h"
#include "shell/look/messenger.h"
#include "shell/look/text_dialogs.h"

AiArea::AiArea(QMainWindow& window, const MainMenuBar& menu_bar, CanvasHost& host,
               Messenger& messenger, NameDialog& name_dialog, const QString& res_path)
    : client(models, res_path),
      dock(window, menu_bar, host, messenger, name_dialog, [this] { return make_bottom_bar(); }),
      relay(host.state,
            [this](const UiText& question, const UiText& yes, const UiText& no, const auto& answer,
                   const QObject* subject) { dock.notes.ask(question, yes, no, answer, subject); }),
      window_(window),
      host_(host),
      messenger_(messenger),
      res_path_(res_path),
      model_menu_(*menu_bar.ai_model_menu, models, window, host.state) {
  connect(&models, &AiModelKeys::changed, this, &AiArea::show_what_to_do);
  // Both write and read by themselves, so a box would take the keys of whoever types.
  const auto tell = [this](const UiText& error) { messenger_.show_message(error, 10'000); };
  connect(&models, &AiModelKeys::write_failed, this, tell);
  connect(&prompts, &PromptList::write_failed, this, tell);
  connect(&relay, &ServerRelay::told, &dock.notes, &AiAreaNotes::tell);
  connect(&relay, &ServerRelay::message_sent, this, [this] {
    messenger_.show_message(ui_text("Message has been sent to server, please wait for a moument.",
                                    "消息已发送到服务器，请稍候。"),
                            600, 4);
  });
}

void AiArea::begin() {
  models.load(res_path_);
  prompts.read_prompts_file(res_path_);
  show_what_to_do();
  in_background(
      this, [path = kept_text_path()] { return read_text(path); },
      [this](const Result<QString>& text) {
        if (text) dock.remember(*text);
      });
  in_background(
      this, [path = res_path_] { return read_relay_config(path); },
      [this](const Result<std::optional<RelayConfig>>& config) {
        if (!config) return messenger_.show_message(config.error(), 10'000);
        if (*config) relay.set_up(**config);
        show_what_to_do();
      });
}

QString AiArea::kept_text_path() const { return res_path_ + "/ai_area_text.txt"; }

void AiArea::keep_text(QDeadlineTimer deadline) {
  // A question in the dialog has begun with the text of the area.
  const auto* asked = question_dialog_ ? question_dialog_->findChild<QTextEdit*>() : nullptr;
  const QString text = asked ? asked->toPlainText() : dock.text_without_file();
  if (is_blank(text)) return;
  const QString path = kept_text_path();
  FileWriter writer(path);
  writer.write_with(
      [=]() -> FileWriter::Outcome { return {write_private_file(path, text.toUtf8())}; });
  if (const Result<> written = writer.finish_writing(deadline); !written)
    log_error(written.error().english);
}

void AiArea::close(const QString& usage_report, QDeadlineTimer deadline) {
  relay.give_up();  // or its question about a failure would come once more
  dock.notes.refuse_questions();
  if (relay.is_set_up() && !usage_report.isEmpty())
    relay.send_use_time_info(usage_report, deadline);
}

void AiArea::show_what_to_do() {
  const UiText choose =
      ui_text("First choose a model in the menu “AI Model”,\nthen click “Ask Ai”.",
              "先在“AI 模型”菜单中选择模型，\n再点击“询问 AI”。");
  const UiText ask = ui_text("Click “Ask Ai”, or write your question here first.",
                             "点击“询问 AI”，或先在此处写下您的问题。");
  const bool is_anybody_there = relay.is_set_up() || !models.current_ai_model_key().isEmpty();
  dock.show_while_empty(is_anybody_there ? ask : choose);
}

QWidget* AiArea::make_bottom_bar() {
  auto* bar = new AiAreaBottomBar(client, relay, prompts, host_.state.language);
  connect(bar->ask_button, &QPushButton::clicked, this, &AiArea::ask_ai_from_text);
  connect(bar, &AiAreaBottomBar::prompt_chosen, this, &AiArea::write_in_prompt);
  connect(bar->debug_button, &QPushButton::clicked, this, &AiArea::debugging_wanted);
  connect(bar->more_button, &QPushButton::clicked, this, &AiArea::other_possibilities_wanted);
  connect(bar->run_done_button, &QPushButton::clicked, this, &AiArea::run_done);
  connect(bar->chrome_button, &QPushButton::clicked, this, &AiArea::chromium_wanted);
  connect(bar->highlight_button, &QPushButton::clicked, this, &AiArea::web_highlight_wanted);
  return bar;
}

// Offers what stands in the area, where the user may have put it together.
void AiArea::ask_ai_from_text() {
  open_question_dialog(
      ui_text("The inquiry will be sent directly to AI without any other additional "
              "analysis and information:",
              "问题将直接发送给 AI，不附加任何其他分析和信息："),
      get_question_with_code(dock.scene()), &AiArea::ask);
}

void AiArea::vibe_task_to_fuwuqi(const QString& question_now) {
  open_question_dialog(
      ui_text("The inquiry will start a vibe coding process:", "该问题将启动 Vibe 编程流程："),
      question_now.isEmpty() ? ai_area_text(dock.scene()) : question_now, &AiArea::start_vibe_task);
}

void AiArea::open_question_dialog(const UiText& labeltext, const QString& question, Asking asking) {
  if (question_dialog_) {
    question_dialog_->raise();
    return question_dialog_->activateWindow();
  }
  question_dialog_ =
      ask_ai_dialog(&window_, host_.state.language, {.labeltext = labeltext, .question = question},
                    [this, asking](const std::optional<QString>& given) {
                      if (given) (this->*asking)(strip_right(*given));
                    });
}

void AiArea::vibe_ask_ai_directly(const QString& question) {
  if (is_tool_request(question)) return ask(question);
  messenger_.show_message(ui_text("Not yet open for use ！", "尚未开放使用！"));
}

// The server agent also makes tools, for which vibe coding is there.
void AiArea::ask(const QString& question) {
  const bool is_vibe_coding = host_.state.vibe_coding;
  const bool has_model = !models.current_ai_model_key().isEmpty();
  if (!relay.is_set_up() || (has_model && !is_vibe_coding)) return ask_model(question);
  JsonObject content{{"query", "ask_ai_from_text"}, {"merged_text", question}};
  if (is_vibe_coding) content.set("question_type", "new_code");
  ask_agent(content, question);
}

void AiArea::start_vibe_task(const QString& question) {
  if (!relay.is_set_up()) return ask_model(question);
  ask_agent({{"query", "vibe_coding"}, {"merged_text", question}}, question);
}

void AiArea::ask_agent(const JsonObject& content, const QString& question) {
  relay.send_dict_info_to_fuwuqi({.content = content, .question = show_question(question)});
}

void AiArea::ask_model(const QString& question) {
  const QString shown = show_question(question);
  client.ask_ai_normal_once(question, [=, this](const Result<QString>& answer) {
    if (answer) return receive_ai_answer(*answer, shown);
    dock.notes.show_note(answer.error(), ui_text("Ask again", "重新询问"),
                         [=, this] { ask(question); });
  });
}

QString AiArea::show_question(const QString& question) {
  dock.notes.put_away_notes();
  const QString shown = broken_question(question);
  if (!dock.shows(shown)) dock.show_text(shown);
  return shown;
}

// What was typed into the dialog has long lines. Those from the area can be code, and stay.
QString AiArea::broken_question(const QString& question) {
  const QStringList in_area = ai_area_text(dock.scene()).split('\n');
  const QSet<QString> kept(in_area.begin(), in_area.end());
  QStringList lines = question.split('\n');
  for (QString& line : lines)
    if (!kept.contains(line)) line = break_prose(line, readable_columns(dock.scene()));
  return lines.join('\n');
}

void AiArea::receive_ai_answer(const QString& answer, const QString& question,
                               const QString& target_file) {
  const QString code = extract_python_code_blocks(answer).join("\n\n");
  if (!code.isEmpty()) keep_new_code(code, target_file);
  dock.receive_ai_answer(answer, question, [this, has_code = !code.isEmpty()] {
    if (has_code) offer_comparison();
  });
}

void AiArea::receive_new_code(const QString& code, const AgentRequest& request,
                              bool offers_comparison) {
  keep_new_code(code, request.target_file);
  dock.receive_ai_answer("```python\n" + strip_right(code) + "\n```", request.question,
                         [this, offers_comparison] {
                           if (offers_comparison) offer_comparison();
                         });
}

void AiArea::keep_new_code(const QString& code, const QString& target_file) {
  new_code_from_ai_ = code;
  new_code_file_ = target_file;
}

void AiArea::forget_new_code() {
  keep_new_code({}, {});
  if (comparison_offer_) comparison_offer_->put_away();
}

void AiArea::offer_comparison() {
  if (new_code_from_ai_.isEmpty()) return;  // forgotten since it came
  comparison_offer_ = dock.notes.show_note(
      ui_text("Received AI codes. Compare?\nYou can also compare it later by right-clicking the "
              "mouse.",
              "已收到 AI 代码。要对比吗？\n稍后也可以在右键菜单中对比。"),
      ui_text("Compare", "对比"), [this] { compare(); }, ui_text("Cancel", "取消"));
  name_compared_file();
}

void AiArea::name_compared_file() {
  if (!comparison_offer_) return;
  const CanvasScene* code = host_.get_non_folder_the_last_paint_scene();
  const QString open_file = code ? code->canvas_widget()->widget_file_path : QString();
  const QString file = new_code_file_.isEmpty() ? open_file : new_code_file_;
  const UiText tip = ui_text("Compares with %1", "与 %1 对比").arg(QFileInfo(file).fileName());
  comparison_offer_->setToolTip(file.isEmpty() ? "" : tip.in(host_.state.language));
}

void AiArea::follow_files(const QString& old_path, const QString& new_path) {
  relay.follow_files(old_path, new_path);
  dock.follow_files(old_path, new_path);
  new_code_file_ = path_after_move(new_code_file_, old_path, new_path);
  name_compared_file();
}

void AiArea::compare() {
  const auto compare_with = [this, new_code = new_code_from_ai_](CanvasWidget* canvas) {
    dock.notes.put_away_note();
    canvas->search_bar().open_comparison(new_code);
  };
  if (!new_code_file_.isEmpty()) return host_.open_py_file(new_code_file_, compare_with);
  const CanvasScene* code = host_.get_non_folder_the_last_paint_scene();
  if (code) return compare_with(code->canvas_widget());
  messenger_.show_message(dock.scene().first_canvas_view(),
                          ui_text("Open the Python file first.", "请先打开要对比的 Python 文件。"));
}

void AiArea::write_in_prompt(AiAreaBottomBar::Entry entry, const QString& prompt) {
  using Entry = AiAreaBottomBar::Entry;
  if (entry == Entry::Add) return add_new_prompt();
  if (entry == Entry::Prompt) return dock.add_lines_for_ai_scene(prompt);
  const CanvasScene* code = host_.get_non_folder_the_last_paint_scene();
  const QString text = !code                      ? QString()
                       : entry == Entry::Line     ? edited_code_line(*code)
                       : entry == Entry::Function ? edited_code_function(*code)
                                                  : edited_code_structure(*code);
  if (!text.isEmpty()) return dock.add_lines_for_ai_scene(text);
  messenger_.show_message(
      dock.scene().first_canvas_view(),
      entry == Entry::Structure
          ? ui_text("Click into a function or class first.", "请先点击某个函数或类。")
          : ui_text("Click into the code that you mean first.", "请先点击要添加的代码。"));
}

void AiArea::add_new_prompt() {
  auto* dialog = new NewPromptDialog(host_.state.language, &window_);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  connect(dialog, &QDialog::accepted, this,
          [this, dialog] { prompts.add_prompt(dialog->get_text()); });
  dialog->open();
}
