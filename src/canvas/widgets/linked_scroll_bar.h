#pragma once

#include <QScrollBar>

// The scroll bars of the canvas views. They look like all others, but a style sheet needs longer to
// paint one than the canvas for a page of code.
class LinkedScrollBar : public QScrollBar {
  Q_OBJECT
 public:
  explicit LinkedScrollBar(Qt::Orientation orientation, QWidget* parent = nullptr);

 protected:
  bool event(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
};
