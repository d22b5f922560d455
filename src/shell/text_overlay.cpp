#include "shell/text_overlay.h"

#include <QBitmap>
#include <QLabel>
#include <QPainter>
#include <QVBoxLayout>

TextOverlay::TextOverlay() : label_(new QLabel) {
  setWindowTitle("输入穿透覆盖层");
  setWindowFlags(Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint |
                 Qt::WindowTransparentForInput);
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
  // Where no compositor runs, the window would stand on a black ground.
  QImage picture(size(), QImage::Format_ARGB32_Premultiplied);
  picture.fill(Qt::transparent);
  render(&picture, {}, {}, DrawChildren);
  setMask(QBitmap::fromImage(picture.createAlphaMask()));
  show();
}
