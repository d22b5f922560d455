#include "voice/words/word_prediction.h"

#include "base/list_tools.h"
#include "base/source_text.h"
#include "voice/words/python_spacing.h"
#include "voice/words/word_counts.h"

namespace {

// The first text, which was heard, if it has a count at all: a more frequent one in its place would
// be wrong more often than right. Else the one with the highest count, or an empty text.
template <typename Count>
QString meant_text(const QStringList& texts, const Count& count) {
  if (!texts.isEmpty() && count(texts.first()) > 0) return texts.first();
  QString best;
  int highest = 0;
  for (const QString& text : texts) {
    const int now = count(text);
    if (now > highest) best = text;
    highest = std::max(highest, now);
  }
  return best;
}

// Texts and brackets that end before the next word began elsewhere.
bool can_follow_any_word(const QString& separator) {
  int open = 0;
  for (const QChar character : separator) {
    if (QStringView(u"'\"#\\").contains(character)) return false;
    if (QStringView(u"([{").contains(character)) ++open;
    if (QStringView(u")]}").contains(character) && --open < 0) return false;
  }
  return true;
}

}  // namespace

QString get_next_right_word(const ProjectWords& words, const QString& pre_word, const QString& text,
                            const QStringList& now_all_similar_texts) {
  const QString best = meant_text(now_all_similar_texts, [&](const QString& candidate) {
    return words.count(pre_word, candidate);
  });
  return best == text ? QString() : best;
}

QString get_pre_right_word(const ProjectWords& words, const QStringList& pre_top_texts,
                           const QString& text) {
  const QString best = meant_text(
      pre_top_texts, [&](const QString& candidate) { return words.count(candidate, text); });
  return best == text ? QString() : best;
}

QStringList create_similar_list(const QString& received_word) {
  static const QHash<QString, QStringList> variants = {
      {" ", {".", "_", "="}}, {".", {" ", "_"}}, {"_", {" ", "."}}, {":", {";", ","}},
      {",", {";", ":"}},      {";", {":", ","}}, {"(", {"[", "{"}}};
  return unique_in_order(QStringList(received_word) + variants.value(received_word) +
                         QStringList{" ", ".", "_", "=", "("});
}

QStringList separators_before_word(const ProjectWords& words, const QString& before,
                                   const QString& word, bool is_in_code) {
  static const QRegularExpression last_word("[a-zA-Z]+$");
  static const QRegularExpression first_word("^[a-zA-Z]+");
  const bool is_after_word =
      !before.isEmpty() && (before.back().isLetterOrNumber() || before.back() == '_');
  if (!is_after_word || word.isEmpty() || !word.front().isLetterOrNumber() ||
      !needs_blank(before, word))
    return {};
  QStringList known;
  if (is_in_code && !is_python_keyword(word)) {
    const QString last = last_word.match(before).captured();
    known = words.most_common_word(last, first_word.match(word).captured());
    // The two have never met, but the first may always be followed by a part of it or by arguments.
    if (known.isEmpty()) {
      known = words.most_common_word(last, {}).mid(0, 1);
      known.removeIf([](const QString& separator) { return separator != "." && separator != "("; });
    }
  }
  known.removeIf([](const QString& separator) { return !can_follow_any_word(separator); });
  return unique_in_order(known + create_similar_list(" ")).mid(0, 10);
}
