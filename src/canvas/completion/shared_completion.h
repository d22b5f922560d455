#pragma once

#include <QStringList>
#include <utility>

// What the offers of words have in common in all canvases.
class SharedCompletion {
 public:
  QStringList all_words_to_complete;      // that the user has collected
  QStringList new_add_words_to_complete;  // from lines edited lately; they come first
  QStringList voice_similar_words;        // that sound like the last one heard

  // The next offer is left out.
  void refuse_show_completions_once() { is_refused_ = true; }
  bool take_refusal() { return std::exchange(is_refused_, false); }

 private:
  bool is_refused_ = false;
};
