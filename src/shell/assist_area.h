#pragma once

#include "assist/checks/code_checks.h"
#include "assist/suggestions/agent_completion.h"

class Messenger;
class NoteBar;
class QPushButton;

// What programs beside ours say about the code, and how the user switches that on and off.
class AssistArea : public QObject {
  Q_OBJECT
 public:
  // What the user is to know about the agent stands above the canvases.
  AssistArea(CanvasHost& host, Messenger& messenger, QWidget& canvases);

  AgentCompletion agent;
  CodeChecks checks;

  // It switches the suggestions, and shows whether they come.
  void set_button(QPushButton& button);
  // The user works there from now on.
  void follow_canvas(CanvasScene& scene) { checks.follow(scene); }
  void close(QDeadlineTimer deadline);

 private:
  void stop_supermaven();
  void show_state(QPushButton& button) const;
  void show_address(const QUrl& address);
  void put_away_note();

  CanvasHost& host_;
  Messenger& messenger_;
  QWidget& canvases_;
  QPointer<NoteBar> note_;
};
