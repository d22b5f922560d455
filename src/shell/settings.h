#pragma once

#include <QHash>

#include "canvas/document/file_writer.h"
#include "canvas/user_settings.h"

// Keeps the user's choices from one start to the next, each kind in a small file of its own. The
// whole program reads them in `values`.
class Settings : public QObject {
  Q_OBJECT
 public:
  // Reads what the files in the folder `res_path` hold.
  Settings(const QString& res_path, UserSettings& values);

  void set_english() { set_language(Language::English); }
  void set_chinese() { set_language(Language::Chinese); }

  void set_display_mode(DisplayMode mode, bool value);

  void switch_use_small_keyboard_selection();
  void switch_speech_model_live_improvement();

  // Waits until the files hold the last choices.
  void finish_writing(QDeadlineTimer patience);

 signals:
  void display_modes_changed();
  void mode_switched_on(const UiText& message);
  void write_failed(const UiText& error);

 private:
  void set_language(Language language);
  bool read_flag(const QString& name);
  void read_display_modes();
  void record_display_modes_selection();
  QByteArray read(const QString& name, qint64 size);
  void write(const QString& name, const QByteArray& content);

  const QString res_path_;
  UserSettings& values_;
  QHash<QString, FileWriter*> writers_;  // by the file's name, children of this
};
