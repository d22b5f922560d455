#pragma once

#include <QMap>
#include <QSet>
#include <optional>

#include "analysis/runs/control_flow_graph.h"
#include "analysis/runs/run_paths.h"
#include "base/ordered_json.h"
#include "base/printed_text.h"

// What is watched while a program runs, and what the run has told. Lines count from 1 and are those
// of `trace_target_file`, unless a file stands beside them.

// How far the agent that looks for a fault in the program has come.
struct DebugAgentState {
  // Which run it waits for, or was told of last.
  enum class Stage { None, PathRun, PathsTold, ValueRun, SecondValueRun, ValuesTold };
  Stage debug_agent_stage = Stage::None;
  // Empty, or three words: "bug" or "check", "runyes" or "runno", "flowyes" or "flowno". The last
  // two are empty until the user has chosen.
  QStringList question_type = {};
  QString question_for_debug_agent = {};  // in the user's words
  // The file in which it looks, and its text as the agent was told it last.
  struct Source {
    QString file;
    QString text;

    bool operator==(const Source&) const = default;
  };
  Source source_code_info = {};
  bool wait_for_run_done_flag = false;  // the user is to say when the program has run
  Json info_query_dict_store = {};      // whose paths are run one by one; null: none are
  QString path_info_store = {};         // what has happened on them

  bool follows_paths() const {
    return debug_agent_stage == Stage::PathRun || debug_agent_stage == Stage::PathsTold;
  }
  bool watches_values() const { return debug_agent_stage >= Stage::ValueRun; }
  bool awaits_run() const {
    return debug_agent_stage != Stage::None && debug_agent_stage != Stage::PathsTold &&
           debug_agent_stage != Stage::ValuesTold;
  }
  bool operator==(const DebugAgentState&) const = default;
};

// A row of the trace parameters, as the user has typed it.
struct TraceRow {
  QString function;  // by its name or first line; empty for the whole file
  QString variables;
  QString lists;
  QString class_attribute;  // Class.attribute
  bool is_ticked = false;

  bool operator==(const TraceRow&) const = default;
};

// What a variable or an expression was when its line had run.
struct TracedValue {
  int line = 0;
  QString name;  // with " [FILE]" behind it in another file than the target
  QString value;
  bool is_for_user = false;  // not for the agent alone
  int left_out = 0;          // stands for so many values that were not told

  bool operator==(const TracedValue&) const = default;
};

struct TracedValues {
  QList<TracedValue> first;  // as they came
  // The last ones by line and name, behind the number of those left out.
  QMap<std::pair<int, QString>, QList<TracedValue>> last;
  qsizetype size = 0;  // of the first ones, in characters

  QList<TracedValue> all() const;
};

// What the agent asks for. The values of type Json are lists, objects or texts in any nesting, in
// which numbers are the first lines of functions and other texts their names.
struct AgentTargets {
  bool runed_times = false;  // whether it has taken part in a run since the agent asked for one
  Json trace_shortest_path;  // null: no path is followed
  int trace_start_lineno = 0;
  int trace_end_lineno = 0;
  QList<int> other_start_linenos;
  Json trace_inside_chain_functions;      // whose lines are listed in order
  Json trace_functions_called_back_list;  // whose callers are told
  Json func_lineno_var_trace_dict;        // names by the line of a function
  Json eval_expression_list_dict;         // flat lists: line, expressions, -1
};

struct TraceTargets : AgentTargets {
  QString trace_target_file;

  // From the ticked rows, and the lines on which these names change.
  QStringList trace_var_list;
  QStringList trace_list_list;
  QList<int> include_linenos;

  // What the run has told of all these. A function is its name and first line.
  using Function = std::pair<QString, int>;
  QList<std::pair<Function, QList<int>>> trace_inside_line_dict;
  QStringList trace_functions_called_back_list_info;
  TracedValues trace_eval_info;
};

// One step of the story that a traced path tells.
struct PathRecord {
  enum Kind {
    TurnedAway,  // numbers: path, step, function, line of the turn, wanted line, line instead
    Left,        // numbers: path, step, function, last line, wanted line
    WentTo,      // numbers: the caller's line
    WentToLater,
    Condition,
    Parameter,
    NoInfo,
    Started,  // numbers: the start line, then the lines of its callers
    Finished  // numbers: last line, path
  };
  Kind kind = NoInfo;
  QList<int> numbers;
  QString text;

  bool operator==(const PathRecord&) const = default;
};

// What the last run has told of its lines, which mean nothing in another file.
struct LineRecords {
  std::optional<ControlFlowGraph> cfg;
  QList<GraphEdge> runed_edges;  // calls: from line to line, -1 from elsewhere
  QSet<GraphEdge> runed_edges_set;
  QSet<int> collect_call_list_set;  // first lines of the functions that were called
  QList<QList<TraceTargets::Function>> all_functions_called{{}};  // a new list at each start line
  int now_trace_callno = -1;

  QList<QList<PathStep>> target_paths;
  QHash<int, QString> related_func_class_dict;  // names by line
  QList<PathRecord> store_trace_info;
  QList<PathRecord> store_trace_info_finished;
  QList<int> wait_for_trace_other_start_linenos;  // start lines that were reached
  QList<int> out_paths;                           // that the run left

  QMap<QString, QList<int>> trace_line_dict;  // lines that ran, ascending, by file
  QString awaited_file;                       // without which the run doesn't count for the agent
  bool is_told = false;                       // the agent hears of the run
};

struct RunRecords : LineRecords {
  PrintedText printed_info;
  QString target_file;                // whose calls are told
  QHash<int, QString> traced_files;   // by the numbers in the reports, also of those to come
  bool marks_are_incomplete = false;  // a busy part went on untraced
  QSet<std::pair<int, QString>> agent_values;  // line and name, asked for by the agent alone
  QStringList eval_expresstion_err_list;
  QString class_attribute_trace_target;
  QStringList unfit_trace_item_list;  // what the user wants to see and the file does not have
};

// Forgets the values that were told.
void clear_trace_info(RunRecords& records, TraceTargets& targets);
// Forgets all that the user sees of a run; what the agent needs stays.
void clear_trace_record(RunRecords& records, TraceTargets& targets);
// For another target file: lines of the old one mean nothing there.
void clear_for_trace_new_file_content(RunRecords& records, TraceTargets& targets);

// All that the agent works with.
struct DebugRecords {
  DebugAgentState& agent;
  TraceTargets& targets;
  RunRecords& run;
  CodeIndexHolder& analyzer;  // of the file in which it looks
};

// The agent starts over: with another file or text, of which nothing is known yet, with another
// question about the same file, or with none until the user asks.
void begin_debug_target(const DebugAgentState::Source& source, const DebugRecords& records);
void begin_debug_question(const QStringList& question_type, const DebugRecords& records);
void restart_debug_again(const DebugRecords& records);
// The user has had enough of the question: nothing is watched for it any more.
void leave_debug_question(const DebugRecords& records);
