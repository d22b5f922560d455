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

struct DebugQuestion {
  UiText labeltext = {};
  QString trace_target_file = {};
  QString question = {};  // their beginnings
  QString additional_info = {};
  // The user can forget what was said before, or choose another file.
  bool can_start_anew = true;
};
struct GivenQuestion {
  QString question = {};
  QString additional_info = {};
  bool should_restart = false;
  bool wants_other_file = false;  // to go on with the question there
};
// Asks what is wrong in a program, in the same way.
QDialog* show_debug_agent_dialog(QWidget* parent, Language language, const DebugQuestion& fields,
                                 const std::function<void(const GivenQuestion&)>& given);
