#pragma once

#include <QInputDialog>
#include <functional>

#include "canvas/user_settings.h"

// Asks for the name of a file or folder.
class NameDialog : public QObject {
  Q_OBJECT
 public:
  NameDialog(QWidget& window, const UserSettings& settings)
      : window_(window), settings_(settings) {}

  struct Question {
    QString default_file_name = {};  // proposed
    UiText labeltext =
        ui_text("Please enter name for the new file or folder:", "请输入文件或文件夹的名称：");
    UiText accept_label = ui_text("Finish", "完成");
    UiText cancel_label = ui_text("Cancel", "取消");
  };
  // Returns at once. The answer is the text as typed, empty when the user did not want one.
  using Answer = std::function<void(const QString& name)>;
  void create_dialog_to_input(const Question& question, const Answer& answer);

 signals:
  void asked(QInputDialog* dialog);

 private:
  QWidget& window_;
  const UserSettings& settings_;
};
