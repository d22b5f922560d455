#pragma once

#include <span>

// What people say to the listener, and beside it.

struct SpokenCommand {
  const char* word;
  const char* pinyin;  // with tones, as speech needs them
};

extern const char code_words[];  // with blanks between them
std::span<const SpokenCommand> spoken_commands();
std::span<const SpokenCommand> spoken_numbers();
extern const char english_sentences[];  // a line each
extern const char chinese_sentences[];
