#include "analysis/runs/trace_targets.h"

#include "test_registry.h"

class TraceTargetsTest : public QObject {
  Q_OBJECT
 private slots:
  void both_shapes_give_plain_paths_data() {
    QTest::addColumn<QString>("trace_shortest_path");
    QTest::addColumn<QList<QList<int>>>("paths");
    const auto row = [](const char* name, const char* json, const QList<QList<int>>& paths) {
      QTest::newRow(name) << json << paths;
    };
    row("nothing", "null", {});
    row("records of one path", R"([[2, "check"], ["4"], [8, "load", []]])", {{2, 4, 8}});
    row("a single line is no path", "[[2]]", {});
    row("paths in the records", R"([[2, "", 0, [[2, "4", 8], [2, 5]]], [3], [2, 0, 0, [[9, 10]]]])",
        {{2, 4, 8}, {2, 5}, {9, 10}});
    row("repeated and short ones", "[[2, 0, 0, [[2, 4], [7], [], [2, 4], 5, [3, 1]]]]",
        {{2, 4}, {3, 1}});
    row("no path at all in the records", "[[2, 0, 0, []], [4, 0, 0, []]]", {});
    row("no lines", R"(["2", {"a": 1}, [null], ["x"]])", {});
    row("lines that no file has", R"([[4294967298], ["4294967300"], [2], [4]])", {{2, 4}});
  }

  void both_shapes_give_plain_paths() {
    QFETCH(QString, trace_shortest_path);
    QTEST(plain_paths(*parse_json(trace_shortest_path)), "paths");
  }

  void nested_targets_become_flat_data() {
    QTest::addColumn<QString>("targets");
    QTest::addColumn<QString>("functions");
    QTest::addColumn<QString>("by_line");
    QTest::newRow("nothing") << "null"
                             << "[]"
                             << "[]";
    QTest::newRow("a name") << R"("check")"
                            << R"(["check"])"
                            << "[]";
    QTest::newRow("names by line") << R"({"2": ["x", "y"], "8": "n"})"
                                   << R"([2,"x","y",8,"n"])"
                                   << "2 x y, 8 n";
    QTest::newRow("pairs") << R"([[2, ["x"]], ["8", ["n"]]])"
                           << R"([2,"x",8,"n"])"
                           << "2 x, 8 n";
    QTest::newRow("flat lists with an end") << R"({"2": [3, ["x > 3", "y"], -1, 4, [], -1]})"
                                            << R"([2,3,"x > 3","y",-1,4,-1])"
                                            << "3 x > 3 y";
    QTest::newRow("neither lines nor names") << R"([null, true, 2.5, "", {"a": {}}])"
                                             << R"(["a"])"
                                             << "[]";
  }

  void nested_targets_become_flat() {
    QFETCH(QString, targets);
    const Json json = *parse_json(targets);
    QTEST(json_text(traced_functions(json), {.compact = true}), "functions");
    QStringList lines;
    for (const auto& [line, texts] : texts_by_line(json))
      lines += QString::number(line) + ' ' + texts.join(' ');
    QTEST(lines.isEmpty() ? "[]" : lines.join(", "), "by_line");
  }
};

const AddTest<TraceTargetsTest> add("trace_targets_test");
#include "trace_targets_test.moc"
