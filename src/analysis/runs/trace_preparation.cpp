#include "analysis/runs/trace_preparation.h"

#include <QDir>
#include <algorithm>

#include "analysis/runs/trace_source.h"
#include "analysis/runs/trace_targets.h"
#include "base/list_tools.h"
#include "base/paths.h"
#include "base/python_text.h"
#include "base/text_files.h"
#include "base/word_text.h"

namespace {

QStringList typed_words(QString text) {
  static const QRegularExpression separators("[,;，、；]");
  QStringList words = split_words(text.replace(separators, " "));
  words.removeIf([](const QString& word) { return is_punctuation_only(word); });
  return words;
}

ControlFlowGraph create_useful_cfg(const QList<QList<PathStep>>& target_paths) {
  ControlFlowGraph cfg;
  for (const QList<PathStep>& path : target_paths)
    for (const PathStep& step : path) cfg.add_node(step.line);
  for (const QList<PathStep>& path : target_paths)
    for (qsizetype i = 1; i < path.size(); ++i) cfg.add_edge(path[i - 1].line, path[i].line);
  return cfg;
}

QString generate_trace_key(QList<int> lines, QStringList names) {
  std::ranges::sort(lines);
  std::ranges::sort(names);
  QStringList words;
  for (const int line : unique_in_order(lines)) words += QString::number(line);
  return (words + unique_in_order(names)).join(' ');
}

QString paths_text(const QList<QList<PathStep>>& target_paths) {
  QStringList paths;
  for (const QList<PathStep>& path : target_paths) paths += path_text(path);
  return '[' + paths.join(", ") + ']';
}

// Unless it was saved last.
Result<> save_paths_text(const QString& text, const QString& folder) {
  const QFileInfoList saved =
      QDir(folder).entryInfoList({"target_paths *.txt*"}, QDir::Files, QDir::Time);
  if (!saved.isEmpty() && read_file(saved.first().filePath()).value_or({}) == text.toUtf8())
    return {};
  return save_text_to_numbered_file(text, folder, "target_paths");
}

// As the launcher tells it.
QString real_path(const QString& path) {
  const QString real = QFileInfo(path).canonicalFilePath();
  return real.isEmpty() ? path : real;  // the file has gone
}

bool is_for_agent(const TraceWishes& wishes) {
  const DebugAgentState& agent = wishes.agent;
  if (agent.awaits_run()) return true;
  if (agent.debug_agent_stage == DebugAgentState::Stage::None)
    return agent.question_type == QStringList{"check", "runyes", ""};
  // It knows of the last run, and the user may have gone on to other programs.
  return real_path(wishes.file) == real_path(agent.source_code_info.file);
}

// The user may have run one of his tools since the agent began to look for the fault.
QString file_of_agent(const TraceWishes& wishes) {
  for (const QString& file : {wishes.agent.source_code_info.file, wishes.targets.trace_target_file})
    if (!file.isEmpty()) return file;
  return wishes.file;
}

// Functions that are keys by their names get their first lines.
Json with_first_lines(const Json& functions, TraceSource& source) {
  if (functions.type() != Json::Type::Object) return functions;
  JsonArray lines;
  for (const auto& [function, names] : functions.to_object()) {
    if (read_integer(function))
      lines << function << names;
    else
      for (const BlockRecord& block : source.find_functions(function))
        lines << block.first_line << names;
  }
  return lines;
}

class TracePreparation {
 public:
  explicit TracePreparation(const TraceWishes& wishes);
  PreparedTrace run();

 private:
  bool follows_paths() const { return is_for_agent_ && wishes_.agent.follows_paths(); }
  bool watches_values() const { return is_for_agent_ && wishes_.agent.watches_values(); }
  void prepare_for_agent();
  void prepare_paths();
  void prepare_rows();
  void prepare_attribute(const QString& attribute);
  void prepare_agent_names();
  void set_launcher_paths(JsonObject& settings) const;
  void set_launcher_names(JsonObject& settings);
  JsonArray agent_functions(const Json& functions);

