#include "voice/words/code_words.h"

#include <QRegularExpression>

#include "base/list_tools.h"
#include "base/python_text.h"

namespace {

constexpr qsizetype most_words = 200;  // with more of them, too many sound alike

// Which no file needs to have.
const QStringList& words_of_python() {
  static const QStringList words =
      spoken_keywords() +
      split_words(u"self print len range str int float list dict set open name value");
  return words;
}

struct Use {
  int count = 0;
  QMap<QString, int> forms;  // how it is written where it stands alone
};

class Uses {
 public:
  void add(const QString& name, int count) {
    for (const QString& word : name.split('_', Qt::SkipEmptyParts)) {
      const QStringList parts = spoken_parts(word);
      for (const QString& part : parts) {
        Use& use = uses_[part];
        use.count += count;
        if (parts.size() == 1) use.forms[word] += count;
      }
    }
  }

  QStringList most_used_first() const {
    QStringList words = uses_.keys();
    words.removeIf([](const QString& word) { return word.size() == 1; });  // letters sound alike
    std::ranges::stable_sort(words, std::ranges::greater(),
                             [this](const QString& word) { return uses_[word].count; });
    return words;
  }

  QHash<QString, QString> written() const {
    QHash<QString, QString> written{{"none", "None"}, {"true", "True"}, {"false", "False"}};
    for (const auto& [word, use] : uses_.asKeyValueRange()) {
      const auto by_count = [&use = use](const QString& form) { return use.forms[form]; };
      const QStringList forms = use.forms.keys();
      const auto usual = std::ranges::max_element(forms, {}, by_count);
      if (usual != forms.end() && *usual != word) written[word] = *usual;
    }
    return written;
  }

 private:
  QMap<QString, Use> uses_;
};

}  // namespace

const QStringList& spoken_keywords() {
  static const QStringList words = split_words(
      u"and as assert async await break class continue def del elif else except false finally for "
      u"from global if import in is lambda none nonlocal not or pass raise return true try while "
      u"with yield");
  return words;
}

QStringList spoken_parts(const QString& name) {
  static const QRegularExpression part("[A-Z]+(?![a-z])|[A-Z]?[a-z]+");
  QStringList parts;
  for (auto found = part.globalMatch(name); found.hasNext();)
    parts += found.next().captured().toLower();
  return parts;
}

CodeWords code_words(const QMap<QString, int>& names, const QHash<QString, int>& project_words,
                     const QStringList& short_word_list) {
  Uses in_file;
  Uses in_project;
  for (const auto& [name, count] : names.asKeyValueRange()) in_file.add(name, count);
  for (const auto& [word, count] : project_words.asKeyValueRange()) in_project.add(word, count);
  constexpr qsizetype never_left_out = 60;  // however many words the user has collected
  const QStringList file_words = in_file.most_used_first();
  const QStringList words = words_of_python() + file_words.mid(0, never_left_out) +
                            short_word_list + file_words + in_project.most_used_first();
  QHash<QString, QString> written = in_project.written();
  written.insert(in_file.written());
  return {unique_in_order(words).mid(0, most_words), written};
}
