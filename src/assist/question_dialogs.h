#pragma once

#include <functional>
#include <optional>

#include "base/ui_text.h"

class QDialog;
class QWidget;

struct QuestionFields {
  UiText labeltext = {};
  QString question = {};  // its beginning
  UiText accept_text = ui_text("Finish", "完成");
  UiText cancel_text = ui_text("Cancel", "取消");
  UiText title = ui_text("Ask AI:", "询问 AI：");
  UiText Question_label = ui_text("Question", "问题");
  UiText placeholder = ui_text("Optional", "可选");
  bool has_lines = true;  // else Return ends it
};
// Asks for a text; the user can go on working meanwhile. Returns at once; the answer is none when
// the user does not want to give one. The dialog deletes itself.
using GivenText = std::function<void(const std::optional<QString>& text)>;
QDialog* ask_ai_dialog(QWidget* parent, Language language, const QuestionFields& fields,
                       const GivenText& answer);
