#include "analysis/runs/trace_preparation.h"

#include "analysis/python/python_syntax.h"
#include "analysis/runs/path_story.h"
#include "base/files.h"
#include "test_registry.h"

namespace {

constexpr const char* shop = R"(from settings import limit
class Cart:
    rate = 2
    def __init__(self,
                 prices):
        self.total = 0
        for price in prices:
            self.total += price
    def add(self, price):
        prices = [price]
        prices.append(2)
prices = Cart([1])
)";

}  // namespace

class TracePreparationTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    QVERIFY(QDir(folder_->path()).mkdir("project"));
    file_ = folder_->filePath("project/main.py");
    wishes_ = {};
    wishes_.file = file_;
    wishes_.folder_path = folder_->filePath("project");
    wishes_.ask_ai_history_folder = folder_->filePath("history");
  }

  void write(const char* source) { QVERIFY(write_file(file_, source)); }

  QString setting(const PreparedTrace& trace, const char* name) const {
    return json_text(trace.settings[name], {.compact = true});
  }

  void a_path_is_followed_for_the_agent() {
    write(path_program);
    wishes_.agent.debug_agent_stage = DebugAgentState::Stage::PathRun;
    wishes_.targets.trace_shortest_path = *parse_json(QString(R"([[2], ["4"], [8]])"));
    wishes_.targets.trace_start_lineno = 2;
    wishes_.targets.trace_inside_chain_functions = "check";  // left from an earlier question
    wishes_.targets.trace_eval_info.first = {{5, "of", "the last run"}};
    wishes_.analyzer.defined_func_and_class_name_lineno = {{2, "check"}};
    const PreparedTrace trace = prepare_trace(wishes_);
    QCOMPARE(trace.failures, QList<UiText>());
    const QString settings =
        R"({"run":"%1","root":"%2","target":"%1","whole":true,"paths":[[2,4,8]],"starts":[2],)"
        R"("inside":[],"chains":[],"watches":[],"locals":[],"attributes":[],"stops":{}})";
    QCOMPARE(json_text(trace.settings, {.compact = true}),
             settings.arg(file_, wishes_.folder_path));
    QCOMPARE(trace.trace_key, "2 4 8 check");
    QCOMPARE(trace.targets.trace_end_lineno, 8);
    QVERIFY(trace.targets.trace_eval_info.all().isEmpty());
    // No index knows the function of the last line, but the file does.
    const QList<QList<PathStep>> target_paths{{{2, {}, {"check"}}, {4, {}, {}}, {8, {}, {"load"}}}};
    QVERIFY(trace.records.target_paths == target_paths);
    QVERIFY(trace.records.cfg == build_digraph({2, 4, 8}, {{2, 4}, {4, 8}}));

    (void)prepare_trace(wishes_);  // the same paths are not saved again
    const QDir history(wishes_.ask_ai_history_folder);
    QCOMPARE(history.entryList(QDir::Files), QStringList("target_paths 2check4.txt"));
    QCOMPARE(read_text(history.filePath("target_paths 2check4.txt")).value_or({}),
             "[[[2, 'check'], [4], [8, 'load']]]");
    wishes_.targets.trace_shortest_path = *parse_json(QString("[[4], [8]]"));
    (void)prepare_trace(wishes_);
    QCOMPARE(history.count(), 2 + 2);  // with "." and ".."

    wishes_.agent = {};
    const PreparedTrace later = prepare_trace(wishes_);
    QVERIFY(later.targets.trace_shortest_path.is_null());
    QCOMPARE(setting(later, "paths") + setting(later, "starts"), "[][]");
    QCOMPARE(later.trace_key, "");
  }

  void a_path_can_lead_to_a_class() {
    write(shop);
    wishes_.agent.debug_agent_stage = DebugAgentState::Stage::PathRun;
    wishes_.targets.trace_shortest_path = *parse_json(QString("[[12], [2]]"));
    QCOMPARE(prepare_trace(wishes_).records.target_paths.value(0).last().names,
             QStringList("Cart"));
  }

  void rows_tell_where_names_are_read_data() {
    QTest::addColumn<QList<TraceRow>>("rows");
    QTest::addColumn<QString>("locals");
    QTest::addColumn<QStringList>("missing");
    const auto row = [](const char* name, const QList<TraceRow>& rows, const char* locals,
                        const QStringList& missing = {}) {
      QTest::newRow(name) << rows << locals << missing;
    };
    row("unticked", {{"", "prices", "", "A.b", false}}, "[]");
    row("each way to get a value", {{"", "price self.total", "limit", "", true}},
        R"([[1,["limit"]],[6,["self.total"]],[7,["price"]],[8,["self.total"]],[9,["price"]]])");
    row("a parameter on a line of its own", {{"__init__", "prices", "", "", true}},
        R"([[4,["prices"]],[5,["prices"]]])");
    row("a function by its line", {{" 9 ", "", "prices", "", true}},
        R"([[10,["prices"]],[11,["prices"]]])");
    row("a function by its class", {{"Cart.add", "price", "", "", true}}, R"([[9,["price"]]])");
    row("what a function only reads", {{"add", "limit", "", "", true}}, R"([[9,["limit"]]])");
    row("rows add up",
        {{"9", "prices", "prices", "", true}, {"add", "price,，、prices", "", "", true}},
        R"([[9,["price"]],[10,["prices"]],[11,["prices"]]])");
    row("attributes", {{"", "", "", "Cart.total", true}, {"", "", "", "Cart.rate", true}},
        R"([[3,["rate"]]])");
    row("what is not there",
        {{"sub", "prices", "", "", true},
         {"", "totl, prises", "", "Cart.totl", true},
         {"__init__", "rate", "", "Cart.price", true}},
        "[]", {"sub", "totl", "prises", "Cart.totl", "rate (__init__)", "Cart.price"});
  }

  void rows_tell_where_names_are_read() {
    QFETCH(QList<TraceRow>, rows);
    write(shop);
    wishes_.rows = rows;
    const PreparedTrace trace = prepare_trace(wishes_);
    QTEST(setting(trace, "locals"), "locals");
    QTEST(trace.records.unfit_trace_item_list, "missing");
  }

  void rows_become_targets() {
    wishes_.rows = {{"", "a, b", "...", "", true},
                    {"", "c", "d", "D.d", false},
                    {"", "b e", "f", "E.e F.f", true}};
    TraceTargets targets;
    QCOMPARE(apply_trace_rows(wishes_.rows, targets), "E.e");
    QCOMPARE(targets.trace_var_list, QStringList({"a", "b", "e"}));
    QCOMPARE(targets.trace_list_list, QStringList("f"));
    QCOMPARE(apply_trace_rows({}, targets), "");
    QCOMPARE(targets.trace_var_list + targets.trace_list_list, QStringList());
  }

  void the_agent_watches_another_file_than_the_one_that_runs() {
    write(shop);
    wishes_.file = folder_->filePath("tests/run.py");
    wishes_.agent.debug_agent_stage = DebugAgentState::Stage::SecondValueRun;
    TraceTargets& targets = wishes_.targets;
    targets.trace_target_file = file_;
    targets.trace_start_lineno = 2;
    targets.func_lineno_var_trace_dict = *parse_json(QString(R"({"4": ["prices", "price"]})"));
    targets.eval_expression_list_dict = *parse_json(QString(R"({"3": [7, ["price > 1"], -1]})"));
    targets.trace_inside_chain_functions = *parse_json(QString(R"(["add", "3"])"));
    wishes_.rows = {{"", "price", "", "Cart.total", true}};
    wishes_.trace_stops = {{file_, {5}}};
    const PreparedTrace trace = prepare_trace(wishes_);
    QCOMPARE(trace.settings["root"], Json(folder_->filePath("tests")));
    QCOMPARE(trace.settings["target"], Json(file_));
    QCOMPARE(setting(trace, "starts"), "[]");
    QCOMPARE(setting(trace, "watches"), R"([[7,["price > 1"]]])");
    QCOMPARE(setting(trace, "inside"), R"(["add",3])");
    QCOMPARE(setting(trace, "attributes"), R"(["Cart.total"])");
    QCOMPARE(setting(trace, "stops"), QString(R"({"%1":[5]})").arg(file_));
    QCOMPARE(setting(trace, "locals"),
             R"([[4,["prices","price"]],[5,["prices"]],[7,["price"]],[9,["price"]]])");
    // The user wants to see `price` on line 7, and what stands on line 5.
    QCOMPARE(trace.records.agent_values,
             (QSet<std::pair<int, QString>>{{4, "prices"}, {4, "price"}}));

    wishes_.agent.source_code_info.file = file_;
    targets.trace_target_file = folder_->filePath("tool.py");  // has been clicked meanwhile
    const PreparedTrace later = prepare_trace(wishes_);
    QCOMPARE(later.settings["target"], Json(file_));
    QCOMPARE(later.targets.trace_target_file, file_);

    wishes_.agent.debug_agent_stage = DebugAgentState::Stage::ValuesTold;
    const PreparedTrace other_program = prepare_trace(wishes_);
    QCOMPARE(other_program.settings["target"], Json(wishes_.file));
    QCOMPARE(setting(other_program, "watches"), "[]");
    wishes_.file = file_;
    QCOMPARE(setting(prepare_trace(wishes_), "watches"), R"([[7,["price > 1"]]])");
  }

  void python_is_asked_only_when_names_are_watched() {
    write(path_program);
    set_python_interpreter("/there/is/no/python3");
    const auto restore = qScopeGuard([] { set_python_interpreter("/usr/bin/python3"); });
    wishes_.trace_stops = {{file_, {3}}};
    QCOMPARE(prepare_trace(wishes_).failures, QList<UiText>());
    wishes_.rows = {{"", "x", "", "", true}};
    const PreparedTrace trace = prepare_trace(wishes_);
    QCOMPARE(trace.failures.size(), 1);
    QCOMPARE(trace.settings["run"], Json(file_));  // it runs all the same
  }

 private:
  std::unique_ptr<QTemporaryDir> folder_;
  QString file_;
  TraceWishes wishes_;
};

const AddTest<TracePreparationTest> add("trace_preparation_test");
#include "trace_preparation_test.moc"
