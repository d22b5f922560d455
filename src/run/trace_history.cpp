#include "run/trace_history.h"

#include <mutex>

#include "base/files.h"

QList<QList<TraceRow>> read_trace_history(const QString& path) {
  QList<QList<TraceRow>> history;
  for (const QString& line : read_text(path).value_or({}).split('\n')) {
    QList<TraceRow> rows;
    for (const Json& row : parse_json(line).value_or({}).to_array())
      if (row.size() == 4)
        rows += {row[0].to_string(), row[1].to_string(), row[2].to_string(), row[3].to_string()};
    if (!rows.isEmpty()) history += rows;
  }
  return history;
}

Result<> add_to_trace_history(const QString& path, const QList<TraceRow>& rows) {
  constexpr int most_lines = 50;
  static std::mutex mutex;  // the user can be faster than the disk
  const std::scoped_lock lock(mutex);
  QList<QList<TraceRow>> history = read_trace_history(path);
  history.prepend(rows);
  QStringList lines;
  for (const QList<TraceRow>& entry : std::as_const(history)) {
    JsonArray texts;
    for (const TraceRow& row : entry)
      texts += Json(JsonArray{row.function, row.variables, row.lists, row.class_attribute});
    lines += json_text(texts, {.ascii_only = false}) + '\n';
  }
  lines.removeDuplicates();
  return write_file(path, lines.mid(0, most_lines).join(QString()).toUtf8());
}
