#include "voice/listener/mandarin_sounds.h"

#include <map>
#include <sstream>

namespace {

using Sounds = std::vector<std::string>;

const std::map<std::string, Sounds, std::less<>> initials = {
    {"b", {"B", "P"}},    {"p", {"P"}},         {"m", {"M"}},           {"f", {"F"}},
    {"d", {"D"}},         {"t", {"T"}},         {"n", {"N"}},           {"l", {"L"}},
    {"g", {"G", "K"}},    {"k", {"K"}},         {"h", {"HH"}},          {"j", {"JH", "T Y"}},
    {"q", {"CH", "T S"}}, {"x", {"SH", "S Y"}}, {"zh", {"JH", "JH R"}}, {"ch", {"CH", "T SH"}},
    {"sh", {"SH"}},       {"r", {"R", "ZH"}},   {"z", {"Z", "T S"}},    {"c", {"T S"}},
    {"s", {"S"}},         {"", {""}},
};

// "v" stands for ü.
const std::map<std::string, Sounds, std::less<>> finals = {
    {"a", {"AA"}},
    {"o", {"AO"}},
    {"e", {"AH", "OW"}},
    {"ai", {"AY"}},
    {"ei", {"EY"}},
    {"ao", {"AW"}},
    {"ou", {"OW"}},
    {"an", {"AA N"}},
    {"en", {"AH N", "UH N"}},
    {"ang", {"AA NG"}},
    {"eng", {"AH NG"}},
    {"ong", {"UH NG", "OW NG"}},
    {"er", {"AA R", "AH R"}},
    {"i", {"IY"}},
    {"ia", {"Y AA"}},
    {"ie", {"Y EH", "IY EH"}},
    {"iao", {"Y AW"}},
    {"iu", {"Y OW"}},
    {"ian", {"Y EH N", "Y AE N"}},
    {"in", {"IY N"}},
    {"iang", {"Y AA NG"}},
    {"ing", {"IY NG", "IH NG"}},
    {"iong", {"Y UH NG", "Y UW NG"}},
    {"u", {"UW", "W UW"}},
    {"ua", {"W AA"}},
    {"uo", {"W AO"}},
    {"uai", {"W AY"}},
    {"ui", {"W EY"}},
    {"uan", {"W AA N"}},
    {"un", {"W AH N"}},
    {"uang", {"W AA NG"}},
    {"v", {"UW", "Y UW"}},
    {"ve", {"Y EH"}},
    {"van", {"Y EH N"}},
    {"vn", {"Y UH N"}},
};
const Sounds after_tongue_tip = {"ER", "IH"};  // the i of zhi, chi, shi, ri
const Sounds after_teeth = {"IH", "UH"};       // the i of zi, ci, si

// y- and w- write a syllable that begins with its final.
std::string final_without_initial(std::string_view syllable) {
  static const std::map<std::string, std::string, std::less<>> written_syllables = {
      {"yi", "i"},    {"ya", "ia"},     {"ye", "ie"},     {"yao", "iao"},  {"you", "iu"},
      {"yan", "ian"}, {"yin", "in"},    {"yang", "iang"}, {"ying", "ing"}, {"yong", "iong"},
      {"yu", "v"},    {"yue", "ve"},    {"yuan", "van"},  {"yun", "vn"},   {"wu", "u"},
      {"wa", "ua"},   {"wo", "uo"},     {"wai", "uai"},   {"wei", "ui"},   {"wan", "uan"},
      {"wen", "un"},  {"wang", "uang"},
  };
  const auto written = written_syllables.find(syllable);
  return written == written_syllables.end() ? std::string(syllable) : written->second;
}

Sounds sounds_of_final(const std::string& initial, std::string final) {
  if (final == "i" && (initial == "r" || initial == "zh" || initial == "ch" || initial == "sh"))
    return after_tongue_tip;
  if (final == "i" && (initial == "z" || initial == "c" || initial == "s")) return after_teeth;
  if (final.starts_with('u') && (initial == "j" || initial == "q" || initial == "x"))
    final[0] = 'v';
  const auto sounds = finals.find(final);
  return sounds == finals.end() ? Sounds() : sounds->second;
}

Sounds joined(const Sounds& beginnings, const Sounds& ends) {
  Sounds all;
  for (const std::string& beginning : beginnings)
    for (const std::string& end : ends)
      all.push_back(beginning + (beginning.empty() || end.empty() ? "" : " ") + end);
  return all;
}

}  // namespace

std::vector<std::string> mandarin_sounds(std::string_view pinyin) {
  Sounds word = {""};
  std::istringstream syllables{std::string(pinyin)};
  for (std::string syllable; syllables >> syllable;) {
    size_t length = syllable.find_first_of("aeiouv");
    if (syllable.starts_with('y') || syllable.starts_with('w')) length = 0;
    if (length == std::string::npos) return {};
    const std::string initial = syllable.substr(0, length);
    const auto sounds = initials.find(initial);
    if (sounds == initials.end()) return {};
    const std::string final =
        initial.empty() ? final_without_initial(syllable) : syllable.substr(length);
    word = joined(joined(word, sounds->second), sounds_of_final(initial, final));
  }
  return word;
}
