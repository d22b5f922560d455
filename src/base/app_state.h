#pragma once

#include <QObject>
#include <QPointer>
#include <QString>
#include <functional>

// What the whole program shares. Start-up fills it before the first window.
struct AppState {
  bool quiet_mode = false;  // true silences the diagnostic printers
  QString res_folder_path;  // settings, word lists and keys of the user
  QString error_log_file;
  QPointer<QObject> main_window_instance;

  // Called when the speech recogniser is to begin its work, `again` after a failed start. Whoever
  // owns it puts the start here.
  std::function<void(bool again)> recognizer_start_hook = [](bool) {};
};

AppState& app_state();
