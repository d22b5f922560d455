#pragma once

#include <QObject>
#include <QStringList>

#include "base/ui_text.h"

// Questions to the AI that the user keeps, in a file with a blank line between two of them. The
// file is the user's: it is only appended to.
class PromptList : public QObject {
  Q_OBJECT
 public:
  using QObject::QObject;

  // Reads the file in this folder, which is created when it is missing.
  void read_prompts_file(const QString& res_folder_path);

  QStringList prompts() const { return prompts_ + unsaved_; }
  // Blank lines in it go, since they would end it. A blank text changes nothing.
  void add_prompt(const QString& text);

 signals:
  void write_failed(const UiText& error);

 private:
  void update();

  QString prompt_file_path_;
  QStringList prompts_;  // that the file holds
  QStringList unsaved_;  // the next update tries it again
  bool is_updating_ = false;
};
