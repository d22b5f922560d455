#pragma once

#include <istream>
#include <ostream>

// Prints those words of the input that the model's English dictionary has, one a line. Throws
// std::runtime_error without it.
void print_known_words(std::istream& words, std::ostream& output);
