#include "analysis/runs/path_story.h"
#include "analysis/runs/trace_preparation.h"
#include "analysis/runs/trace_record_text.h"
#include "analysis/runs/trace_reports.h"
#include "base/files.h"
#include "run/processes/trace_folder.h"
#include "test_registry.h"

namespace {

constexpr const char* shop = R"(from prices import price_of

def buy(names):
    total = 0
    for name in names:
        total += price_of(name)
    return total

buy(["tea", "milk"])
)";

constexpr const char* prices = R"(def price_of(name):
    price = len(name)
    return price
)";

constexpr const char* shop_record = R"(Trace record

Lines that ran
%1/main.py
    1, 3-7, 9
%1/prices.py
    1-3

Called functions in main.py
buy (line 3), called in 9

Values
total after line 4: 0
total after line 6: 3
total after line 6: 7
name after line 5: 'tea'
name after line 6: 'tea'
name after line 5: 'milk'
name after line 6: 'milk'
name after line 5: 'milk'
name [prices.py] after line 2: 'tea'
name [prices.py] after line 2: 'milk'
price [prices.py] after line 2: 3
price [prices.py] after line 2: 4
Not found: totl (buy)
)";

constexpr const char* cart = R"(import functools
rates = {"tea": 2}
@functools.lru_cache(None)
def price_of(name):
    price = len(name)
    price *= rates.get(name, 1)
    return price
class Cart:
    def __init__(self):
        self.total = 0
    def add(self, name):
        self.total += price_of(name)
        return self
)";

constexpr const char* cart_values = R"(2 rates value:{'tea': 2}
11 self.total value:0
11 name value:'tea'
5 price value:3
6 price value:6
6 price > 5 value:True
12 self.total value:6
11 self.total value:6
11 name value:'milk'
5 price value:4
6 price value:4
6 price > 5 value:False
12 self.total value:10
)";

}  // namespace

class TracedRunTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { QVERIFY(folder_.isValid()); }

  void a_path_that_the_agent_follows_is_told_data() {
    QTest::addColumn<QString>("trace_shortest_path");
    QTest::newRow("steps") << R"([[2, "check"], ["4"], [8]])";
    QTest::newRow("paths in a record") << R"([["2", "check", "load", [["2", "4", "8"]]]])";
  }

  void a_path_that_the_agent_follows_is_told() {
    QFETCH(QString, trace_shortest_path);
    write("shop.py", path_program);
    write("main.py", "import shop\n");
    TraceWishes wishes = wishes_for("main.py");
    wishes.agent.source_code_info.file = folder_.filePath("shop.py");
    wishes.agent.debug_agent_stage = DebugAgentState::Stage::PathRun;
    wishes.targets.trace_shortest_path = *parse_json(trace_shortest_path);
    wishes.targets.trace_start_lineno = 2;
    const PreparedTrace trace = run(wishes);
    QVERIFY(trace.records.store_trace_info == path_story());
    QVERIFY(trace.records.store_trace_info_finished ==
            QList{PathRecord({PathRecord::Finished, {8, 0}, {}})});
    QCOMPARE(trace.records.collect_call_list_set, QSet({2, 8}));
    QCOMPARE(trace.records.target_paths.value(0).last().names, QStringList("load"));
  }

  void what_the_agent_wants_to_see_is_told() {
    write("shop.py", cart);
    write("main.py", "import shop\nprint(shop.Cart().add('tea').add('milk').total)\n");
    TraceWishes wishes = wishes_for("main.py");
    wishes.agent.source_code_info.file = folder_.filePath("shop.py");
    wishes.agent.debug_agent_stage = DebugAgentState::Stage::ValueRun;
    const auto json = [](const char* text) { return *parse_json(QString(text)); };
    TraceTargets& targets = wishes.targets;
    targets.trace_inside_chain_functions = json(R"(["4", "Cart.__init__"])");
    targets.trace_functions_called_back_list = json(R"([["price_of"]])");
    targets.func_lineno_var_trace_dict = json(R"({"4": ["price"], "add": ["self.total", "name"]})");
    targets.eval_expression_list_dict =
        json(R"({"4": [6, ["price > 5", "prise"], -1], "0": [2, ["rates"], -1]})");
    const PreparedTrace trace = run(wishes);
    QString values;
    for (const TracedValue& value : trace.targets.trace_eval_info.all())
      values += QString("%1 %2 value:%3\n").arg(value.line).arg(value.name, value.value);
    QCOMPARE(values, cart_values);
    // The user has not asked for them.
    QCOMPARE(collect_trace_value_info(trace.records, trace.targets, Language::English), "");
    const QList<std::pair<TraceTargets::Function, QList<int>>> inside{
        {{"__init__", 9}, {10}}, {{"price_of", 4}, {5, 6, 7, 5, 6, 7}}};
    QCOMPARE(trace.targets.trace_inside_line_dict, inside);
    QCOMPARE(trace.targets.trace_functions_called_back_list_info,
             QStringList("add(12) -> price_of(4)"));
    QCOMPARE(trace.records.eval_expresstion_err_list,
             QStringList("lineno 6 prise error:NameError: name 'prise' is not defined"));
    QCOMPARE(trace.records.collect_call_list_set, QSet({4, 9, 11}));
  }

  void rows_and_trace_stops_show_values() {
    write("main.py", shop);
    write("prices.py", prices);
    TraceWishes wishes = wishes_for("main.py");
    wishes.rows = {{"buy", "total name totl", "", "", true}};
    wishes.trace_stops = {{wishes.file, {6}}, {folder_.filePath("prices.py"), {2}}};
    const PreparedTrace trace = run(wishes);
    QCOMPARE(trace_record_text(trace.records, trace.targets, trace.trace_key, Language::English),
             QString(shop_record).arg(folder_.path()));
  }

 private:
  void write(const QString& name, const char* source) {
    QVERIFY(write_file(folder_.filePath(name), source));
  }

  TraceWishes wishes_for(const QString& name) const {
    TraceWishes wishes;
    wishes.file = folder_.filePath(name);
    wishes.folder_path = folder_.path();
    wishes.ask_ai_history_folder = folder_.filePath("history");
    return wishes;
  }

  // As the runner does it: from the wishes to what the program has told.
  PreparedTrace run(const TraceWishes& wishes) {
    PreparedTrace trace = prepare_trace(wishes);
    const auto folder = TraceFolder::make(trace.settings);
    if (!folder) return trace;
    QProcess python;
    python.setProcessChannelMode(QProcess::ForwardedChannels);
    python.start("/usr/bin/python3", (*folder)->arguments());
    python.waitForFinished();
    const QString reports = read_text((*folder)->report_file()).value_or({});
    for (const QString& report : reports.split('\n', Qt::SkipEmptyParts))
      take_trace_report(report, trace.records, trace.targets);
    return trace;
  }

  QTemporaryDir folder_;
};

const AddTest<TracedRunTest> add("traced_run_test");
#include "traced_run_test.moc"
