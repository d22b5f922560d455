#pragma once

#include <QString>

class CanvasHost;
class VoiceEditTarget;
class VoiceWidgets;

// Writes what was heard where the user works: into the line in edit, the search line or the voice
// field.
class TextIntake {
 public:
  TextIntake(CanvasHost& host, VoiceWidgets& widgets) : host_(host), widgets_(widgets) {}

  // None when the user works elsewhere, for example in a dialog or in another program.
  VoiceEditTarget* text_edit_2() const;

  // A word gets the separator that fits, and the bar offers what else it could have been.
  void insert_text_edit_2(const QString& text);
  // Letters stay as they are, and the bar offers words that begin with those spelled so far.
  void insert_letters(const QString& letters);
  void take_back_letters(int n);
  // In the place of the letters.
  void take_word_for_letters(const QString& word);
  void forget_letters() { letters_.clear(); }

 private:
  CanvasHost& host_;
  VoiceWidgets& widgets_;
  QString word_;     // that was said last
  QString letters_;  // spelled so far
};
