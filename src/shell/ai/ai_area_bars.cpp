#include "shell/ai/ai_area_bars.h"

#include <QHBoxLayout>
#include <QMenu>
#include <QToolButton>

#include "assist/questions/ai_client.h"
#include "assist/questions/answer_wait.h"
#include "assist/questions/prompt_list.h"
#include "canvas/widgets/bar_button.h"
#include "canvas/widgets/wrapping_layout.h"

namespace {

QPushButton* make_agent_button(const UiText& text, const UiText& tool_tip, Language language) {
  QPushButton* button = make_bar_button(text.in(language));
  button->setToolTip(tool_tip.in(language));
  return button;
}

// In one short line.
QString menu_text(const QString& prompt) {
  constexpr int longest = 60;
  const QString text = prompt.first(std::min<qsizetype>(prompt.size(), 1000)).simplified();
  return text.size() > longest ? text.first(longest) + "…" : text;
}

}  // namespace

AiAreaTopBar::AiAreaTopBar(Language language)
    : left_button(make_bar_button(ui_text("Left", "上一条").in(language))),
      right_button(make_bar_button(ui_text("Right", "下一条").in(language))),
      save_button(make_bar_button(ui_text("Save", "保存").in(language))),
      clear_button(make_bar_button(ui_text("Clear", "清空").in(language))) {
  setAutoFillBackground(true);
  left_button->setToolTip(ui_text("Earlier conversation", "较早的对话").in(language));
  right_button->setToolTip(ui_text("Later conversation", "较晚的对话").in(language));
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(10, 4, 10, 4);
  row->setSpacing(6);
  row->addStretch();
  row->addWidget(left_button);
  row->addWidget(right_button);
  row->addSpacing(10);
  row->addWidget(save_button);
  row->addWidget(clear_button);
}

AiAreaBottomBar::AiAreaBottomBar(AiClient& client, AnswerSource& agent, const PromptList& prompts,
                                 Language language)
    : ask_button(make_bar_button(ui_text("Ask Ai", "询问 AI").in(language))),
      debug_button(make_agent_button(
          ui_text("Run&&Debug", "运行并调试"),
          ui_text("An agent looks for a fault in your program", "由智能体查找您程序中的错误"),
          language)),
      run_done_button(make_agent_button(ui_text("Run Done", "运行完成"),
                                        ui_text("The program has run as the agent asked (run done)",
                                                "已按智能体的要求运行完程序 (run done)"),
                                        language)),
      more_button(make_agent_button(
          ui_text("Continue&&More", "继续提问"),
          ui_text("Ask the agent about its last answer", "根据智能体上次的回答继续提问"),
          language)),
      prompt_button(new QToolButton),
      chrome_button(make_bar_button(ui_text("Open Chrome", "打开chrome浏览器").in(language))),
      highlight_button(make_bar_button(ui_text("Web Highlight", "网页高亮").in(language))),
      prompts_(prompts),
      language_(language) {
  setAutoFillBackground(true);
  prompt_button->setText(ui_text("Prompt", "提示词").in(language));
  prompt_button->setFocusPolicy(Qt::TabFocus);
  prompt_button->setPopupMode(QToolButton::InstantPopup);
  auto* prompt_menu = new QMenu(prompt_button);
  prompt_menu->setToolTipsVisible(true);
  prompt_button->setMenu(prompt_menu);
  connect(prompt_menu, &QMenu::aboutToShow, this, [this, prompt_menu] { fill(*prompt_menu); });

  auto* column = new QVBoxLayout(this);
  column->setContentsMargins({});
  column->setSpacing(0);
  column->addWidget(new AnswerWait(client, language));
  column->addWidget(new AnswerWait(agent, language));
  auto* buttons = new WrappingLayout;
  buttons->setContentsMargins(10, 6, 10, 8);
  buttons->setSpacing(6);
  for (QWidget* button :
       std::initializer_list<QWidget*>{ask_button, debug_button, run_done_button, more_button,
                                       prompt_button, chrome_button, highlight_button})
    buttons->addWidget(button);
  column->addLayout(buttons);

  const auto follow_client = [this, &client] {
    const bool is_asking = client.is_asking();
    ask_button->setEnabled(!is_asking);
    setFocusProxy(is_asking ? static_cast<QWidget*>(prompt_button) : ask_button);
  };
  connect(&client, &AiClient::asking_changed, this, follow_client);
  follow_client();
}

void AiAreaBottomBar::fill(QMenu& prompt_menu) {
  prompt_menu.clear();
  const auto add = [&](const QString& text, Entry entry, const QString& prompt = {}) {
    return prompt_menu.addAction(QString(text).replace('&', "&&"), this,
                                 [=, this] { emit prompt_chosen(entry, prompt); });
  };
  const std::pair<QString, Entry> fixed_entries[] = {
      {ui_text("Add", "添加提示词").in(language_), Entry::Add},
      {ui_text("@Add the current edited code line", "@添加当前编辑的代码行").in(language_),
       Entry::Line},
      {ui_text("@Add the current edited code function", "@添加当前编辑的函数").in(language_),
       Entry::Function},
      {ui_text("@Add structure which the current function in", "@添加当前函数所在的结构")
           .in(language_),
       Entry::Structure}};
  for (const QString& prompt : prompts_.prompts()) {
    const QString text = menu_text(prompt);
    // Whoever wants one of those at the top keeps its text as a prompt.
    const auto fixed = std::ranges::find(fixed_entries, prompt, &std::pair<QString, Entry>::first);
    const bool is_fixed = fixed != std::end(fixed_entries);
    QAction* action = add(text, is_fixed ? fixed->second : Entry::Prompt, prompt);
    if (text == prompt) continue;
    const QString beginning = prompt.left(1500).section('\n', 0, 24);
    action->setToolTip(Qt::convertFromPlainText(beginning, Qt::WhiteSpaceNormal));
  }
  for (const auto& [text, entry] : fixed_entries) add(text, entry);
}
