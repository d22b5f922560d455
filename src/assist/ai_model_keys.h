#pragma once

#include <QHash>
#include <QObject>

#include "base/ui_text.h"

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
  QString current_ai_model_key() const { return ai_model_keys_.value(current_ai_model_); }
  bool has_key(const QString& model) const { return !ai_model_keys_.value(model).isEmpty(); }

  // The model is the current one from now on. An empty key stands for the one that it has; false
  // when it has none, and then nothing changes.
  bool change_ai_model(const QString& model, const QString& key);

 signals:
  void changed();
  void write_failed(const UiText& error);

 private:
  QString current_ai_model_;
  QHash<QString, QString> ai_model_keys_;
};
