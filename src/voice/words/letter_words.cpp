#include "voice/words/letter_words.h"

#include "base/list_tools.h"
#include "base/python_text.h"
#include "base/text_files.h"
#include "base/word_text.h"

namespace {

constexpr qsizetype longest_short_word = 5;

QString key_of(const QString& first_letter, const QString& word) {
  return character_count(word) > longest_short_word ? first_letter + "long" : first_letter;
}

}  // namespace

bool has_only_letters(const QString& text) {
  return !text.isEmpty() &&
         std::ranges::all_of(text, [](QChar letter) { return letter.isLetter(); });
}

QStringList get_suggestions(const QString& text, const QHash<QString, int>& project_words,
                            const QStringList& english_words, const QStringList& deleted_words) {
  constexpr qsizetype letter_words_number = 50;
  const qsizetype size = character_count(text);
  const qsizetype longest = size == 1 ? 8 : 15;
  WordCounts counts;
  for (const auto& [word, count] : project_words.asKeyValueRange())
    if (word.startsWith(text, Qt::CaseInsensitive)) counts += {word, count};
  std::ranges::sort(counts);  // or equally frequent ones would change places at each start
  QStringList words = top_completions_by_count(text, counts, letter_words_number);
  words.removeIf([longest](const QString& word) { return character_count(word) > longest; });
  for (const QString& word : english_words) {
    if (size < 2 || words.size() > letter_words_number) break;
    if (word.toLower().startsWith(text)) words += word;
  }
  if (has_only_letters(text) && size < 20) {
    if (size > 1) words.prepend(text.toUpper());
    words.prepend(text[0].toUpper() + text.sliced(1));
  }
  words.removeIf([&](const QString& word) { return word == text || deleted_words.contains(word); });
  return unique_in_order(words);
}

QString add_to_letter_words_dict(LetterWordsDict& dict, const QString& word) {
  const QString last = word.sliced(word.lastIndexOf('_') + 1);
  if (last.isEmpty() || !last[0].isLetter()) return {};
  const QString key = key_of(last.first(1), last);
  const qsizetype size = character_count(last);
  const bool is_long = size > longest_short_word;
  QList<QStringList>& groups = dict[key].grouped;
  // The longest short words come first, but the shortest long ones.
  const auto place = std::ranges::find_if(groups, [size, is_long](const QStringList& group) {
    const qsizetype other = group.isEmpty() ? 0 : character_count(group[0]);
    return other > 0 && (is_long ? other >= size : other <= size);
  });
  if (place != groups.end() && character_count(place->first()) == size)
    *place += last;
  else
    groups.insert(place, {last});
  return key;
}

void del_letter_word_in_file(LetterWordsDict& dict, const QString& del_file_word) {
  const QString first = del_file_word.first(1);
  for (const QString& letter : {first.toLower(), first}) {
    const auto entry = dict.find(key_of(letter, del_file_word));
    if (entry == dict.end()) continue;
    for (QStringList& group : entry->grouped)
      if (group.removeOne(del_file_word)) return;
  }
}

Result<> create_letter_words_for_all(const QString& letter_words_dict_file_path,
                                     const QHash<QString, int>& project_words,
                                     const QStringList& english_words) {
  JsonObject all;
  const auto add = [&](const QString& start, bool is_long) {
    const auto [short_words, long_words] =
        split_short_and_long_words(get_suggestions(start, project_words, english_words, {}));
    const LetterGroups groups =
        group_letter_words(start, is_long ? long_words : short_words, project_words);
    JsonArray columns;
    for (const QStringList& words : groups.grouped) columns.append(Json(json_array(words)));
    all.set(is_long ? start + "long" : start,
            JsonArray{columns, json_array(groups.high_frequency_words),
                      json_array(groups.not_used_words)});
  };
  for (const bool is_long : {false, true})
    for (char letter = 'a'; letter <= 'z'; ++letter) add(QChar(letter), is_long);
  for (const bool is_long : {false, true})
    for (const char* start : {"is", "im"}) add(start, is_long);
  return write_json_one_key_per_line(letter_words_dict_file_path, all);
}

void add_letters_into_line_list(QStringList& completion_lines, const QString& letters) {
  const QStringList lines = letters.split('\n');
  if (completion_lines.isEmpty()) completion_lines += QString();
  completion_lines.last() += lines.first();
  completion_lines += lines.sliced(1);
}
