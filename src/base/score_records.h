#pragma once

#include <QHash>
#include <QList>
#include <QSet>
#include <QString>
#include <array>

#include "base/result.h"

// The voice score file keeps words as their indices, separated by blanks. What has no entry in the
// map is left out.
Result<QString> indices_to_words_text(const QString& indices_string,
                                      const QHash<qint64, QString>& reverse_map);
QString words_to_indices_text(const QString& words_string,
                              const QHash<QString, qint64>& word_to_index_map);

// The distinct first, second and third texts of all records.
std::array<QSet<QString>, 3> collect_column_sets(const QList<std::array<QString, 3>>& two_d_list);
