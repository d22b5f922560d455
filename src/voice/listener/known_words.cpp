#include "voice/listener/known_words.h"

#include <fstream>
#include <stdexcept>
#include <string>
#include <unordered_set>

void print_known_words(std::istream& words, std::ostream& output) {
  const std::string path = SPHINX_MODELS "/en-us/cmudict-en-us.dict";
  std::ifstream file(path);
  if (!file) throw std::runtime_error(path);
  std::unordered_set<std::string> dictionary;
  for (std::string line; std::getline(file, line);)
    dictionary.insert(line.substr(0, line.find_first_of(" (")));
  for (std::string word; words >> word;)
    if (dictionary.contains(word)) output << word << '\n';
}
