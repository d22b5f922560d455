#pragma once

#include <QObject>
#include <QPointer>
#include <QString>
#include <functional>
#include <mutex>

// A text that several threads read and replace.
class SharedText {
 public:
  explicit SharedText(QString text) : text_(std::move(text)) {}

  QString text() const {
    const std::scoped_lock lock(mutex_);
    return text_;
  }
  void set_text(const QString& text) {
    const std::scoped_lock lock(mutex_);
    text_ = text;
  }

 private:
  mutable std::mutex mutex_;
  QString text_;
};

// What the whole program shares. Start-up fills it before the first window; from then on only the
// shared text changes.
struct AppState {
  bool quiet_mode = false;  // true silences the diagnostic printers
  QString res_folder_path;  // settings, word lists and keys of the user
  QString error_log_file;
  SharedText shared_text_value{QString(2048, ' ')};
  QPointer<QObject> main_window_instance;

  // Called when the completion agent, or the speech recogniser (`again` after a failed start), is
  // to begin its work. Whoever owns them puts the start here.
  std::function<void(QObject* main_window)> completion_connect_hook = [](QObject*) {};
  std::function<void(bool again)> recognizer_start_hook = [](bool) {};
};

AppState& app_state();
