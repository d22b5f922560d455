#include "assist/debugging/run_edges.h"

#include "canvas/test_canvas.h"
#include "test_registry.h"

class RunEdgesTest : public QObject {
  Q_OBJECT
 private slots:
  void a_call_in_the_first_code_of_a_function_is_joined_to_its_header_data() {
    QTest::addColumn<QList<GraphEdge>>("calls");
    QTest::addColumn<QList<GraphEdge>>("added");
    const auto add = [](const char* name, const QList<GraphEdge>& calls,
                        const QList<GraphEdge>& added) { QTest::newRow(name) << calls << added; };
    add("none", {}, {});
    add("first code, below the docstring", {{4, 1}}, {{1, 4}});
    add("later code", {{5, 1}}, {});
    add("outside of functions", {{7, 1}}, {});
    add("from elsewhere", {{-1, 1}}, {});
    add("behind the end of a file that has changed", {{90, 1}}, {});
    add("several, in their order", {{10, 1}, {7, 9}, {4, 9}}, {{9, 10}, {1, 4}});
  }
  void a_call_in_the_first_code_of_a_function_is_joined_to_its_header() {
    QFETCH(QList<GraphEdge>, calls);
    QFETCH(QList<GraphEdge>, added);
    TestCanvas canvas(
        "def load():\n"
        "    \"\"\"Reads.\"\"\"\n"
        "\n"
        "    load()\n"
        "    load()\n"
        "\n"
        "load()\n"
        "class Shop:\n"
        "    def open(self):\n"
        "        load()\n");
    RunRecords records;
    records.runed_edges = calls;
    extend_runed_edges(canvas.scene(), records);
    QCOMPARE(records.runed_edges, calls + added);
  }
};

const AddTest<RunEdgesTest> add("run_edges_test");
#include "run_edges_test.moc"
