#include "canvas/widgets/linked_scroll_bar.h"

#include <QPainter>
#include <QStyleOptionSlider>

#include "canvas/drawing/canvas_colors.h"

namespace {

constexpr QRgb handle_color = 0xff6a6e72;

}  // namespace

LinkedScrollBar::LinkedScrollBar(Qt::Orientation orientation, QWidget* parent)
    : QScrollBar(orientation, parent) {
  setAttribute(Qt::WA_Hover);  // repaints when the pointer comes and goes
}

bool LinkedScrollBar::event(QEvent* event) {
  const bool is_done = QScrollBar::event(event);
  if (event->type() == QEvent::Polish || event->type() == QEvent::StyleChange)
    setAttribute(Qt::WA_OpaquePaintEvent);  // which a style sheet takes from it
  return is_done;
}

void LinkedScrollBar::paintEvent(QPaintEvent*) {
  QStyleOptionSlider option;
  initStyleOption(&option);
  const QRect handle =
      style()->subControlRect(QStyle::CC_ScrollBar, &option, QStyle::SC_ScrollBarSlider, this);
  QPainter painter(this);
  painter.fillRect(rect(), QColor(desk_color));
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(underMouse() || isSliderDown() ? muted_text_color : handle_color));
  painter.drawRoundedRect(handle.adjusted(2, 2, -2, -2), 3, 3);
}
