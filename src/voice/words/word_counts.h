#pragma once

#include <QHash>
#include <QMap>
#include <QObject>
#include <QStringList>
#include <vector>

#include "base/word_text.h"

class CanvasScene;

// The words of a source file. A word is a run of ASCII letters; its neighbours stand in its line.
class WordCounter {
 public:
  explicit WordCounter(const QString& text = {});

  const QHash<QString, int>& counts() const { return counts_; }
  // How often `next` came right after `word`.
  int count(const QString& word, const QString& next) const;
  // What stood between the two, and how often, where it was short and without digits. Blanks are
  // one. Without `next`, before any word.
  WordCounts separators(const QString& word, const QString& next) const;

 private:
  struct Pair {
    int word;
    int next;
    char16_t separator[7];  // up to three characters and a 0
  };
  void group_pairs(size_t word_count);
  template <typename Use>
  void for_each_pair(const QString& word, const QString& next, const Use& use) const;

  QHash<QString, int> counts_;
  QHash<QString, int> numbers_;
  std::vector<Pair> pairs_;       // those with the same first word side by side
  std::vector<int> first_pairs_;  // of each word, and the end
};

// What the opened files tell the voice input: which words go together.
class ProjectWords : public QObject {
  Q_OBJECT
 public:
  // In the background. The canvas gets the words of its own file.
  void count_words_in_file(CanvasScene* scene, const QString& text);

  // Of all files.
  const QHash<QString, int>& counts() const;
  // How often `next` came right after `word`.
  int count(const QString& word, const QString& next) const;
  // What stood between two words, most often first. Without `text`, between the first and any.
  QStringList most_common_word(const QString& pre_word, const QString& text) const;

 private:
  QMap<QString, WordCounter> files_;                     // by path
  mutable QHash<QString, int> all_files_words_counter_;  // empty until somebody asks
};