  const TraceWishes& wishes_;
  const bool is_for_agent_;
  const QString target_;
  TraceSource source_;
  QList<QList<int>> paths_;
  QMap<int, QStringList> names_by_line_;
  QStringList attributes_;
  PreparedTrace trace_;
};

TracePreparation::TracePreparation(const TraceWishes& wishes)
    : wishes_(wishes),
      is_for_agent_(is_for_agent(wishes)),
      target_(is_for_agent_ ? file_of_agent(wishes) : wishes.file),
      source_(target_) {
  trace_.records.target_file = target_;
  trace_.targets = wishes.targets;
  clear_trace_record(trace_.records, trace_.targets);
}

PreparedTrace TracePreparation::run() {
  if (is_for_agent_) prepare_for_agent();
  prepare_paths();
  prepare_rows();
  prepare_agent_names();
  const bool is_in_project =
      !wishes_.folder_path.isEmpty() && is_path_inside_folder(wishes_.folder_path, wishes_.file);
  trace_.settings = {
      {"run", QFileInfo(wishes_.file).absoluteFilePath()},
      {"root", is_in_project ? wishes_.folder_path : QFileInfo(wishes_.file).absolutePath()},
      {"target", target_},
      {"whole", is_for_agent_}};
  set_launcher_paths(trace_.settings);
  set_launcher_names(trace_.settings);
  trace_.failures += source_.failures();
  return trace_;
}

void TracePreparation::prepare_for_agent() {
  trace_.targets.trace_target_file = target_;
  trace_.targets.runed_times = false;  // what an earlier run has told is gone
  const QString awaited_file = real_path(target_);
  if (awaited_file != real_path(wishes_.file)) trace_.records.awaited_file = awaited_file;
}

void TracePreparation::prepare_paths() {
  TraceTargets& targets = trace_.targets;
  RunRecords& records = trace_.records;
  if (!follows_paths()) targets.trace_shortest_path = {};
  paths_ = plain_paths(targets.trace_shortest_path);
  if (!paths_.isEmpty()) {
    ConnectLists lists = build_connect_lists(wishes_.analyzer, paths_);
    // The last step names the function that the path leads to.
    for (QList<PathStep>& path : lists.rows) {
      PathStep& last = path.last();
      if (last.names.isEmpty()) last.names += source_.function_name(last.line);
    }
    targets.trace_end_lineno = paths_.last().last();
    records.target_paths = lists.rows;
    records.related_func_class_dict = lists.names_by_line;
    trace_.trace_key = generate_trace_key(
        lists.lines << targets.trace_start_lineno << targets.trace_end_lineno, lists.names);
    const Result<> saved =
        save_paths_text(paths_text(records.target_paths), wishes_.ask_ai_history_folder);
    if (!saved) trace_.failures += saved.error();
  }
  records.cfg = create_useful_cfg(records.target_paths);
}

void TracePreparation::prepare_rows() {
  QStringList& missing = trace_.records.unfit_trace_item_list;
  QList<int>& include_linenos = trace_.targets.include_linenos;
  include_linenos.clear();
  for (const TraceRow& row : wishes_.rows) {
    if (!row.is_ticked) continue;
    const QString function_text = row.function.trimmed();
    const QList<BlockRecord> functions = source_.find_functions(function_text);
    const QString place = function_text.isEmpty() ? QString() : " (" + function_text + ')';
    QStringList names = typed_words(row.variables) + typed_words(row.lists);
    if (functions.isEmpty()) {
      append_unique_value(function_text, missing);
      names.clear();
    }
    for (const QString& name : names) {
      const QList<int> lines = source_.lines_of_changes(name, functions);
      if (lines.isEmpty()) append_unique_value(name + place, missing);
      for (const int line : lines) {
        append_unique_value(line, include_linenos);
        append_unique_value(name, names_by_line_[line]);
      }
    }
    for (const QString& attribute : typed_words(row.class_attribute)) prepare_attribute(attribute);
  }
  trace_.records.class_attribute_trace_target = apply_trace_rows(wishes_.rows, trace_.targets);
}

void TracePreparation::prepare_attribute(const QString& attribute) {
  const std::optional<QList<int>> lines = source_.find_class_attribute(attribute);
  if (!lines) {
    append_unique_value(attribute, trace_.records.unfit_trace_item_list);
    return;
  }
  append_unique_value(attribute, attributes_);
  for (const int line : *lines)
    append_unique_value(attribute.section('.', 1), names_by_line_[line]);
}

void TracePreparation::prepare_agent_names() {
  if (!watches_values()) return;
  const QList<int> stops = wishes_.trace_stops.value(target_);
  for (const auto& [first_line, names] :
       texts_by_line(with_first_lines(wishes_.targets.func_lineno_var_trace_dict, source_))) {
    const QList<BlockRecord> functions = source_.find_functions(QString::number(first_line));
    for (const QString& name : names) {
      for (const int line : QList{first_line} + source_.lines_of_changes(name, functions)) {
        if (append_unique_value(name, names_by_line_[line]) && !stops.contains(line))
          trace_.records.agent_values.insert({line, name});
      }
    }
  }
}

void TracePreparation::set_launcher_paths(JsonObject& settings) const {
  JsonArray paths, starts;
  for (const QList<int>& path : paths_) paths += Json(json_array(path));
  if (follows_paths()) {
    const TraceTargets& targets = wishes_.targets;
    if (targets.trace_start_lineno != 0) starts.append(targets.trace_start_lineno);
    starts += json_array(targets.other_start_linenos);
  }
  settings.set("paths", paths);
  settings.set("starts", starts);
}

// The launcher doesn't know functions as Class.name.
JsonArray TracePreparation::agent_functions(const Json& functions) {
  JsonArray known;
  for (const Json& function : traced_functions(functions)) {
    if (!function.to_string().contains('.'))
      known.append(function);
    else
      for (const BlockRecord& block : source_.find_functions(function.to_string()))
        known.append(block.first_line);
  }
  return known;
}

void TracePreparation::set_launcher_names(JsonObject& settings) {
  // What the agent wanted in an earlier run would only slow this one down.
  const TraceTargets targets = watches_values() ? wishes_.targets : TraceTargets();
  JsonArray watches, locals;
  for (const auto& [line, expressions] : texts_by_line(targets.eval_expression_list_dict))
    watches += Json(JsonArray{line, json_array(expressions)});
  for (const auto& [line, names] : names_by_line_.asKeyValueRange())
    locals += Json(JsonArray{line, json_array(names)});
  JsonObject stops;
  for (const auto& [path, lines] : wishes_.trace_stops.asKeyValueRange())
    stops.set(path, json_array(lines));
  settings.set("inside", agent_functions(targets.trace_inside_chain_functions));
  settings.set("chains", agent_functions(targets.trace_functions_called_back_list));
  settings.set("watches", watches);
  settings.set("locals", locals);
  settings.set("attributes", json_array(attributes_));
  settings.set("stops", stops);
}

}  // namespace

PreparedTrace prepare_trace(const TraceWishes& wishes) { return TracePreparation(wishes).run(); }

QString apply_trace_rows(const QList<TraceRow>& rows, TraceTargets& targets) {
  QStringList attributes;
  targets.trace_var_list.clear();
  targets.trace_list_list.clear();
  for (const TraceRow& row : rows) {
    if (!row.is_ticked) continue;
    targets.trace_var_list += typed_words(row.variables);
    targets.trace_list_list += typed_words(row.lists);
    attributes += typed_words(row.class_attribute);
  }
  targets.trace_var_list = unique_in_order(targets.trace_var_list);
  targets.trace_list_list = unique_in_order(targets.trace_list_list);
  return attributes.value(0);
}
