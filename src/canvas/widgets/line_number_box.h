#pragma once

#include <QLineEdit>
#include <QTimer>

class QMenu;

// An input in a menu, for the number of a line to jump to. Takes digits that are typed anywhere in
// the menu.
class LineNumberBox : public QLineEdit {
  Q_OBJECT
 public:
  explicit LineNumberBox(QMenu& menu);

 signals:
  void number_typed();   // ended with Return
  void typing_paused();  // perhaps for another digit

 protected:
  bool eventFilter(QObject* menu, QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  QTimer lineno_input_jump_timer_;
};
