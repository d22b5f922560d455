#include "shell/ai/ai_model_menu.h"

#include <QDialog>
#include <QMenu>

#include "assist/debugging/question_dialogs.h"
#include "assist/questions/ai_model_keys.h"
#include "canvas/user_settings.h"

AiModelMenu::AiModelMenu(QMenu& menu, AiModelKeys& models, QWidget& window,
                         const UserSettings& settings)
    : models_(models), window_(window), settings_(settings) {
  connect(&menu, &QMenu::aboutToShow, this, [this, &menu] { fill(menu); });
}

void AiModelMenu::fill(QMenu& menu) {
  menu.clear();
  for (const QString& model : AiModelKeys::known_ai_models()) {
    QAction* action = menu.addAction(model, this, [this, model] { change_ai_model(model); });
    action->setCheckable(true);
    action->setChecked(model == models_.current_ai_model());
  }
}

void AiModelMenu::change_ai_model(const QString& model) {
  delete key_dialog_;  // for another model
  UiText label = ui_text("Please enter api-key for %1:", "请输入 %1 的 API 密钥：").arg(model);
  const bool has_key = models_.has_key(model);
  if (has_key) {
    label.english += "\nLeave it empty to go on with the key that is stored.";
    label.chinese += "\n留空则继续使用已保存的密钥。";
  }
  key_dialog_ = ask_ai_dialog(&window_, settings_.language,
                              {.labeltext = label,
                               .title = ui_text("AI Model", "AI 模型"),
                               .Question_label = ui_text("API-Key", "API 密钥"),
                               .placeholder = has_key ? QuestionFields().placeholder : UiText(),
                               .has_lines = false},
                              [this, model](const std::optional<QString>& key) {
                                if (key) models_.change_ai_model(model, *key);
                              });
}
