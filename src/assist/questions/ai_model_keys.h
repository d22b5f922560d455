#pragma once

#include <QObject>

#include "base/ui_text.h"

class FileWriter;

// Which AI model is asked, and the user's keys, which only the user can read on disk.
class AiModelKeys : public QObject {
  Q_OBJECT
 public:
  using QObject::QObject;

  // Each once, in the order in which they are offered.
  static const QStringList& known_ai_models();

  // Reads the file in this folder, and keeps it up to date from now on.
  void load(const QString& res_folder_path);

  const QString& current_ai_model() const { return current_ai_model_; }  // empty for none
  QString current_ai_model_key() const { return key(current_ai_model_); }
  bool has_key(const QString& model) const { return !key(model).isEmpty(); }

  // The model is the current one from now on. An empty key stands for the one that it has; when it
  // has none, nothing changes.
  void change_ai_model(const QString& model, const QString& key);

 signals:
  void changed();
  void write_failed(const UiText& error);

 private:
  struct Entry {
    QString name;  // a model, or "using" for the current one
    QString value;
  };
  QString key(const QString& model) const;
  void set_entry(const QString& name, const QString& value);

  QString current_ai_model_;
  QList<Entry> ai_model_keys_;  // the lines of the file
  QString path_;
  FileWriter* writer_ = nullptr;
};
