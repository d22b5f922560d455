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

  // Called when the completion agent, or the speech recogniser (`again` after a failed start), is
  // to begin its work. Whoever owns them puts the start here.
  std::function<void(QObject* main_window)> completion_connect_hook = [](QObject*) {};
  std::function<void(bool again)> recognizer_start_hook = [](bool) {};
};

AppState& app_state();
