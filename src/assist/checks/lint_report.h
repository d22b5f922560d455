#pragma once

#include <QList>
#include <QString>

// What a linter says about one place.
struct LintTip {
  int line_number;
  int char_position;
  QString tip_type;            // the linter's code for it, such as E0602
  QString undefined_variable;  // of tips about a name that is unused or undefined: that name
  QString info;                // code and message
};

// Of the lines that look like "path:12:4: E0602 message".
QList<LintTip> parse_lint_output(const QString& tip_messages);
