#pragma once

#include <QDockWidget>
#include <QPointer>

#include "canvas/user_settings.h"

class Debugger;
class ProjectRunner;
class QLineEdit;
class QPushButton;
class QTextEdit;

// The buttons that run programs and show what was traced, and the line in which the user answers a
// program. The numbers are what a user says to press them.
class ProjectRunnerDock : public QDockWidget {
  Q_OBJECT
 public:
  ProjectRunnerDock(ProjectRunner& runner, Debugger& debugger, const UserSettings& settings);

  // What is typed there while a program runs goes to the line for answers.
  void take_answers_from(QTextEdit& output);

  QPushButton* const AI_suggestions_button;  // does nothing by itself

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  void fit_content();
  void share_height(bool is_in_front);

  ProjectRunner& runner_;
  QLineEdit* const input_line_;
  QPointer<QTextEdit> output_;
};
