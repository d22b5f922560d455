#pragma once

#include <QString>
#include <functional>

#include "base/ui_text.h"

class QDialog;

// Asks the user to do by hand what a script can't do in the browser. The dialog stays until he
// confirms or cancels, or until `check_condition_func`, which is called every three seconds, finds
// it done. Then `ended` is called, with false when he has cancelled. `message` may have markup.
void wait_for_user_action_dialog(const QString& message,
                                 const std::function<bool()>& check_condition_func,
                                 Language language, const std::function<void(bool is_done)>& ended);

// Accepts the dialog if the condition holds by now.
void poll_user_action_once(QDialog& dialog, const std::function<bool()>& check_condition_func);
