#pragma once

#include <QObject>

#include "base/ordered_json.h"
#include "base/result.h"

class GeneratorColumns;
class QFileDialog;

// Whether nothing is left of the settings that were kept for the next start. Waits for programs of
// the system, so it is for other threads than the window's.
bool remove_stored_settings(const QString& platform = QSysInfo::kernelType());

// The values of the columns, kept for the next start and in configuration files of the user.
class GeneratorSettings : public QObject {
  Q_OBJECT
 public:
  // What the first start shows stands in `sample_folder`. Dialogs belong to the columns' window.
  GeneratorSettings(GeneratorColumns& columns, Language language, const QString& sample_folder);

  void load_settings();
  void save_settings();
  void delete_settings();

  void save_config();
  // Without a path, the user chooses one.
  void load_config(const QString& file_path = {});

 signals:
  void told(const QString& text);

 private:
  void choose_config();
  Result<> apply_config(const JsonObject& config, const QString& path);
  QFileDialog* new_dialog(const UiText& title, const QString& folder);
  void tell(const UiText& text);

  GeneratorColumns& columns_;
  const Language language_;
  const QString sample_path_;
  QString current_config_name_;  // full path of the file that was loaded last
};
