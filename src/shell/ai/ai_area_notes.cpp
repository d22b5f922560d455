#include "shell/ai/ai_area_notes.h"

#include <QApplication>
#include <QMainWindow>

#include "canvas/widgets/note_bar.h"

AiAreaNotes::AiAreaNotes(QMainWindow& window, const Language& language,
                         const std::function<QWidget*()>& show_area)
    : window_(window), language_(language), show_area_(show_area) {}

// In a low window there is room for the newest only. The others come back when it has gone.
NoteBar* AiAreaNotes::add_note() {
  QWidget* const area = show_area_();
  constexpr int enough_height = 650;
  if (window_.height() < enough_height)
    for (NoteBar* older : std::as_const(notes_))
      if (!older->isAncestorOf(window_.focusWidget())) older->hide();  // else the keys would go on
  auto* note = new NoteBar(area);
  notes_ += note;
  connect(note, &QObject::destroyed, this, [this, note] {
    notes_.removeOne(note);
    if (!notes_.isEmpty()) notes_.last()->show();
  });
  return note;
}

NoteBar* AiAreaNotes::show_note(const UiText& text, const UiText& answer,
                                const std::function<void()>& give, const UiText& close) {
  put_away_note();
  note_ = add_note();
  note_->show_note(text.in(language_), {{answer.in(language_), give},
                                        {close.in(language_), [this] { put_away_note(); }}});
  return note_;
}

void AiAreaNotes::put_away_note() {
  if (note_) note_->put_away();
}

void AiAreaNotes::put_away_notes() {
  put_away_note();
  if (told_) told_->put_away();
}

void AiAreaNotes::tell(const UiText& text) {
  if (told_) told_->put_away();
  told_ = add_note();
  told_->show_note(text.in(language_), {{ui_text("Close", "关闭").in(language_),
                                         [note = told_.get()] { note->put_away(); }}});
}

void AiAreaNotes::show_step(const DebugStep& step) {
  if (step_) step_->put_away();
  const QString text = step.text.in(language_);
  if (text.isEmpty()) return;
  QList<NoteBar::Answer> answers;
  for (const auto& [name, take] : step.choices) answers += {name.in(language_), take};
  step_ = add_note();
  step_->show_note(text, answers);
  QApplication::alert(&window_);  // the user may be in the program that he was to run
}

void AiAreaNotes::ask(const UiText& question, const UiText& yes, const UiText& no,
                      const std::function<void(bool)>& answer, const QObject* subject) {
  NoteBar* note = add_note();
  const auto give = [=, this](bool is_yes) { return [=, this] { answer_question(note, is_yes); }; };
  note->show_note(question.in(language_),
                  {{yes.in(language_), give(true)}, {no.in(language_), give(false)}});
  questions_.insert(note, answer);
  QApplication::alert(&window_);  // the user may be in the browser, where a tool of his waits
  connect(subject, &QObject::destroyed, note, give(false));
}

void AiAreaNotes::answer_question(NoteBar* question, bool answer) {
  const std::function<void(bool)> hear = questions_.take(question);
  if (!hear) return;
  question->put_away();
  hear(answer);
}

void AiAreaNotes::refuse_questions() {
  for (NoteBar* question : questions_.keys()) answer_question(question, false);
}
