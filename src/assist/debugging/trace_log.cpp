#include "assist/debugging/trace_log.h"

#include "base/python_text.h"

namespace {

class TraceLog {
 public:
  void add(const TracedValue& value);
  QString text();

 private:
  QString symbol_of(int line, const QString& expression);
  void end_repeats();

  QHash<std::pair<int, QString>, QString> symbols_;
  QString explanation_;
  QString values_;
  QString last_value_;
  int repeats_ = 0;
};

QString TraceLog::symbol_of(int line, const QString& expression) {
  QString& symbol = symbols_[{line, expression}];
  if (symbol.isEmpty()) {
    symbol = '@' + QString::number(symbols_.size());
    explanation_ += QString("# %1: 指代在第 %2 行运行完之后，计算表达式/参数 '%3' 的值 \n")
                        .arg(symbol, QString::number(line), expression);
  }
  return symbol;
}

void TraceLog::add(const TracedValue& value) {
  const QString text =
      value.left_out ? QString("... %1 values left out ...").arg(value.left_out) : value.value;
  const QString line = symbol_of(value.line, strip(value.name)) + ": " + text;
  if (line != last_value_) {
    end_repeats();
    last_value_ = line;
  }
  ++repeats_;
}

void TraceLog::end_repeats() {
  if (repeats_ == 0) return;
  if (!values_.isEmpty()) values_ += '\n';
  values_ += last_value_;
  if (repeats_ > 1) values_ += QString("  (x%1 times)").arg(repeats_);
  repeats_ = 0;
}

QString TraceLog::text() {
  end_repeats();
  if (values_.isEmpty()) return "日志内容为空或格式不正确。";
  return "# --- 日志说明 (Log Explanation) ---\n"
         "# 此日志是在程序运行过程中获取到的表达式的值，按时间顺序。\n"
         "# 在下方的简化日志中，使用的符号分别代表以下表达式：\n"
         "# 日志格式为 '@符号: 值'。\n" +
         explanation_ + "\n# --- 简化日志 (Simplified Log) ---\n" + values_;
}

}  // namespace

QString simplify_trace_log(const TracedValues& trace_eval_info) {
  TraceLog log;
  for (const TracedValue& value : trace_eval_info.all()) log.add(value);
  return log.text();
}
