#pragma once

#include "assist/server/server_relay.h"

// The main window as the answers of the server agent need it.
class AgentWindow {
 public:
  virtual ~AgentWindow() = default;

  // A note that needs no answer. Nothing takes the keys of whoever types.
  virtual void tell(const UiText& text) = 0;
  // Below its question, in the AI area.
  virtual void show_answer(const QString& text, const AgentRequest& request) = 0;
  // The same for code alone. Then it can be compared with the file for which it was asked, now if
  // the user is asked, or later.
  virtual void show_new_code(const QString& code, const AgentRequest& request,
                             bool offers_comparison) = 0;
  // Newer code is on its way, so the last one is no longer there to be compared.
  virtual void forget_new_code() = 0;
  // A file has come into the folder of the user's tools.
  virtual void tool_made() = 0;
  // The file is the one in which faults are looked for from now on. Its new text is on the canvas.
  virtual void run_target(const QString& file) = 0;
  // Calls back when the canvases' files are on disk, so that one can be changed.
  virtual void write_canvases(const std::function<void()>& written) = 0;
};
