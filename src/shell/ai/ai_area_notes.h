#pragma once

#include <QHash>
#include <QPointer>

#include "assist/debugging/debug_agent_window.h"

class NoteBar;
class QMainWindow;

// What the user is told and asked above the text of the AI area. Nothing there takes his keys.
class AiAreaNotes : public QObject {
 public:
  // `show_area` brings the area into sight and gives what the notes stand above.
  AiAreaNotes(QMainWindow& window, const Language& language,
              const std::function<QWidget*()>& show_area);

  // About the text, until another one is shown. `give` puts it away when it has served.
  NoteBar* show_note(const UiText& text, const UiText& answer, const std::function<void()>& give,
                     const UiText& close = ui_text("Close", "关闭"));
  void put_away_note();
  // Stays, whatever the area shows, until the user closes it or a newer one comes.
  void tell(const UiText& text);
  // Both: the user has read them and goes on.
  void put_away_notes();
  // What an agent waits for. Stays until the next one takes its place.
  void show_step(const DebugStep& step);

  // A question that stays until the user answers it or `subject` goes. `answer` hears once what he
  // has chosen, or else no.
  void ask(const UiText& question, const UiText& yes, const UiText& no,
           const std::function<void(bool)>& answer, const QObject* subject);
  // Answers what is still open with no: the window goes.
  void refuse_questions();

  // The area goes, and none comes back any more.
  void leave_area() { notes_.clear(); }

 private:
  NoteBar* add_note();
  void answer_question(NoteBar* question, bool answer);

  QMainWindow& window_;
  const Language& language_;
  const std::function<QWidget*()> show_area_;

  QList<NoteBar*> notes_;  // the newest last
  QPointer<NoteBar> note_;
  QPointer<NoteBar> told_;
  QPointer<NoteBar> step_;
  QHash<NoteBar*, std::function<void(bool)>> questions_;  // that are open
};
