#include "base/ai_code_text.h"

#include <algorithm>

#include "base/python_text.h"

QStringList extract_python_code_blocks(const QString& text) {
  const QStringList lines = split_lines(text);
  QStringList stripped;
  for (const QString& line : lines) stripped += strip(line);

  static const QStringList quotes = {"'''", "\"\"\""};
  static const QStringList openers = {"'''python", "\"\"\"python", "```python"};
  QStringList blocks;
  for (qsizetype i = 0; i < lines.size(); ++i) {
    if (stripped[i] == "python" && quotes.contains(stripped.value(i + 1)))
      ++i;
    else if (!openers.contains(stripped[i]))
      continue;
    const qsizetype fence_indent = indentation_size(lines[i]);
    const qsizetype start = i + 1;
    const qsizetype closing = stripped.indexOf(stripped[i].first(3), start);
    i = closing < 0 ? lines.size() : closing;
    QStringList code = lines.mid(start, i - start);
    // In a list, the whole block stands as far in as the text of its entry.
    for (QString& line : code) line.remove(0, std::min(fence_indent, indentation_size(line)));
    const QString block = strip_right(code.join('\n'));
    if (!block.isEmpty()) blocks += block;
  }
  return blocks;
}

IndentEntries split_indent_entries(const QString& text) {
  IndentEntries entries;
  for (const QString& line : split_lines(text)) {
    if (is_blank(line)) continue;
    const QString spaced = QString(line).replace('\t', "    ");
    entries += {int(indentation_size(spaced)), strip(line)};
  }
  return entries;
}

IndentEntries drop_blank_entries(const IndentEntries& entries) {
  IndentEntries kept = entries;
  kept.removeIf([](const IndentEntry& entry) { return is_blank(entry.text); });
  return kept;
}

std::pair<IndentEntries, IndentEntries> split_entries_at_dedent(const IndentEntries& entries,
                                                                int remove_indent) {
  const IndentEntries kept = drop_blank_entries(entries);
  const auto dedent = std::find_if(kept.begin(), kept.end(), [=](const IndentEntry& entry) {
    return entry.indent < remove_indent;
  });
  if (dedent == kept.end()) return {{}, kept};
  return {{kept.begin(), dedent}, {dedent, kept.end()}};
}

QString join_indent_entries(const IndentEntries& entries, int remove_indent) {
  QString text;
  for (const IndentEntry& entry : entries)
    text += QString(std::max(0, entry.indent - remove_indent), ' ') + entry.text + '\n';
  while (text.endsWith('\n')) text.chop(1);
  return text;
}
