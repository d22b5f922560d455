#include "analysis/runs/trace_reports.h"

#include <algorithm>

#include "base/list_tools.h"
#include "base/python_text.h"

namespace {

struct Report {
  const QString& line;
  QString rest;  // behind the words by which it is known
  RunRecords& records;
  TraceTargets& targets;

  // None when there is anything else.
  QList<int> numbers() const { return parse_int_list(rest).value_or(QList<int>()); }
};

// Of values: a program can start others without end.
constexpr qsizetype most_characters = 32'000'000;

// A number and the text behind the blank that follows it.
std::optional<std::pair<int, QString>> numbered_text(const QString& text) {
  const qsizetype blank = text.indexOf(' ');
  bool is_number = false;
  const int number = QStringView(text).left(blank).toInt(&is_number);
  if (!is_number || blank < 0) return std::nullopt;
  return std::pair(number, text.sliced(blank + 1));
}

void take_file(const Report& report) {
  const auto file = numbered_text(report.rest);
  if (!file) return;
  report.records.traced_files[file->first] = file->second;
  if (file->second != report.records.awaited_file) return;
  report.records.awaited_file.clear();  // forked programs tell it again
  report.targets.runed_times = true;
}

void take_line(const Report& report) {
  const QList<int> numbers = report.numbers();
  const QString file = report.records.traced_files.value(numbers.value(0));
  if (numbers.size() != 2 || file.isEmpty()) return;
  QList<int>& lines = report.records.trace_line_dict[file];
  const auto place = std::lower_bound(lines.begin(), lines.end(), numbers[1]);
  if (place == lines.end() || *place != numbers[1]) lines.insert(place, numbers[1]);
}

void take_call(const Report& report) {
  const QStringList fields = split_words(report.line.mid(16));
  if (fields.size() != 5) return;
  const std::optional<QList<int>> numbers =
      parse_int_list(fields[0] + ' ' + fields[3] + ' ' + fields[4]);
  if (!numbers) return;
  RunRecords& records = report.records;
  const GraphEdge call{numbers->at(1), numbers->at(2)};
  records.now_trace_callno = numbers->at(0);
  records.collect_call_list_set.insert(call.second);
  // Programs with a tracer of their own tell every call again.
  if (records.runed_edges_set.contains(call)) return;
  records.runed_edges_set.insert(call);
  records.runed_edges += call;
  if (!records.cfg) records.cfg.emplace();
  add_edge_if_absent(*records.cfg, call);
  records.all_functions_called.last() += {fields[2], call.second};
}

void take_inside_line(const Report& report) {
  const auto definition = numbered_text(report.rest);
  const auto line = definition ? numbered_text(definition->second) : std::nullopt;
  if (!line) return;
  const TraceTargets::Function function{line->second, definition->first};
  auto& functions = report.targets.trace_inside_line_dict;
  auto known =
      std::ranges::find(functions, function, [](const auto& entry) { return entry.first; });
  if (known == functions.end()) known = functions.insert(known, {function, {}});
  known->second += line->first;
}

void take_call_chain(const Report& report) {
  report.targets.trace_functions_called_back_list_info += report.rest;
}

// " lineno 5 total value:3"
std::optional<TracedValue> read_value(const QString& text) {
  constexpr QStringView before_line = u" lineno ", before_value = u" value:";
  if (!text.startsWith(before_line)) return std::nullopt;
  const auto named = numbered_text(text.sliced(before_line.size()));
  const qsizetype end = named ? named->second.indexOf(before_value) : -1;
  if (end < 0) return std::nullopt;
  return TracedValue{named->first, named->second.first(end),
                     strip(QStringView(named->second).sliced(end + before_value.size()))};
}

void take_value(const Report& report, bool is_name) {
  std::optional<TracedValue> value = read_value(report.rest);
  if (!value) return;
  const std::pair place(value->line, value->name);
  value->is_for_user = is_name && !report.records.agent_values.contains(place);
  TracedValues& values = report.targets.trace_eval_info;
  if (const auto last = values.last.find(place); last != values.last.end()) {
    last->first().is_for_user = value->is_for_user;
    *last += *value;
  } else if (values.size < most_characters) {
    values.first += *value;
    values.size += report.line.size();
  }
}

void take_expression(const Report& report) { take_value(report, false); }

void take_local_value(const Report& report) { take_value(report, true); }

// "7 lineno 5 total": the last values of the name follow. While the program runs they come again
// and again, each time in place of those told before.
void take_left_out(const Report& report) {
  constexpr QStringView before_line = u"lineno ";
  const auto count = numbered_text(report.rest);
  if (!count || !count->second.startsWith(before_line)) return;
  const auto place = numbered_text(count->second.sliced(before_line.size()));
  if (!place) return;
  report.targets.trace_eval_info.last[*place] = {
      {place->first, place->second, {}, false, count->first}};
}

void take_expression_error(const Report& report) {
  if (report.rest.startsWith("lineno ") && report.rest.contains(" error:"))
    report.records.eval_expresstion_err_list += report.rest;
}

void take_start(const Report& report) {
  const QList<int> numbers = report.numbers();
  if (numbers.isEmpty()) return;
  report.records.store_trace_info += {PathRecord::Started, numbers, {}};
  report.records.wait_for_trace_other_start_linenos += numbers.first();
  report.records.all_functions_called += QList<TraceTargets::Function>();
}

void take_path(const Report& report) {
  static const QHash<int, std::pair<PathRecord::Kind, int>> kinds{
      {-1, {PathRecord::TurnedAway, 6}},
      {-2, {PathRecord::Left, 5}},
      {10, {PathRecord::WentTo, 1}},
      {11, {PathRecord::WentToLater, 1}}};
  QList<int> numbers = report.numbers();
  const auto kind = kinds.constFind(numbers.isEmpty() ? 0 : numbers.takeFirst());
  if (kind == kinds.cend() || numbers.size() != kind->second) return;
  report.records.store_trace_info += {kind->first, numbers, {}};
  if (kind->first == PathRecord::Left)
    append_unique_value(numbers.first(), report.records.out_paths);
}

void take_condition(const Report& report) {
  report.records.store_trace_info += {PathRecord::Condition, {}, report.rest};
}

void take_parameter(const Report& report) {
  report.records.store_trace_info += {PathRecord::Parameter, {}, report.line};
}

void take_finished(const Report& report) {
  const QList<int> numbers = report.numbers();
  if (numbers.size() == 2)
    report.records.store_trace_info_finished += {PathRecord::Finished, numbers, {}};
}

void take_no_info(const Report& report) { report.records.store_trace_info += PathRecord(); }

void take_trace_off(const Report& report) { report.records.marks_are_incomplete = true; }

struct Form {
  QStringView beginning;
  void (*take)(const Report& report);
};
constexpr Form forms[] = {{u"ran ", take_line},
                          {u"settrace_call", take_call},
                          {u"After line local value:", take_local_value},
                          {u"eval expresstion:", take_expression},
                          {u"left_out ", take_left_out},
                          {u"eval err: ", take_expression_error},
                          {u"inside_line ", take_inside_line},
                          {u"call_chain ", take_call_chain},
                          {u"file ", take_file},
                          {u"start_trace ", take_start},
                          {u"parameter = ", take_parameter},
                          {u"path ", take_path},
                          {u"condition = ", take_condition},
                          {u"whole finished ", take_finished},
                          {u"no info", take_no_info},
                          {u"trace_off ", take_trace_off}};

}  // namespace

void take_trace_report(const QString& report, RunRecords& records, TraceTargets& targets) {
  for (const Form& form : forms) {
    if (report.startsWith(form.beginning))
      return form.take({report, report.sliced(form.beginning.size()), records, targets});
  }
}
