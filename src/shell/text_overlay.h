#pragma once

#include <QDialog>

class QLabel;

// A large text over all other windows, where the desktop allows it. Clicks and keys reach what lies
// below it.
class TextOverlay : public QDialog {
  Q_OBJECT
 public:
  explicit TextOverlay(QWidget* parent);
  // Empty for none.
  void set_text(const QString& text);

 private:
  void cut_out_text();

  QLabel* const label_;
};
