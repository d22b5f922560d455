#pragma once

#include <QStringList>
#include <optional>

class CodeLine;

// The agent often repeats what stands behind the text cursor, such as a closing bracket. This is
// what the line keeps of it behind the lines of a suggestion; none when its brackets and strings
// would not end as they do now.
std::optional<QString> rest_behind_suggestion(const CodeLine& line, int cursor,
                                              const QStringList& suggestion);
