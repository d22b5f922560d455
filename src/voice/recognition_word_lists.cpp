#include "voice/recognition_word_lists.h"

#include "base/list_tools.h"
#include "base/python_text.h"
#include "voice/word_commands.h"
#include "voice/words/code_words.h"
#include "voice/words/word_lists.h"

namespace {

const QStringList& digit_names() {
  static const QStringList names =
      split_words(u"zero one two three four five six seven eight nine");
  return names;
}

const QStringList& sign_names() {
  static const QStringList names = split_words(u"x copy percent plus minus equal");
  return names;
}

}  // namespace

QStringList hot_words() {
  return sign_names() + spoken_keywords() + digit_names() + all_command_words();
}

QStringList create_short_words(const QStringList& add_new_words, const QStringList& english_words) {
  QStringList words = sign_names() + without_items(add_new_words, sign_names() + digit_names());
  words.removeIf([&](const QString& word) { return !english_words.contains(word); });
  return words;
}

QStringList create_check_words(const QStringList& add_new_words_rare,
                               const QStringList& add_new_words) {
  return QStringList("check") + without_items(add_new_words_rare, add_new_words);
}

QStringList create_by_words(const QStringList& add_words, const QStringList& hot_word_list) {
  return words_to_hear("by", QStringList("by") + without_items(add_words, hot_word_list));
}

QStringList create_die_words(const QStringList& add_words, const QStringList& hot_word_list) {
  return words_to_hear("die", QStringList("die") + without_items(add_words, hot_word_list));
}

CommonWords create_common_words(const QStringList& add_list, const QStringList& stored) {
  CommonWords common{add_list, hot_words()};
  common.words.removeIf(
      [](const QString& word) { return word.startsWith("co") || word.startsWith("ca"); });
  QStringList known = stored;
  QStringList dropped;
  for (const SimilarWords& similar : merge_words(known, common.words)) dropped += similar.given;
  common.hot_word_list += without_items(common.words, dropped);
  return common;
}
