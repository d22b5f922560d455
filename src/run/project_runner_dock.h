#pragma once

#include <QDockWidget>

#include "canvas/user_settings.h"

class ProjectRunner;
class QLineEdit;

// The buttons that run programs and show what was traced, and the line in which the user answers a
// program. The numbers are what a user says to press them.
class ProjectRunnerDock : public QDockWidget {
  Q_OBJECT
 public:
  ProjectRunnerDock(ProjectRunner& runner, const UserSettings& settings);

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  ProjectRunner& runner_;
  QLineEdit* const input_line_;
};
