#pragma once

#include "base/ordered_json.h"
#include "base/result.h"

class GeneratorColumns;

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
  GeneratorColumns& columns_;
  const Language language_;
  const QString sample_folder_;
  QString current_config_name_;  // full path of the file that was loaded last
};
