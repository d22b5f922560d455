#pragma once

#include <QDockWidget>
#include <QTimer>
#include <functional>

#include "base/ui_text.h"

class CanvasHost;
class ConsoleText;
class Debugger;
class QLineEdit;
class QPushButton;
class VariablesTree;

// Shows how a debugged program goes, and has the buttons that lead it on.
class DebuggerPanel : public QDockWidget {
  Q_OBJECT
 public:
  DebuggerPanel(Debugger& debugger, CanvasHost& host);

  ConsoleText* const output_text;
  QLineEdit* const command_input;
  VariablesTree* const variablesTree;

  // When another dock has come or gone: the code gets or gives the difference.
  void take_height();

 protected:
  void closeEvent(QCloseEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  void setup_ui();
  QLayout* make_buttons();
  void connect_signals();
  void send_command();
  void update_buttons();
  void say_why_not(const UiText& reason);
  void fit_content();
  void share_height(bool is_in_front);

  Debugger& debugger_;
  CanvasHost& host_;
  std::vector<std::pair<QPushButton*, std::function<bool()>>> buttons_;  // with when each is useful
  QTimer button_timer_;
  bool is_in_front_ = false;  // of the docks that share its place
  int height_in_front_ = 0;   // as the user has left it; 0 until he has seen it
};
