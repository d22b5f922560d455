#pragma once

#include "canvas/document/line_exchange.h"

// One place where another text has other code than the file.
struct CodeDifference {
  LineExchange exchange;  // gives the file this code, with the blank lines that stand beside it
  // The same without these, as the user sees it. Where nothing goes, `first` equals `end`.
  LineExchange shown;
};

// From the top down. None goes on behind the function or class in which it begins. White space
// counts where Python minds it, as in a string over several lines, but blank lines or those at the
// ends of lines elsewhere don't. The new lines are indented with tabs if the file is.
QList<CodeDifference> compare_code(const QStringList& old_lines, const QString& text);
