#include "base/word_text.h"

#include <QRegularExpression>

#include "base/python_text.h"

bool is_punctuation_only(QStringView word) {
  return !word.isEmpty() && std::all_of(word.begin(), word.end(), [](QChar character) {
    return character > ' ' && character < QChar(0x7f) && !character.isLetterOrNumber();
  });
}

bool contains_cjk_ideograph(QStringView text) {
  return std::any_of(text.begin(), text.end(), [](QChar character) {
    return character >= QChar(0x4e00) && character <= QChar(0x9fff);
  });
}

Result<QString> cycle_word_case(const QString& word) {
  if (word.isEmpty()) return Error{ui_text("There is no word to change.", "没有可更改的单词。")};
  const QString first = first_characters(word, 1);
  if (is_lower(first)) return first.toUpper() + word.sliced(first.size());
  return is_upper(word) ? word.toLower() : word.toUpper();
}

QString strip_lone_latin_edge_letters(QString text) {
  static const QRegularExpression at_start("^[a-zA-Z] ");
  static const QRegularExpression at_end(" [a-zA-Z]$");
  return text.remove(at_start).remove(at_end);
}

QString chars_at_indices(const QString& s, const QList<qsizetype>& indices) {
  const QStringList all = characters(s);
  QString found;
  for (const qsizetype index : indices) found += all.value(index);
  return found.isEmpty() ? "没有有效索引或索引超出范围" : found;
}

Result<QList<std::pair<QString, QString>>> split_text_into_numbered_chunks(const QString& text,
                                                                           qsizetype max_length) {
  if (max_length == 0)
    return Error{ui_text("A piece of text needs a length.", "文本片段的长度不能为零。")};
  QList<std::pair<QString, QString>> chunks;
  for (qsizetype start = 0; max_length > 0 && start < text.size();) {
    const QString chunk = first_characters(QStringView(text).sliced(start), max_length);
    chunks += {QString("text_find_%1").arg(chunks.size()), chunk};
    start += chunk.size();
  }
  return chunks;
}

std::optional<QString> bracketed_text_after_label(const QString& text, const QString& label) {
  const qsizetype marker = text.indexOf(label + ':');
  const qsizetype open = marker < 0 ? -1 : text.indexOf('[', marker + label.size() + 1);
  const qsizetype close = open < 0 ? -1 : text.indexOf(']', open);
  if (close < 0) return std::nullopt;
  return strip(QStringView(text).sliced(open + 1, close - open - 1));
}

Result<std::tuple<QStringList, QString, QString>> split_words_and_at_fields(const QString& string) {
  QStringList parts = string.split('@');
  if (parts.size() < 2)
    return Error{ui_text("There is no “@” in “%1”.", "“%1”中没有“@”。").arg(string)};
  const QString last = parts.takeLast();
  const QString second_to_last = parts.takeLast();
  return std::tuple(split_words(parts.join('@')), second_to_last, last);
}

std::pair<int, int> leading_indent_width(QStringView line) {
  const auto* end = std::find_if(line.begin(), line.end(), [](QChar character) {
    return character != ' ' && character != '\t';
  });
  const int count = int(end - line.begin());
  return {count + 3 * int(line.first(count).count('\t')), count};
}

qsizetype count_known_words(const QString& text_en, const QString& text_cn,
                            const QStringList& element_dict_key_list) {
  return count_shared_elements(split_words(text_en) + split_words(text_cn), element_dict_key_list);
}

std::pair<QStringList, QStringList> split_short_and_long_words(const QStringList& words) {
  std::pair<QStringList, QStringList> parts;
  for (const QString& word : words)
    (character_count(word) <= 5 ? parts.first : parts.second) += word;
  return parts;
}

std::pair<QStringList, QStringList> split_words_into_length_halves(QStringList words) {
  if (words.size() == 1) return {words, {}};
  std::ranges::stable_sort(words, {}, character_count);
  const qsizetype half = words.size() / 2;
  return {words.first(half), words.sliced(half)};
}

QMap<qsizetype, QStringList> group_words_by_length(const QStringList& words) {
  QMap<qsizetype, QStringList> groups;
  for (const QString& word : words) groups[character_count(word)] += word;
  return groups;
}

QStringList shortest_words(const QStringList& words) {
  return words.isEmpty() ? words : group_words_by_length(words).first();
}

QStringList drop_contained_strings(QStringList str_list) {
  std::ranges::stable_sort(str_list, std::ranges::greater(), character_count);
  QStringList kept;
  for (const QString& text : str_list) {
    if (kept.filter(text).isEmpty()) kept += text;
  }
  return kept;
}

QStringList top_completions_by_count(const QString& to_complete, const WordCounts& counter,
                                     qsizetype top_n) {
  WordCounts found;
  std::ranges::copy_if(counter, std::back_inserter(found), [&to_complete](const auto& entry) {
    return entry.first.toLower().startsWith(to_complete);
  });
  std::ranges::stable_sort(found, std::ranges::greater(), &WordCounts::value_type::second);
  QStringList words;
  for (const auto& [word, count] : slice(found, 0, top_n)) words += word;
  return words;
}

QList<std::pair<QString, QStringList>> sort_similar_words_by_count(
    QList<std::pair<QString, QStringList>> similar_dict, const QHash<QString, int>& counter) {
  for (auto& [key, words] : similar_dict) {
    std::ranges::stable_sort(words, std::ranges::greater(),
                             [&counter](const QString& word) { return counter.value(word); });
  }
  return similar_dict;
}

QList<std::pair<QString, bool>> merge_unflagged_runs(
    const QList<std::pair<QString, bool>>& main_list) {
  QList<std::pair<QString, bool>> merged;
  for (const auto& [text, flag] : main_list) {
    if (!flag && !merged.isEmpty() && !merged.last().second)
      merged.last().first += text;
    else if (flag || !text.isEmpty())
      merged += {text, flag};
  }
  return merged;
}
