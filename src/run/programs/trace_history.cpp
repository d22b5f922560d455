#include "run/programs/trace_history.h"

#include "base/text_files.h"

QList<QList<TraceRow>> read_trace_history(const QString& path) {
  QList<QList<TraceRow>> history;
  for (const QString& line : read_recent_lines(path).value_or({})) {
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
  JsonArray texts;
  for (const TraceRow& row : rows)
    texts += Json(JsonArray{row.function, row.variables, row.lists, row.class_attribute});
  return add_recent_line(path, json_text(texts, {.ascii_only = false}), most_lines);
}
