#pragma once

#include <QStringList>

// Words that mean nothing until those said in the same breath are known, such as "三" and "八".
bool is_number_word(const QString& word);

// What such words say together.
struct SpokenNumber {
  enum Kind {
    Nothing,
    Number,
    First,  // "第": `number` tells which
    Pick    // "必": that many pieces of a line
  };
  Kind kind = Nothing;
  int number = 0;

  bool operator==(const SpokenNumber&) const = default;
};
// With `digit_chooses` a digit means something alone.
SpokenNumber read_spoken_number(const QStringList& words, bool digit_chooses = false);

// A digit from 1 to 9, however it is written; else 0.
int spoken_digit(const QString& text);
