#include "shell/text_overlay.h"

#include <QBitmap>
#include <QGuiApplication>
#include <QLabel>
#include <QPainter>
#include <QVBoxLayout>

TextOverlay::TextOverlay(QWidget* parent) : QDialog(parent), label_(new QLabel) {
  // Wayland gives the keyboard to new windows, except to these.
  setWindowFlags(Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowTransparentForInput);
  setAttribute(Qt::WA_TranslucentBackground);
  setAttribute(Qt::WA_ShowWithoutActivating);
  setMinimumWidth(500);
  label_->setTextFormat(Qt::PlainText);
  label_->setWordWrap(true);
  label_->setMaximumWidth(1000);
  label_->setTextInteractionFlags(Qt::NoTextInteraction);
  label_->setStyleSheet("color: red; font-size: 48pt; font-weight: bold;");
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(label_);
  move(10, 500);
}

void TextOverlay::set_text(const QString& text) {
  label_->setText(text);
  if (text.isEmpty()) return hide();
  adjustSize();
  if (!QGuiApplication::platformName().startsWith("wayland")) cut_out_text();
  show();
}

// Where no compositor runs, the window would stand on a black ground.
void TextOverlay::cut_out_text() {
  QImage picture(size(), QImage::Format_ARGB32_Premultiplied);
  picture.fill(Qt::transparent);
  render(&picture, {}, {}, DrawChildren | IgnoreMask);  // that of the last text
  setMask(QBitmap::fromImage(picture.createAlphaMask()));
}
