#pragma once

#include <QMap>
#include <QSet>
#include <QStringList>
#include <optional>

#include "base/result.h"

// Small questions on texts that were heard.

// The text up to the end of the last place where `word`, a regular expression, stands as a whole
// word; none when there is no such place.
Result<std::optional<QString>> find_whole_word(const QString& text, const QString& word);

// Recognisers tend to begin anew: the lines up to the first paragraph that was there before. Empty
// lines at the start become one.
QString cut_at_repeated_paragraph(QStringList lines, qsizetype lines_per_paragraph = 2);

// "twenty one" with 21 from "one" with 1 and "twenty" with 20, and so on.
QMap<QString, int> compose_number_words(const QMap<QString, int>& units_dict,
                                        const QMap<QString, int>& tens_dict);

// How much two sets have in common, as a part of all that they hold.
double jaccard_similarity(const QSet<QString>& code1, const QSet<QString>& code2);
