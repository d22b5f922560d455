#pragma once

#include <QObject>

// Whether the user spells letters or says words. While the voice input runs, Alt is for words as
// long as it is held down, and letters come after it. With another key Alt is a shortcut and
// changes nothing.
class LetterMode : public QObject {
  Q_OBJECT
 public:
  void begin();  // with words
  void end();

  bool letter_mode_on() const { return letter_mode_on_; }
  void switch_letter_and_word() { change_letter_allowed(letter_mode_on_); }

 signals:
  void changed();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  void change_letter_allowed(bool pressed);
  void press();
  void release();
  void take_back();

  bool letter_mode_on_ = false;
  bool is_held_ = false;      // Alt, and nothing else has been pressed with it
  bool mode_before_ = false;  // it
};
