#include "canvas/completion/voice_word_list_popup.h"

#include <QApplication>
#include <QEvent>
#include <QPushButton>
#include <QStyleOptionButton>
#include <QStylePainter>

#include "canvas/drawing/canvas_colors.h"
#include "canvas/drawing/code_metrics.h"

// A word, and the number with which it can be chosen, or 0.
class WordButton : public QPushButton {
 public:
  static constexpr int padding = 6;
  static constexpr int room_for_number = 36;

  explicit WordButton(QWidget* popup) : QPushButton(popup) { setFocusPolicy(Qt::NoFocus); }

  void show_word(const QString& word, int number, int widest) {
    ensurePolished();
    const int room = widest - (number ? room_for_number : 0) - 2 * padding;
    const QString text = fontMetrics().elidedText(word, Qt::ElideMiddle, room);
    setText(QString(text).replace('&', "&&"));
    if (std::exchange(number_, number) != number) update();
  }
  int wanted_width() const { return sizeHint().width() + (number_ ? room_for_number : 0); }

 protected:
  void paintEvent(QPaintEvent*) override {
    QStylePainter painter(this);
    QStyleOptionButton option;
    initStyleOption(&option);
    painter.drawControl(QStyle::CE_PushButtonBevel, option);
    option.rect.setWidth(sizeHint().width());  // the word stands at the left
    painter.drawControl(QStyle::CE_PushButtonLabel, option);
    if (!number_) return;
    const bool is_pointed_at = option.state & QStyle::State_MouseOver;
    const QRectF frame(width() - 25.5, 3.5, 22, height() - 8);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QColor(is_pointed_at ? text_color : edge_color));
    painter.drawRoundedRect(frame, 3, 3);
    painter.setFont(code_font(CodeFont::Small));
    painter.setPen(QColor(is_pointed_at ? chosen_text_color : muted_text_color));
    painter.drawText(frame, Qt::AlignCenter, QString::number(number_));
  }

 private:
  int number_ = 0;
};

namespace {

constexpr int popup_margin = 6;  // with the edge
constexpr int row_height = 24;
constexpr int gap_to_text = 2;
constexpr int gap_between_words = 2;  // side by side

}  // namespace

VoiceWordListPopup::VoiceWordListPopup(Qt::Orientation direction, QWidget* window)
    : QWidget(new QWidget(window)), direction_(direction) {
  setAttribute(Qt::WA_StyledBackground);
  setAttribute(Qt::WA_NoMousePropagation);
  hide();
  connect(qApp, &QApplication::focusChanged, this, &QWidget::hide);
}

bool VoiceWordListPopup::add_word_list(const QStringList& words, const QRect& text,
                                       QWidget& shown_in, bool with_numbers) {
  QWidget* window = shown_in.window();
  const QRect room(shown_in.mapTo(window, QPoint()), shown_in.size());
  const QRect line(window->mapFromGlobal(text.topLeft()), text.size());
  const int above = line.top() - gap_to_text - room.top();
  const int below = room.bottom() - line.bottom() - gap_to_text;
  const auto rows_in = [](int height) { return (height - 2 * popup_margin) / row_height; };
  if (words.isEmpty() || rows_in(std::max(above, below)) < 1 || !room.intersects(line) ||
      !window->isActiveWindow()) {
    hide();
    return false;
  }
  QWidget& ground = *parentWidget();
  if (ground.parentWidget() != window) ground.setParent(window);
  const int all_rows = lay_out(words, with_numbers, room.width());
  // The lines above are those that somebody has just written.
  constexpr int enough_rows = 5;
  const bool goes_below = rows_in(below) >= std::min(all_rows, enough_rows) || below >= above;
  const int rows = std::min(all_rows, rows_in(goes_below ? below : above));
  QRect shown;
  for (int i = 0; i < buttons_.size(); ++i) {
    const QRect place = buttons_[i]->geometry();
    const bool fits = i < words.size() && place.top() < popup_margin + rows * row_height;
    buttons_[i]->setVisible(fits);
    if (fits) shown |= place;
  }
  const QRect popup = shown.marginsAdded({popup_margin, popup_margin, popup_margin, popup_margin});
  const int left =
      line.left() - (direction_ == Qt::Vertical ? popup_margin + WordButton::padding : 0);
  ground.setGeometry(
      std::max(std::min(left, room.right() + 1 - popup.width()), room.left()),
      goes_below ? line.bottom() + 1 + gap_to_text : line.top() - gap_to_text - popup.height(),
      popup.width(), popup.height());
  resize(popup.size());
  for (QWidget* widget = &shown_in; widget; widget = widget->parentWidget())
    widget->installEventFilter(this);
  ground.show();
  ground.raise();
  show();
  return true;
}

// Gives back how many rows there are.
int VoiceWordListPopup::lay_out(const QStringList& words, bool with_numbers, int room) {
  const bool is_list = direction_ == Qt::Vertical;
  int widest = is_list ? 70 - 2 * popup_margin : 0;
  for (int i = 0; i < words.size(); ++i) {
    if (i == buttons_.size()) {
      buttons_ += new WordButton(this);
      connect(buttons_[i], &QPushButton::clicked, this, [this, i] { emit clicked(i); });
    }
    const int number = first_number + i;
    buttons_[i]->show_word(words[i], with_numbers && number <= last_number ? number : 0,
                           room - 2 * popup_margin);
    widest = std::max(widest, buttons_[i]->wanted_width());
  }
  int rows = 1;
  int x = popup_margin;
  for (int i = 0; i < words.size(); ++i) {
    const int width = is_list ? widest : buttons_[i]->wanted_width();
    if (i > 0 && (is_list || x + width + popup_margin > room)) {
      ++rows;
      x = popup_margin;
    }
    buttons_[i]->setGeometry(x, popup_margin + (rows - 1) * row_height, width, row_height);
    x += width + gap_between_words;
  }
  return rows;
}

// From the window and all in it that holds the text.
bool VoiceWordListPopup::eventFilter(QObject*, QEvent* event) {
  const QEvent::Type type = event->type();
  if (type == QEvent::Move || type == QEvent::Resize || type == QEvent::Hide ||
      type == QEvent::WindowDeactivate)
    hide();
  return false;
}

void VoiceWordListPopup::hideEvent(QHideEvent*) {
  parentWidget()->resize(0, 0);  // and not hidden, which would concern the window
  emit closed();
}

// Whoever scrolls means the text below.
void VoiceWordListPopup::wheelEvent(QWheelEvent*) { hide(); }
