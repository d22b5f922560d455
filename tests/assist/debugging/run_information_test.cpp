#include "assist/debugging/run_information.h"

#include "analysis/runs/trace_reports.h"
#include "test_registry.h"

class RunInformationTest : public QObject {
  Q_OBJECT
 private slots:
  void a_run_is_told_as_a_whole() {
    agent_.question_for_debug_agent = "Why 5?";
    agent_.path_info_store = "Line 2 was not executed.\n";
    run_.printed_info.append(u"5\n");
    for (const char* report :
         {"inside_line 2 3 check", "inside_line 8 9 load", "inside_line 2 5 check",
          "call_chain main(40) -> load(8)", "call_chain load(8)",
          "After line local value: lineno 9 n value:5", "eval err: lineno 9 m error:NameError: m",
          "eval err: lineno 9 k error:NameError: k"})
      take_trace_report(report, run_, targets_);
    const QString values = R"(# --- 日志说明 (Log Explanation) ---
# 此日志是在程序运行过程中获取到的表达式的值，按时间顺序。
# 在下方的简化日志中，使用的符号分别代表以下表达式：
# 日志格式为 '@符号: 值'。
# @1: 指代在第 9 行运行完之后，计算表达式/参数 'n' 的值 

# --- 简化日志 (Simplified Log) ---
@1: 5)";
    const JsonObject expected{
        {"trace_inside_line",
         "函数check 所在行号2的内部代码行实际执行次序(行号列表)为:[3, 5]\n"
         "函数load 所在行号8的内部代码行实际执行次序(行号列表)为:[9]\n"},
        {"trace_functions_called_back_list_info",
         "下面是运行过程中使用frame.f_back搜集到到函数调用链，从左到右依次被调用:\n"
         "main(40) -> load(8)\nload(8)"},
        {"question_for_debug_agent", "Why 5?"},
        {"eval_info", values},
        {"trace_value_info", "第9行运行后 n 的值: 5"},
        {"eval_err", "lineno 9 m error:NameError: m\nlineno 9 k error:NameError: k"},
        {"path_info_store", "Line 2 was not executed.\n"},
        {"printed_info", "5\n"},
        {"question_type", "simple_ask_before_run"},
        {"query", "simple_ask_before_run"},
        {"message_type", "update_run_info"},
        {"some_codes", ""},
        {"run_complete", "Yes"}};
    QCOMPARE(json_text(run_information(records_, Language::Chinese)(), {.indent = 1}),
             json_text(expected, {.indent = 1}));
    QVERIFY(!run_information(records_, Language::Chinese)().contains("eval_err"));
  }

  void what_other_programs_print_is_not_told() {
    agent_.source_code_info.file = run_.target_file = "/boats.py";
    run_.printed_info.append(u"5\n");
    QCOMPARE(run_information(records_, Language::English)()["printed_info"], "5\n");
    run_.awaited_file = "/boats.py";  // the program hasn't used it
    QCOMPARE(run_information(records_, Language::English)()["printed_info"], "");
    run_.awaited_file.clear();
    run_.target_file = "/letters.py";
    QCOMPARE(run_information(records_, Language::English)()["printed_info"], "");
    run_.trace_line_dict["/boats.py"] = {1};
    QCOMPARE(run_information(records_, Language::English)()["printed_info"], "5\n");
  }

  void a_run_that_tells_nothing_of_a_long_file() {
    agent_.source_code_info.text = QString("😀").repeated(most_characters_at_once);
    QVERIFY(is_read_at_once(agent_));
    agent_.source_code_info.text += 'x';
    QCOMPARE(json_text(run_information(records_, Language::English)()),
             R"({"trace_inside_line": "", "trace_functions_called_back_list_info": "", )"
             R"("question_for_debug_agent": "", "eval_info": "no info", "trace_value_info": "", )"
             R"("path_info_store": "", "printed_info": "", "query": "debug agent", )"
             R"("question_type": "debug agent", "message_type": "update_run_info", )"
             R"("some_codes": "", "run_complete": "Yes"})");
  }

  void init() {
    agent_ = {};
    targets_ = {};
    run_ = {};
  }

 private:
  DebugAgentState agent_;
  TraceTargets targets_;
  RunRecords run_;
  CodeIndexHolder analyzer_;
  const DebugRecords records_{agent_, targets_, run_, analyzer_};
};

const AddTest<RunInformationTest> add("run_information_test");
#include "run_information_test.moc"
