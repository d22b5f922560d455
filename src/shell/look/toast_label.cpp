#include "shell/look/toast_label.h"

#include <QTimer>

ToastLabel::ToastLabel(const QString& message, int duration, QWidget* parent)
    : QLabel(message, parent) {
  setTextFormat(Qt::PlainText);  // it can quote files and services
  setAutoFillBackground(true);
  QPalette colors = palette();
  colors.setColor(backgroundRole(), QColor(0, 0, 0, 230));
  setPalette(colors);
  setAlignment(Qt::AlignCenter);
  setStyleSheet("color: red; font-size: 20px");
  setAttribute(Qt::WA_TransparentForMouseEvents);
  setWordWrap(true);
  setContentsMargins(12, 0, 12, 0);  // scroll bars lie above it
  ensurePolished();                  // the height depends on the font of the style sheet
  setFixedHeight(heightForWidth(parent->width()));
  resize(parent->width(), height());
  QTimer::singleShot(duration, this, &QObject::deleteLater);
}
