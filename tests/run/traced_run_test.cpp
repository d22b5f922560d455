#include "analysis/path_story.h"
#include "analysis/trace_preparation.h"
#include "analysis/trace_record_text.h"
#include "analysis/trace_reports.h"
#include "base/files.h"
#include "run/trace_folder.h"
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

}  // namespace

class TracedRunTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { QVERIFY(folder_.isValid()); }

  void a_path_that_the_agent_follows_is_told() {
    write("main.py", path_program);
    TraceWishes wishes = wishes_for("main.py");
    wishes.agent.debug_agent_stage = {"run_for_path_error", 0};
    wishes.targets.trace_shortest_path = *parse_json(QString("[[2], [4], [8]]"));
    wishes.targets.trace_start_lineno = 2;
    const PreparedTrace trace = run(wishes);
    QVERIFY(trace.records.store_trace_info == path_story());
    QVERIFY(trace.records.store_trace_info_finished ==
            QList{PathRecord({PathRecord::Finished, {8, 0}, {}})});
    QCOMPARE(trace.records.collect_call_list_set, QSet({2, 8}));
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
