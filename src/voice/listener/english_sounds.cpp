#include "voice/listener/english_sounds.h"

#include <algorithm>
#include <sstream>

#include "voice/listener/child_process.h"

namespace {

const std::multimap<std::string, std::string> said_in_full = {
    {"addr", "address"},       {"amt", "amount"},
    {"arg", "argument"},       {"args", "arguments"},
    {"attr", "attribute"},     {"attrs", "attributes"},
    {"btn", "button"},         {"cfg", "config"},
    {"char", "character"},     {"cls", "class"},
    {"cmd", "command"},        {"conn", "connection"},
    {"ctx", "context"},        {"dict", "dictionary"},
    {"dir", "directory"},      {"dst", "destination"},
    {"env", "environment"},    {"err", "error"},
    {"errno", "error number"}, {"exc", "exception"},
    {"fmt", "format"},         {"func", "function"},
    {"idx", "index"},          {"img", "image"},
    {"int", "integer"},        {"len", "length"},
    {"msg", "message"},        {"num", "number"},
    {"obj", "object"},         {"param", "parameter"},
    {"pos", "position"},       {"prev", "previous"},
    {"ptr", "pointer"},        {"req", "request"},
    {"res", "result"},         {"resp", "response"},
    {"ret", "return"},         {"src", "source"},
    {"std", "standard"},       {"stderr", "standard error"},
    {"stderr", "s t d error"}, {"stdin", "standard in"},
    {"stdin", "s t d in"},     {"stdout", "standard out"},
    {"stdout", "s t d out"},   {"str", "string"},
    {"sys", "system"},         {"tmp", "temp"},
    {"val", "value"},          {"var", "variable"},
};

constexpr const char* letter_phones[] = {"EY",
                                         "B IY",
                                         "S IY",
                                         "D IY",
                                         "IY",
                                         "EH F",
                                         "JH IY",
                                         "EY CH",
                                         "AY",
                                         "JH EY",
                                         "K EY",
                                         "EH L",
                                         "EH M",
                                         "EH N",
                                         "OW",
                                         "P IY",
                                         "K Y UW",
                                         "AA R",
                                         "EH S",
                                         "T IY",
                                         "Y UW",
                                         "V IY",
                                         "D AH B AH L Y UW",
                                         "EH K S",
                                         "W AY",
                                         "Z IY"};

// The signs of espeak-ng's en-us voice.
const std::map<std::string, std::string> phones_by_sign = {
    {"0", "AA"},      {"0#", "AA"},     {"a", "AE"},      {"aa", "AE"},   {"A:", "AA"},
    {"A@", "AA R"},   {"A", "AA"},      {"aI", "AY"},     {"aU", "AW"},   {"E", "EH"},
    {"e@", "EH R"},   {"e", "EH"},      {"eI", "EY"},     {"3", "ER"},    {"3:", "ER"},
    {"I", "IH"},      {"I#", "IH"},     {"I2", "IH"},     {"i", "IY"},    {"i:", "IY"},
    {"i@", "IY AH"},  {"i@3", "IH R"},  {"O", "AO"},      {"O:", "AO"},   {"O@", "AO R"},
    {"o@", "AO R"},   {"OI", "OY"},     {"oU", "OW"},     {"o", "OW"},    {"U", "UH"},
    {"U@", "UH R"},   {"u:", "UW"},     {"u", "UW"},      {"V", "AH"},    {"@", "AH"},
    {"@2", "AH"},     {"@5", "AH"},     {"a#", "AH"},     {"@L", "AH L"}, {"@-", "AH"},
    {"aI@", "AY AH"}, {"aI3", "AY ER"}, {"aU@", "AW ER"}, {"VR", "AH R"}, {"E2", "EH"},
    {"0@", "AO R"},   {"IR", "IH R"},   {"b", "B"},       {"d", "D"},     {"f", "F"},
    {"g", "G"},       {"h", "HH"},      {"j", "Y"},       {"k", "K"},     {"l", "L"},
    {"m", "M"},       {"n", "N"},       {"N", "NG"},      {"p", "P"},     {"r", "R"},
    {"s", "S"},       {"t", "T"},       {"v", "V"},       {"w", "W"},     {"z", "Z"},
    {"D", "DH"},      {"T", "TH"},      {"S", "SH"},      {"Z", "ZH"},    {"tS", "CH"},
    {"dZ", "JH"},     {"t2", "T"},      {"n-", "AH N"},   {"m-", "AH M"}, {"l^", "L"},
    {"r-", "R"},      {"d#", "D"},      {"z#", "Z"},      {"?", "T"},     {"x", "K"},
    {"C", "HH"},      {"t#", "T"},      {"**", "T"},
};

void append(std::string& phones, const std::string& more) {
  phones += (phones.empty() || more.empty() ? "" : " ") + more;
}

std::string spelled(const std::string& word) {
  std::string phones;
  for (const char letter : word) append(phones, letter_sounds(letter));
  return phones;
}

std::string words_in_a_row(const std::string& text, const Dictionary& dictionary) {
  std::string phones;
  std::istringstream words(text);
  for (std::string word; words >> word;) append(phones, dictionary(word));
  return phones;
}

std::string sounds_in_full(const std::string& word, const Dictionary& dictionary) {
  const auto full = said_in_full.find(word);
  return full == said_in_full.end() ? "" : words_in_a_row(full->second, dictionary);
}

// "blocksize" is block and size, "getattr" get and attribute: the fewest words of three letters or
// more, at most `most`.
std::string compound(const std::string& word, int most, const Dictionary& dictionary) {
  std::string whole = sounds_in_full(word, dictionary);
  if (whole.empty()) whole = dictionary(word);
  if (!whole.empty() || most == 1) return whole;
  for (size_t length = word.size() - 3; length >= 3 && length < word.size(); --length) {
    std::string phones = compound(word.substr(0, length), 1, dictionary);
    if (phones.empty()) continue;
    const std::string rest = compound(word.substr(length), most - 1, dictionary);
    if (rest.empty()) continue;
    append(phones, rest);
    return phones;
  }
  return {};
}

// "pwrite" is P and write.
std::string letter_and_word(const std::string& word, const Dictionary& dictionary) {
  const std::string rest = dictionary(word.substr(1));
  return rest.empty() ? rest : letter_sounds(word[0]) + " " + rest;
}

bool has_vowel(const std::string& word) {
  return word.find_first_of("aeiouy") != std::string::npos;
}

std::string phones_of_signs(std::string line) {
  for (char& sign : line)
    if (sign == '_') sign = ' ';
  std::string phones;
  std::istringstream signs(line);
  for (std::string sign; signs >> sign;) {
    std::erase_if(
        sign, [](char c) { return std::string_view("',;=|%").find(c) != std::string_view::npos; });
    if (const auto phone = phones_by_sign.find(sign); phone != phones_by_sign.end())
      append(phones, phone->second);
  }
  return phones;
}

// One start of espeak-ng for all words: it takes longer than reading them.
std::vector<std::string> read_by_espeak(const std::vector<std::string>& words) {
  if (words.empty()) return {};
  std::string text;
  for (const std::string& word : words) text += word + ".\n";
  ChildProcess espeak({"espeak-ng", "-v", "en-us", "-q", "-x", "--sep=_", "--", text});
  std::istringstream lines(espeak.read_all());
  std::vector<std::string> sounds;
  for (std::string line; std::getline(lines, line);)
    if (const std::string phones = phones_of_signs(line); !phones.empty()) sounds.push_back(phones);
  // With a line too many or too few, nobody knows which word is which.
  return sounds.size() == words.size() ? sounds : std::vector<std::string>(words.size());
}

}  // namespace

