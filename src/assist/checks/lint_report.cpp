#include "assist/checks/lint_report.h"

#include <QRegularExpression>
#include <QStringList>

namespace {

// A path can hold colons, too.
const QRegularExpression lint_line(R"(^.+:(\d+):(\d+): (\w+) (.+))");
const QRegularExpression quoted_name("`([^`]+)`");
const QStringList codes_with_names = {"F401", "F811", "F821", "F841"};

}  // namespace

QList<LintTip> parse_lint_output(const QString& tip_messages) {
  QList<LintTip> tips;
  for (const QString& line : tip_messages.split('\n')) {
    const QRegularExpressionMatch found = lint_line.match(line);
    if (!found.hasMatch()) continue;
    const QString code = found.captured(3);
    const QString message = found.captured(4).trimmed();
    const QRegularExpressionMatch name =
        codes_with_names.contains(code) ? quoted_name.match(message) : QRegularExpressionMatch();
    tips += LintTip{found.captured(1).toInt(), found.captured(2).toInt(), code,
                    name.hasMatch() ? name.captured(1) : message,
                    line.sliced(found.capturedStart(3)).trimmed()};
  }
  return tips;
}
