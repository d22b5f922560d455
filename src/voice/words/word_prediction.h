#pragma once

#include <QStringList>

class ProjectWords;

// What was meant by a heard word, going by what the project's files write.

// The one of `now_all_similar_texts` that most often came after `pre_word`. Empty when `text`,
// which is the first of them, ever did, or when none did.
QString get_next_right_word(const ProjectWords& words, const QString& pre_word, const QString& text,
                            const QStringList& now_all_similar_texts);
// The one of `pre_top_texts` after which `text` came most often, or the first if it ever came
// there. Empty when that is `text` itself.
QString get_pre_right_word(const ProjectWords& words, const QStringList& pre_top_texts,
                           const QString& text);

// A separator and those that may be meant instead.
QStringList create_similar_list(const QString& received_word);
// What can stand between the text before the cursor and a word that comes there, the best first.
// Empty where there is nothing to choose. In comments and strings words are apart.
QStringList separators_before_word(const ProjectWords& words, const QString& before,
                                   const QString& word, bool is_in_code = true);
