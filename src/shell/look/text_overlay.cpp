#include "shell/look/text_overlay.h"

#include <QBitmap>
#include <QGuiApplication>
#include <QLabel>
#include <QPainter>
#include <QScreen>
#include <QVBoxLayout>

TextOverlay::TextOverlay(QWidget* parent) : QDialog(parent), label_(new QLabel) {
  // Wayland gives the keyboard to new windows, except to these.
  setWindowFlags(Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowTransparentForInput);
  setAttribute(Qt::WA_TranslucentBackground);
  setAttribute(Qt::WA_ShowWithoutActivating);
  setMinimumWidth(500);
  label_->setTextFormat(Qt::PlainText);
  label_->setWordWrap(true);
  label_->setAlignment(Qt::AlignTop);  // it may have room for a second line
  label_->setMaximumWidth(1000);
  label_->setTextInteractionFlags(Qt::NoTextInteraction);
  label_->setStyleSheet("color: red; font-size: 48pt; font-weight: bold;");
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(label_);
  move_into_sight();
}

void TextOverlay::set_text(const QString& text) {
  label_->setText(text);
  if (text.isEmpty()) return hide();
  adjustSize();
  move_into_sight();
  if (qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY")) cut_out_text();
  show();
}

void TextOverlay::set_place(const QPoint& place) {
  constexpr int far = 100'000;  // what is further away can't be added up
  place_ = {std::clamp(place.x(), -far, far), std::clamp(place.y(), -far, far)};
  move_into_sight();
}

// The window is often wider than its text.
void TextOverlay::move_into_sight() {
  const QRect text = label_->fontMetrics().boundingRect(
      label_->geometry(), Qt::AlignTop | Qt::TextWordWrap, label_->text());
  const QScreen* screen = QGuiApplication::screenAt(place_ + text.center());
  if (!screen) screen = QGuiApplication::primaryScreen();
  const QRect room = screen->availableGeometry();
  const QPoint most = room.bottomRight() - text.bottomRight();
  const QPoint least = room.topLeft() - text.topLeft();
  move(std::max(std::min(place_.x(), most.x()), least.x()),
       std::max(std::min(place_.y(), most.y()), least.y()));
}

// Where no compositor runs, the window would stand on a black ground.
void TextOverlay::cut_out_text() {
  QImage picture(size(), QImage::Format_ARGB32_Premultiplied);
  picture.fill(Qt::transparent);
  render(&picture, {}, {}, DrawChildren | IgnoreMask);  // that of the last text
  setMask(QBitmap::fromImage(picture.createAlphaMask()));
}
