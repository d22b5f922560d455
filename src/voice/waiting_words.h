#pragma once

#include <QObject>
#include <QStringList>
#include <QTimer>

// Recognised words that wait to be read as a command, such as the two of "thirty eight". Some
// recognisers don't tell when a breath ends, so a quiet second ends it, too.
class WaitingWords : public QObject {
  Q_OBJECT
 public:
  WaitingWords();

  const QStringList& words() const { return waiting_words_; }
  void add_in_waiting_words(const QString& word);
  void clear_waiting_words();

 signals:
  void breath_ended();

 private:
  QStringList waiting_words_;
  QTimer waiting_word_clear_timer_;
};
