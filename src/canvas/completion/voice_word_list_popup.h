#pragma once

#include <QStringList>
#include <QWidget>

class WordButton;

// Words that stand beside a text and can be clicked, as a list or as a row. It takes neither focus
// nor keys from whoever works on the text, and goes when the text or the user goes elsewhere. Its
// parent is a widget of its own: the window lays out all it holds when a child comes or goes.
class VoiceWordListPopup : public QWidget {
  Q_OBJECT
 public:
  VoiceWordListPopup(Qt::Orientation direction, QWidget* window);

  // With these numbers the first words of a list can be chosen.
  static constexpr int first_number = 91;
  static constexpr int last_number = 98;

  // `text` is the place of the text on the screen, `shown_in` what the words may cover. False when
  // there is no room for any, or another window is in front.
  bool add_word_list(const QStringList& words, const QRect& text, QWidget& shown_in,
                     bool with_numbers = false);

 signals:
  void clicked(int index);
  void closed();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;

 private:
  int lay_out(const QStringList& words, bool with_numbers, int room);

  const Qt::Orientation direction_;
  QList<WordButton*> buttons_;  // kept, as new ones take long
};
