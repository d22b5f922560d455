#include "canvas/widgets/note_bar.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

NoteBar::NoteBar(QWidget* parent) : QFrame(parent), label_(new QLabel) {
  setStyleSheet(
      "NoteBar { background: #232527; border-left: 3px solid #ff7b6b; }"
      "NoteBar QLabel { color: #e6eaed; }");
  label_->setTextFormat(Qt::PlainText);
  label_->setWordWrap(true);
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(10, 4, 4, 4);
  row->setSpacing(6);
  row->addWidget(label_, 1);
}

void NoteBar::show_note(const QString& text, const QList<Answer>& answers) {
  label_->setText(text);
  for (QWidget* button : std::exchange(buttons_, {})) button->deleteLater();
  for (const Answer& answer : answers) {
    auto* button = new QPushButton(answer.text);
    button->setFocusPolicy(Qt::TabFocus);
    connect(button, &QPushButton::clicked, this, answer.give);
    layout()->addWidget(button);
    buttons_ += button;
  }
  show();
}
