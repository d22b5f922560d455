#include "shell/voice/word_list_builder.h"

#include <QProcess>

#include "base/background.h"
#include "base/printing.h"
#include "base/python_text.h"
#include "shell/look/messenger.h"
#include "voice/recognition_word_lists.h"
#include "voice/words/code_words.h"
#include "voice/words/word_counts.h"
#include "voice/words/word_lists.h"

namespace {

struct ProjectVocabulary {
  QStringList add_new_words;
  QStringList add_new_words_rare;
};

// The more words a recogniser listens for, the more of them it mixes up.
ProjectVocabulary choose_words(const QHash<QString, int>& counts) {
  constexpr int shortest = 3;
  constexpr int frequent = 3;  // used so often
  constexpr int most_words = 100;
  QMap<QString, int> sums;
  for (const auto& [word, count] : counts.asKeyValueRange())
    for (const QString& part : spoken_parts(word)) sums[part] += count;
  QStringList words = sums.keys();
  words.removeIf([](const QString& word) { return word.size() < shortest; });
  std::ranges::stable_sort(words, std::ranges::greater(),
                           [&sums](const QString& word) { return sums[word]; });
  const qsizetype split = std::min<qsizetype>(
      most_words, std::ranges::count_if(
                      words, [&sums](const QString& word) { return sums[word] >= frequent; }));
  return {words.first(split), words.mid(split, most_words)};
}

// All of them when the dictionary does not answer.
QStringList english_words_among(const QStringList& words, const QString& dictionary) {
  constexpr int patience = 5000;
  QProcess process;
  process.start(dictionary, {"known"});
  process.write(words.join('\n').toUtf8() + '\n');
  process.closeWriteChannel();
  const bool has_answered = process.waitForFinished(patience) &&
                            process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0;
  return has_answered ? split_words(QString::fromUtf8(process.readAllStandardOutput())) : words;
}

}  // namespace

WordListBuilder::WordListBuilder(const ProjectWords& words, WordLists& vocabularies,
                                 Messenger& messenger, const QString& folder,
                                 const QString& dictionary)
    : words_(words),
      vocabularies_(vocabularies),
      messenger_(messenger),
      folder_(folder),
      dictionary_(dictionary) {}

void WordListBuilder::create_short_words_and_check_words() {
  if (words_.counts().isEmpty())
    return messenger_.show_tips(
        ui_text("Open a Python file first: the word lists are made from the words of opened files.",
                "请先打开 Python 文件：词表由已打开文件中的单词生成。"));
  struct Lists {
    QStringList short_words;
    QStringList check_words;
  };
  const auto create = [counts = words_.counts(), english = vocabularies_.all_words_to_complete,
                       folder = folder_, dictionary = dictionary_]() -> Result<Lists> {
    const auto [add_new_words, add_new_words_rare] = choose_words(counts);
    const QStringList english_words =
        english.isEmpty() ? english_words_among(hot_words() + add_new_words, dictionary) : english;
    const auto write = [&folder](const QString& name, const QStringList& words) {
      return write_word_list_and_recreate_recognizer(folder, name, words, false, false);
    };
    const auto short_words = write("short", create_short_words(add_new_words, english_words));
    if (!short_words) return Error{short_words.error()};
    const auto check_words = write("check", create_check_words(add_new_words_rare, add_new_words));
    if (!check_words) return Error{check_words.error()};
    return Lists{*short_words, *check_words};
  };
  in_background(this, create, [this](const Result<Lists>& lists) {
    if (!lists) return messenger_.show_tips(lists.error());
    vocabularies_.short_word_list = words_to_hear("short", lists->short_words);
    vocabularies_.check_word_list = words_to_hear("check", lists->check_words);
    emit lists_created();
    emit_message("Add common words number: ", lists->short_words.size());
    const auto count = [](const QStringList& words) { return QString::number(words.size()); };
    messenger_.show_tips(ui_text("There are %1 high-frequency words in total\n"
                                 "There are %2 low-frequency words in total",
                                 "共有 %1 个高频词\n共有 %2 个低频词")
                             .arg(count(lists->short_words), count(lists->check_words)));
  });
}
