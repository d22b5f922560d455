#include "assist/questions/answer_wait.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QPushButton>

#include "assist/questions/answer_source.h"
#include "canvas/drawing/canvas_colors.h"

namespace {

constexpr int moving_edge_height = 2;

}  // namespace

AnswerWait::AnswerWait(AnswerSource& source, Language language)
    : source_(source), language_(language), label_(new QLabel) {
  label_->setTextFormat(Qt::PlainText);
  label_->setWordWrap(true);
  QPalette colors = label_->palette();
  colors.setColor(QPalette::WindowText, QColor(text_color));
  label_->setPalette(colors);
  auto* cancel_button = new QPushButton(ui_text("Cancel", "取消").in(language));
  cancel_button->setFocusPolicy(Qt::TabFocus);
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(10, moving_edge_height + 6, 10, 0);
  row->addWidget(label_, 1);
  row->addWidget(cancel_button);
  connect(cancel_button, &QPushButton::clicked, &source, &AnswerSource::give_up);
  connect(&source, &AnswerSource::asking_changed, this, &AnswerWait::follow_source);
  movement_.setInterval(40);
  movement_.callOnTimeout(this, &AnswerWait::show_progress);
  asked_.start();
  if (!source.is_asking()) hide();
}

void AnswerWait::follow_source() {
  asked_.start();
  setVisible(source_.is_asking());
}

void AnswerWait::showEvent(QShowEvent*) {
  show_progress();
  movement_.start();
}

void AnswerWait::hideEvent(QHideEvent*) { movement_.stop(); }

void AnswerWait::show_progress() {
  const UiText state =
      source_.awaits_user()
          ? ui_text("Your decision is awaited.", "正在等待您的决定。")
          : ui_text("%1 is answering ...  %2 s", "%1 正在回答……  %2 秒")
                .arg(source_.asked_name().in(language_), QString::number(asked_.elapsed() / 1000));
  label_->setText(state.in(language_));
  update(0, 0, width(), moving_edge_height);
}

void AnswerWait::paintEvent(QPaintEvent*) {
  constexpr double period = 3000;
  const double progress = std::fmod(double(asked_.elapsed()), period) / period;
  const double length = width() * 0.28;
  QPainter painter(this);
  painter.fillRect(0, 0, width(), moving_edge_height, QColor(sheet_color));
  painter.fillRect(QRectF(progress * (width() + length) - length, 0, length, moving_edge_height),
                   QColor(note_color));
}
