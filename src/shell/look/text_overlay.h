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
  // On the screen; as near to it as the text can be read.
  void set_place(const QPoint& place);

 private:
  void move_into_sight();
  void cut_out_text();

  QLabel* const label_;
  QPoint place_{10, 500};
};
