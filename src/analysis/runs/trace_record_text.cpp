#include "analysis/runs/trace_record_text.h"

#include <QFileInfo>
#include <algorithm>

#include "base/list_tools.h"

namespace {

constexpr qsizetype max_lines = 2000;

struct Section {
  UiText heading;
  QStringList lines;

  // In the text, with a blank line before it.
  qsizetype height(qsizetype limit) const {
    if (lines.isEmpty()) return 0;
    return 2 + (lines.size() <= limit ? lines.size() : limit + 1);
  }
};

// "1-7, 12"
QString ranges(const QList<int>& ascending) {
  QStringList texts;
  for (auto first = ascending.begin(); first != ascending.end();) {
    auto last = first;
    while (last + 1 != ascending.end() && *(last + 1) == *last + 1) ++last;
    texts += QString::number(*first) + (first == last ? "" : '-' + QString::number(*last));
    first = last + 1;
  }
  return texts.join(", ");
}

// Each path has a line to itself, which the console shows as a link.
QStringList executed_lines(const RunRecords& records) {
  QStringList lines;
  for (const auto& [path, linenos] : records.trace_line_dict.asKeyValueRange())
    lines << path << "    " + ranges(linenos);
  return lines;
}

QStringList called_functions(const RunRecords& records, Language language) {
  QHash<int, QList<int>> callers;
  for (const auto& [from, to] : records.runed_edges)
    if (from > 0) callers[to] += from;
  QList<TraceTargets::Function> functions;
  for (const auto& calls : records.all_functions_called) functions += calls;
  QStringList lines;
  for (const auto& [name, line] : unique_in_order(functions)) {
    QList<int> places = callers.value(line);
    std::ranges::sort(places);
    const UiText text = ui_text("%1 (line %2)", "%1（第%2行）").arg(name, QString::number(line));
    lines += text.in(language);
    if (places.isEmpty()) continue;
    lines.last() += ui_text(", called in %1", "，调用处：%1").arg(ranges(places)).in(language);
  }
  return lines;
}

// One name after the other, so that one sees how it changes.
QStringList value_lines(const RunRecords& records, const TraceTargets& targets, Language language) {
  const QString value_text =
      ui_text("%1 after line %2: %3", "第%2行运行后 %1 的值: %3").in(language);
  const QString left_out_text =
      ui_text("... %1 values left out ...", "... 省略了 %1 个值 ...").in(language);
  QStringList names;
  QHash<QString, QStringList> lines_by_name;
  for (const auto& [line, name, value, is_for_user, left_out] : targets.trace_eval_info.all()) {
    if (!is_for_user) continue;
    QStringList& lines = lines_by_name[name];
    if (lines.isEmpty()) names += name;
    lines +=
        left_out ? left_out_text.arg(left_out) : value_text.arg(name, QString::number(line), value);
  }
  QStringList lines;
  for (const QString& name : names) lines += lines_by_name[name];
  for (const QString& name : records.unfit_trace_item_list)
    lines += ui_text("Not found: %1", "没有找到: %1").arg(name).in(language);
  return lines;
}

QStringList left_paths(const RunRecords& records) {
  QStringList lines;
  for (const int number : records.out_paths) {
    QStringList steps;
    for (const PathStep& step : records.target_paths.value(number)) {
      const QString name = records.related_func_class_dict.value(step.line);
      steps +=
          name.isEmpty() ? QString::number(step.line) : QString("%1(%2)").arg(name).arg(step.line);
    }
    lines += QString::number(number) + ": " + steps.join(" -> ");
  }
  return lines;
}

}  // namespace

QString trace_record_text(const RunRecords& records, const TraceTargets& targets,
                          const QString& trace_key, Language language) {
  const Section sections[] = {
      {ui_text("Lines that ran", "运行过的行"), executed_lines(records)},
      {ui_text("Called functions in %1", "%1 中调用过的函数")
           .arg(QFileInfo(records.target_file).fileName()),
       called_functions(records, language)},
      {ui_text("Call chains", "调用链"), targets.trace_functions_called_back_list_info},
      {ui_text("Values", "变量的值"), value_lines(records, targets, language)},
      {ui_text("Paths that were left", "中途离开的路径"), left_paths(records)}};
  const auto height = [&sections](qsizetype limit) {
    qsizetype lines = 1;
    for (const Section& section : sections) lines += section.height(limit);
    return lines;
  };
  if (height(max_lines) == 1)
    return ui_text("No trace record.", "没有追踪记录。").in(language) + '\n';

  // Only the longest sections are cut.
  qsizetype limit = max_lines;
  while (height(limit) > max_lines) --limit;
  QStringList lines;
  lines += ui_text("Trace record %1", "追踪记录 %1").arg(trace_key).in(language).trimmed();
  for (const Section& section : sections) {
    if (section.lines.isEmpty()) continue;
    lines << "" << section.heading.in(language) << section.lines.mid(0, limit);
    if (const qsizetype rest = section.lines.size() - limit; rest > 0)
      lines += ui_text("... %1 lines left out ...", "... 省略了 %1 行 ...")
                   .arg(QString::number(rest))
                   .in(language);
  }
  return lines.join('\n') + '\n';
}

QString collect_trace_value_info(const RunRecords& records, const TraceTargets& targets,
                                 Language language) {
  return value_lines(records, targets, language).join('\n');
}
