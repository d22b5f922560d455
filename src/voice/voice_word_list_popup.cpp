#include "voice/voice_word_list_popup.h"

#include <QApplication>
#include <QEvent>
#include <QPainterPath>
#include <QPushButton>
#include <QStyleOptionButton>
#include <QStylePainter>

#include "canvas/drawing/canvas_colors.h"
#include "canvas/drawing/code_metrics.h"

// A word, and the number with which it can be chosen, or 0.
class WordButton : public QPushButton {
 public:
  static constexpr int room_for_number = 36;

  using QPushButton::QPushButton;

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
  static constexpr int padding = 6;

  int number_ = 0;
};

namespace {

constexpr int popup_margin = 6;   // with the edge
constexpr int first_letter = 12;  // of a word, from the left
constexpr int row_height = 24;
constexpr int gap_to_text = 2;

}  // namespace

VoiceWordListPopup::VoiceWordListPopup(Qt::Orientation direction, QWidget* window)
    : QWidget(window), direction_(direction) {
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
  const bool is_list = direction_ == Qt::Vertical;
  const int wanted_rows = is_list ? int(words.size()) : 1;
  const bool goes_below = rows_in(below) >= std::min(wanted_rows, rows_in(above));
  const int rows = std::min(wanted_rows, rows_in(goes_below ? below : above));
  if (rows < 1 || !window->isActiveWindow()) {
    hide();
    return false;
  }
  if (parentWidget() != window) setParent(window);

  const int count = is_list ? rows : int(words.size());
  while (buttons_.size() < count) {
    auto* button = new WordButton(this);
    button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QPushButton::clicked, this,
            [this, index = int(buttons_.size())] { emit clicked(index); });
    buttons_ += button;
  }
  int width = 70 - 2 * popup_margin;
  for (int i = 0; i < count; ++i) {
    const int number = first_number + i;
    buttons_[i]->show_word(words[i], with_numbers && number <= last_number ? number : 0,
                           room.width() - 2 * popup_margin);
    width = std::max(width, buttons_[i]->wanted_width());
  }
  QPoint place(popup_margin, popup_margin);
  for (int i = 0; i < buttons_.size(); ++i) {
    buttons_[i]->setVisible(i < count);
    if (i >= count) continue;
    const int cell_width = is_list ? width : buttons_[i]->wanted_width();
    buttons_[i]->setGeometry({place, QSize(cell_width, row_height)});
    place += is_list ? QPoint(0, row_height) : QPoint(cell_width + 2, 0);
  }
  const QRect last = buttons_[count - 1]->geometry();
  const QSize size(last.right() + 1 + popup_margin, last.bottom() + 1 + popup_margin);
  const int left = line.left() - (is_list ? first_letter : 0);
  const int x = std::max(std::min(left, room.right() + 1 - size.width()), room.left());
  const int y =
      goes_below ? line.bottom() + 1 + gap_to_text : line.top() - gap_to_text - size.height();
  setGeometry({{x, y}, size});
  for (QWidget* widget = &shown_in; widget; widget = widget->parentWidget())
    widget->installEventFilter(this);
  show();
  raise();
  return true;
}

// From the window and all in it that holds the text.
bool VoiceWordListPopup::eventFilter(QObject*, QEvent* event) {
  const QEvent::Type type = event->type();
  if (type == QEvent::Move || type == QEvent::Resize || type == QEvent::Hide ||
      type == QEvent::WindowDeactivate)
    hide();
  return false;
}

void VoiceWordListPopup::resizeEvent(QResizeEvent*) {
  QPainterPath edge;
  edge.addRoundedRect(rect(), 5, 5);
  setMask(QRegion(edge.toFillPolygon().toPolygon()));
}

void VoiceWordListPopup::hideEvent(QHideEvent*) { emit closed(); }
