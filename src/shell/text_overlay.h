#pragma once

#include <QDialog>

class QLabel;

// A large text over all other windows. Clicks and keys reach what lies below it.
class TextOverlay : public QDialog {
  Q_OBJECT
 public:
  TextOverlay();
  // Empty for none.
  void set_text(const QString& text);

 private:
  QLabel* const label_;
};
