#include "voice/words/word_lists.h"

#include <QFile>
#include <mutex>

#include "base/list_tools.h"
#include "base/python_text.h"
#include "base/text_files.h"

namespace {

std::mutex words_writing;  // held from reading a vocabulary until it is written

QString path_of(const QString& folder, const QString& name) {
  return folder + '/' + name + "_words.txt";
}

Result<> write_words(const QString& folder, const QString& name, const QStringList& words) {
  return write_lines_file(words, path_of(folder, name));
}

// How much of both words stands in the same order in the other one.
double similarity(QStringView word, QStringView other) {
  QList<int> common(other.size() + 1);  // letters, up to each place in `other`
  for (const QChar letter : word) {
    for (qsizetype i = 0, before = 0; i < other.size(); ++i) {
      const int above = common[i + 1];
      common[i + 1] = letter == other[i] ? int(before) + 1 : std::max(above, common[i]);
      before = above;
    }
  }
  return 2.0 * common.last() / double(word.size() + other.size());
}

}  // namespace

Result<QStringList> load_word_lists(const QString& folder, const QString& name) {
  const QString path = path_of(folder, name);
  QFile(path).open(QFile::WriteOnly | QFile::NewOnly);
  const Result<QString> text = read_text(path);
  if (!text) return Error{text.error()};
  QStringList entries;
  for (const QStringView line : QStringView(*text).tokenize(u'\n'))
    if (!is_blank(line)) entries += strip(line);
  return entries;
}

QStringList words_to_hear(const QString& name, const QStringList& entries) {
  static const QHash<QString, QStringList> sound_alikes = {
      {"common", {"connect", "co", "ca"}},
      {"die",
       {"dead", "dad", "day", "tie", "bye", "buy", "lie", "eye", "my", "type", "phi", "diff"}},
      {"by", {"dead", "dad", "tie", "die", "bike", "byte", "bye", "buy", "lie", "eye", "my"}}};
  QStringList words = unique_in_order(entries);
  words.removeIf([excluded = sound_alikes.value(name)](const QString& word) {
    return excluded.contains(word);
  });
  return words.isEmpty() ? QStringList{name} : words;
}

Result<> update_words_file(const QString& folder, const QString& name, const QString& del_word) {
  const std::scoped_lock lock(words_writing);
  Result<QStringList> words = load_word_lists(folder, name);
  if (!words) return Error{words.error()};
  if (words->removeAll(del_word) == 0) return {};
  if (const Result<> written = write_words(folder, name, *words); !written) return written;
  Result<QStringList> deleted = load_word_lists(folder, "deleted_" + name);
  return deleted ? write_words(folder, "deleted_" + name, *deleted << del_word)
                 : Result<>(Error{deleted.error()});
}

Result<QStringList> write_word_list_and_recreate_recognizer(const QString& folder,
                                                            const QString& file_name,
                                                            const QStringList& word_list2,
                                                            bool only_not_simily,
                                                            bool append_flag) {
  const std::scoped_lock lock(words_writing);
  Result<QStringList> words = load_word_lists(folder, file_name);
  if (!words) return words;
  if (!append_flag) words->clear();
  merge_words(*words, word_list2, only_not_simily);
  if (const Result<> written = write_words(folder, file_name, *words); !written)
    return Error{written.error()};
  return words;
}

QList<SimilarWords> merge_words(QStringList& word_list, const QStringList& word_list2,
                                bool only_not_simily) {
  constexpr double similar = 0.8;
  QList<SimilarWords> left_out;
  for (const QString& given : word_list2) {
    const qsizetype known = left_out.size();
    for (const QString& stored : std::as_const(word_list)) {
      const double score = only_not_simily ? similarity(stored, given) : 0;
      if (score > similar) left_out += {stored, given, score};
    }
    if (left_out.size() == known) word_list += given;
  }
  return left_out;
}

WordLists load_all_word_lists(const QString& folder) {
  const auto load = [&folder](const QString& name) {
    return load_word_lists(folder, name).value_or({});
  };
  WordLists lists;
  lists.all_words_to_complete = load("english");
  lists.deleted_words = load("deleted_english");
  lists.short_word_list = words_to_hear("short", load("short"));
  lists.check_word_list = words_to_hear("check", load("check"));
  for (const QString& entry : load("similar")) {
    const QStringList words = split_words(entry);
    if (words.size() > 1) lists.similar_dict[words.first()] += words.sliced(1);
  }
  if (const QStringList paths = load("kaldi_model"); paths.size() > 1) {
    lists.recognizer_install_path = paths[0];
    lists.recognizer_model_path = paths[1];
  }
  return lists;
}
