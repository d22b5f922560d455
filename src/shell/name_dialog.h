#pragma once

#include <QObject>
#include <QPointer>
#include <functional>

class QInputDialog;

// Asks for the name of a file or folder. The buttons can also be pressed by voice.
class NameDialog : public QObject {
  Q_OBJECT
 public:
  explicit NameDialog(QWidget& window) : window_(window) {}

  struct Question {
    QString default_file_name = {};  // proposed
    QString labeltext = "Please enter name for the new file or folder:";
    QString accept_label = "Finish";
    QString cancel_label = "Return";
  };
  // Returns at once. The answer is the text as typed, empty when the user did not want one.
  using Answer = std::function<void(const QString& name)>;
  void create_dialog_to_input(const Question& question, const Answer& answer);

  bool name_dialog_open() const;
  void click_ok_button() const;
  void click_cancel_button() const;

 private:
  QWidget& window_;
  QPointer<QInputDialog> input_dialog_;
};
