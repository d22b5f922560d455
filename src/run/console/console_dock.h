#pragma once

#include <QDockWidget>
#include <QPointer>

#include "canvas/user_settings.h"
#include "run/console/console_text.h"

class ChildProgram;
class QLineEdit;
class QPushButton;

// Shows what programs print and searches in it. Its one line also takes commands for a shell.
class ConsoleOutputDock : public QDockWidget {
  Q_OBJECT
 public:
  ConsoleOutputDock(const UserSettings& settings, const QString& window_name);
  ~ConsoleOutputDock() override { keep_place(); }

  const QPointer<ConsoleText> console_output;  // can go to another window and end there
  QLineEdit* const search_line_edit;
  QPushButton* const terminal_command_button;
  QPushButton* const clear_button;

  // In which commands run.
  void set_folder(const QString& folder) { folder_ = folder; }
  void run_command();
  // False while another one runs.
  bool execute_command(const QString& command);
  // Ends the commands and has the other programs of the console ended.
  void close_processes();

  // Into the bottom of the main window, above the runner.
  void reDockConsoleWindow(QDockWidget* run_code_window);
  // Whether it was a window of its own when the user saw it last.
  bool has_floated() const { return has_floated_; }
  void setVisible(bool visible) override;
  // What the code can't give, the screen does. Only works when the dock has been laid out.
  void take_height();

 signals:
  void command_finished();
  void processes_closing();
  void pointer_entered();

 protected:
  void closeEvent(QCloseEvent* event) override;
  void enterEvent(QEnterEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  void keep_place();
  QLayout* make_controls();
  void fit_content();
  int wanted_height() const;

  const Language language_;
  QString folder_;
  QPointer<ChildProgram> command_;  // the last one
  int docked_height_ = 0;           // when it was hidden
  bool has_floated_;
};