std::string letter_sounds(char letter) { return letter_phones[letter - 'a']; }

std::map<std::string, std::vector<std::string>> english_sounds(
    const std::vector<std::string>& words, const Dictionary& dictionary) {
  std::vector<std::string> unknown;
  std::ranges::copy_if(words, std::back_inserter(unknown),
                       [&](const std::string& word) { return dictionary(word).empty(); });
  const std::vector<std::string> read = read_by_espeak(unknown);

  std::map<std::string, std::vector<std::string>> sounds;
  const auto add = [&](const std::string& word, const std::string& phones) {
    if (!phones.empty() && std::ranges::count(sounds[word], phones) == 0)
      sounds[word].push_back(phones);
  };
  for (size_t i = 0; i < unknown.size(); ++i) {
    const std::string& word = unknown[i];
    add(word, read[i]);
    if (word.size() >= 6) add(word, compound(word, 3, dictionary));
    if (word.size() >= 4) add(word, letter_and_word(word, dictionary));
    if (word.size() <= 3 || !has_vowel(word)) add(word, spelled(word));
  }
  for (const std::string& word : words) {
    const auto [first, last] = said_in_full.equal_range(word);
    for (auto full = first; full != last; ++full)
      add(word, words_in_a_row(full->second, dictionary));
  }
  return sounds;
}
