#pragma once

#include <QStringList>

// What the offers of words have in common in all canvases.
struct SharedCompletion {
  QStringList all_words_to_complete;      // that the user has collected
  QStringList new_add_words_to_complete;  // from lines edited lately; they come first
  QStringList voice_similar_words;        // that sound like the last one heard
};
