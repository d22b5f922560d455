#pragma once

#include <QFrame>
#include <QUrl>
#include <functional>

#include "canvas/drawing/canvas_colors.h"

class QLabel;
class WrappingLayout;

// Tells what the user has to decide, without waiting for it: a row above what it is about. Neither
// the row nor a click on its buttons takes the keyboard from whoever types.
class NoteBar : public QFrame {
  Q_OBJECT
 public:
  // Above all else in the column of this widget. `danger_color` is for a text that may be lost.
  explicit NoteBar(QWidget* parent, QRgb color = note_color);

  struct Answer {
    QString text;  // the letter behind "&" gives it, together with Alt
    std::function<void()> give;
  };
  void show_note(const QString& text, const QList<Answer>& answers);
  // The same with an address below that can be clicked.
  void show_note(const QString& text, const QUrl& address, const QList<Answer>& answers);
  // One of its own buttons may have been pressed.
  void put_away();

 signals:
  void address_clicked(const QString& address);

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  QLabel* const label_;
  WrappingLayout* const answers_;
  QList<QWidget*> buttons_;
};
