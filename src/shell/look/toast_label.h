#pragma once

#include <QLabel>

// A short message over a window, as a band across it, that goes by itself and lets every click
// pass.
class ToastLabel : public QLabel {
  Q_OBJECT
 public:
  ToastLabel(const QString& message, int duration, QWidget* parent);
};
