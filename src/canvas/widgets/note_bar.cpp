#include "canvas/widgets/note_bar.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QRegularExpression>

#include "canvas/widgets/wrapping_layout.h"

namespace {

// A label breaks no word, such as a long file name, and would cut it.
QString breakable(QString text) {
  constexpr QChar zero_width_space(0x200b);
  static const QRegularExpression long_word("([\\w.]{30})(?=[\\w.])",
                                            QRegularExpression::UseUnicodePropertiesOption);
  return text.replace(long_word, QString("\\1") + zero_width_space);
}

// The second of two quick clicks was meant for the note that stood here before.
struct AnswerButton : QPushButton {
  using QPushButton::QPushButton;
  void mouseDoubleClickEvent(QMouseEvent*) override {}
};

}  // namespace

NoteBar::NoteBar(QWidget* parent, QRgb color)
    : QFrame(parent), label_(new QLabel), answers_(new WrappingLayout) {
  setStyleSheet(QString("NoteBar { background: #232527; border-left: 3px solid %1; }"
                        "NoteBar QLabel { color: #e6eaed; }")
                    .arg(QColor(color).name()));
  label_->setWordWrap(true);
  QSizePolicy policy = label_->sizePolicy();
  policy.setHorizontalPolicy(QSizePolicy::Expanding);
  policy.setHorizontalStretch(1);  // the answers take no more than they need
  label_->setSizePolicy(policy);
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(10, 4, 4, 4);
  row->setSpacing(6);
  row->addWidget(label_);
  row->addLayout(answers_);
  connect(label_, &QLabel::linkActivated, this, &NoteBar::address_clicked);
  answers_->setAlignment(Qt::AlignRight);
  answers_->setSpacing(6);
  static_cast<QVBoxLayout*>(parent->layout())->insertWidget(0, this);
}

void NoteBar::put_away() {
  hide();
  deleteLater();
}

void NoteBar::show_note(const QString& text, const QList<Answer>& answers) {
  label_->setTextFormat(Qt::PlainText);
  label_->setText(breakable(text));
  setMinimumHeight(0);
  for (QWidget* button : std::exchange(buttons_, {})) button->deleteLater();
  for (const Answer& answer : answers) {
    auto* button = new AnswerButton(answer.text);
    button->setFocusPolicy(Qt::TabFocus);
    connect(button, &QPushButton::clicked, this, answer.give);
    answers_->addWidget(button);
    buttons_ += button;
  }
  show();
}

void NoteBar::show_note(const QString& text, const QUrl& address, const QList<Answer>& answers) {
  show_note(text, answers);
  constexpr int longest_shown = 60;  // a label can't break it
  QString shown = address.toDisplayString();
  if (shown.size() > longest_shown) shown = shown.first(longest_shown) + "…";
  label_->setTextFormat(Qt::RichText);
  label_->setText(QString("%1<br><a href=\"%2\">%3</a>")
                      .arg(text.toHtmlEscaped(),
                           address.toString(QUrl::FullyEncoded).toHtmlEscaped(),
                           shown.toHtmlEscaped()));
}

// Beside the answers there must be room for some words.
void NoteBar::resizeEvent(QResizeEvent* event) {
  const bool is_narrow =
      width() < answers_->sizeHint().width() + fontMetrics().averageCharWidth() * 40;
  static_cast<QBoxLayout*>(layout())->setDirection(is_narrow ? QBoxLayout::TopToBottom
                                                             : QBoxLayout::LeftToRight);
  setMinimumHeight(heightForWidth(width()));  // or a low window would cut the text
  QFrame::resizeEvent(event);
}
