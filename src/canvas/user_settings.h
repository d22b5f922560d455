#pragma once

#include "base/ui_text.h"

// What the user has chosen for all projects.
struct UserSettings {
  Language language = Language::English;

  // Display modes
  bool vibe_coding = true;  // on again at each start
  bool auto_hide_notes = true;
  bool always_show_function_name_background = true;
  bool always_show_function_border = false;
  bool always_show_lineno = false;
  bool single_code_column = false;

  bool use_small_keyboard_flag = false;  // 7 is the Backspace key
  bool speech_model_live_improvement_flag = false;
};

using DisplayMode = bool UserSettings::*;
