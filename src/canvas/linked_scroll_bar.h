#pragma once

#include <QScrollBar>

// The scroll bars of the canvas views.
class LinkedScrollBar : public QScrollBar {
  Q_OBJECT
 public:
  explicit LinkedScrollBar(Qt::Orientation orientation, QWidget* parent = nullptr)
      : QScrollBar(orientation, parent) {}
};
