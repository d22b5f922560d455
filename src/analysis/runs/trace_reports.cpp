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

// A program that prints such lines itself may never stop.
constexpr qsizetype max_eval_info = 32'000'000;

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

constexpr QStringView expression_value = u"eval expresstion:";
constexpr QStringView local_value = u"After line local value:";
constexpr QStringView left_out_values = u"left_out ";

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

// "7 lineno 5 total"
std::optional<TracedValue> read_left_out(const QString& text) {
  constexpr QStringView before_line = u"lineno ";
  const auto count = numbered_text(text);
  if (!count || !count->second.startsWith(before_line)) return std::nullopt;
  const auto place = numbered_text(count->second.sliced(before_line.size()));
  if (!place) return std::nullopt;
  return TracedValue{place->first, place->second, {}, count->first};
}

std::optional<TracedValue> take_value(const Report& report) {
  QString& info = report.targets.trace_eval_info;
  const std::optional<TracedValue> value = read_value(report.rest);
  if (!value || info.size() >= max_eval_info) return std::nullopt;
  info += report.line + '\n';
  return value;
}

void take_expression(const Report& report) { take_value(report); }

void take_local_value(const Report& report) {
  const std::optional<TracedValue> value = take_value(report);
  if (value && !report.records.agent_values.contains({value->line, value->name}))
    report.targets.sub_trace_info_dict += *value;
}

// `place` is "lineno 5 total".
void remove_last_values(const QString& place, QString& info) {
  const qsizetype end = info.lastIndexOf(' ' + place + '\n');
  const qsizetype start = end < 0 ? 0 : info.lastIndexOf('\n', end) + 1;
  const auto has_line = [&info](qsizetype at, const QString& beginning) {
    return QStringView(info).sliced(at).startsWith(beginning);
  };
  if (end < 0 || !has_line(start, "left_out ")) return;
  qsizetype next = end + place.size() + 2;
  while (has_line(next, "After line local value: " + place + " value:") ||
         has_line(next, "eval expresstion: " + place + " value:"))
    next = info.indexOf('\n', next) + 1;
  info.remove(start, next - start);
}

// The last values of a name follow. While the program runs they come again and again, each time in
// place of those told before.
void take_left_out(const Report& report) {
  const std::optional<TracedValue> left_out = read_left_out(report.rest);
  if (!left_out) return;
  QString& info = report.targets.trace_eval_info;
  remove_last_values(report.rest.sliced(report.rest.indexOf(' ') + 1), info);
  info += report.line + '\n';

  const auto is_same = [&left_out](const TracedValue& value) {
    return value.line == left_out->line && value.name == left_out->name;
  };
  QList<TracedValue>& values = report.targets.sub_trace_info_dict;
  if (std::ranges::none_of(values, is_same)) return;  // the user has not asked for it
  const auto last = std::ranges::find_if(
      values, [&](const TracedValue& value) { return value.left_out && is_same(value); });
  values.erase(std::remove_if(last, values.end(), is_same), values.end());
  values += *left_out;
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
                          {local_value, take_local_value},
                          {expression_value, take_expression},
                          {left_out_values, take_left_out},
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

std::optional<TracedValue> read_traced_value(const QString& line) {
  for (const QStringView beginning : {expression_value, local_value}) {
    if (line.startsWith(beginning)) return read_value(line.sliced(beginning.size()));
  }
  if (line.startsWith(left_out_values)) return read_left_out(line.sliced(left_out_values.size()));
  return std::nullopt;
}
