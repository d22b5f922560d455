#pragma once

#include <QStringList>
#include <QTimer>

// Recognised words that wait to be read as a command, such as the two of "thirty eight". A quiet
// second ends the waiting.
class WaitingWords {
 public:
  WaitingWords();

  const QStringList& words() const { return waiting_words_; }
  void add_in_waiting_words(const QString& word);
  void clear_waiting_words();

 private:
  QStringList waiting_words_;
  QTimer waiting_word_clear_timer_;
};
