#pragma once

#include <QString>

// What the whole program shares. Start-up fills it before the first window.
struct AppState {
  bool quiet_mode = false;  // true silences the diagnostic printers
  QString error_log_file;
};

AppState& app_state();
