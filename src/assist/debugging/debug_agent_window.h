#pragma once

#include <functional>

#include "assist/debugging/function_lines_dialogs.h"
#include "assist/debugging/question_dialogs.h"

// What the agent that looks for faults needs of the user, and what he can do about it.
struct DebugStep {
  struct Choice {
    UiText text;
    std::function<void()> take;
  };
  UiText text = {};
  QList<Choice> choices = {};
};

// The main window as that agent needs it.
class DebugAgentWindow {
 public:
  virtual ~DebugAgentWindow() = default;

  // In the place of the last step, until there is another one; without text there is none. Nothing
  // takes the keys of whoever types.
  virtual void show_step(const DebugStep& step) = 0;
  // The AI area shows it. Gives it back as it stands there.
  virtual QString show_question(const QString& question) = 0;
  // What the user has begun to ask there.
  virtual QString written_question() = 0;

  // These dialogs come when the user has asked for them, and he can go on working meanwhile. Who
  // cancels them is not heard of, unless the answer can be none. A file is empty then.
  virtual void choose_file_for_debug_agent(const UiText& window_title, const QString& file,
                                           const std::function<void(const QString&)>& chosen) = 0;
  virtual void show_debug_agent_dialog(const DebugQuestion& question,
                                       const std::function<void(const GivenQuestion&)>& given) = 0;
  virtual void input_function_lines_dialog(const UiText& labeltext, const OfferedLines& lines,
                                           const GivenLineRange& given) = 0;
  virtual void select_function_lines_dialog(const OfferedLines& lines,
                                            const GivenSelection& given) = 0;

  // What earlier runs have told of values is gone, and the user's own rows are no longer ticked.
  virtual void clear_handle_input_trace_info() = 0;
};
