#include "analysis/runs/control_flow_graph.h"

#include <QRandomGenerator>
#include <QTemporaryDir>

#include "base/files.h"
#include "test_registry.h"

class ControlFlowGraphTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    QVERIFY(folder_.isValid());
    QVERIFY(QDir::setCurrent(folder_.path()));
  }
  void cleanup() { QDir::setCurrent(start_folder_); }

  // Beside the graph stand plain lists of its nodes and edges, in the order in which they came.
  void keeps_the_order_through_all_changes() {
    QRandomGenerator random(7);
    ControlFlowGraph cfg;
    QList<int> nodes;
    QList<GraphEdge> edges;
    for (int step = 0; step < 3000; ++step) {
      const int a = random.bounded(12);
      const int b = random.bounded(12);
      const GraphEdge edge(a, b);
      if (random.bounded(10) == 0) {
        QCOMPARE(cfg.remove_node(a), nodes.removeOne(a));
        edges.removeIf([a](const GraphEdge& old) { return old.first == a || old.second == a; });
      } else if (random.bounded(3) == 0) {
        QCOMPARE(cfg.remove_edge(a, b), edges.removeOne(edge));
      } else {
        add_edge_if_absent(cfg, edge);
        for (const int node : {a, b})
          if (!nodes.contains(node)) nodes += node;
        if (!edges.contains(edge)) edges += edge;
      }

      QCOMPARE(cfg.nodes(), nodes);
      QCOMPARE(cfg.edges(), edges);
      for (int node = 0; node < 12; ++node) {
        QList<int> next, previous;
        for (const auto& [from, to] : edges) {
          if (from == node) next += to;
          if (to == node) previous += from;
        }
        QCOMPARE(cfg.successors(node), next);
        QCOMPARE(cfg.predecessors(node), previous);
      }
      if (step % 100) continue;
      QVERIFY(save_graph_file(cfg));
      QVERIFY(*load_graph_file() == cfg);
    }
  }

  void edges_bring_their_nodes() {
    QVERIFY(build_digraph() == ControlFlowGraph());
    ControlFlowGraph cfg = build_digraph({5, 3}, {{3, 7}, {7, 7}}, {{3, 7}, {7, 5}});
    add_node_if_absent(cfg, 3);
    QCOMPARE(cfg.nodes(), QList({5, 3, 7}));
    QCOMPARE(cfg.edges(), QList<GraphEdge>({{3, 7}, {7, 7}, {7, 5}}));
    QCOMPARE(cfg.descendants(7), QSet({5}));
    QCOMPARE(cfg.ancestors(5), QSet({3, 7}));
  }

  void foreign_files_are_refused() {
    QVERIFY(!load_graph_file("missing"));
    const char* const contents[] = {
        "",
        "\x80\x04K\x01.",
        "[]",
        R"({"nodes": [1, 2]})",
        R"({"nodes": [1, 1], "edges": []})",
        R"({"nodes": [1], "edges": [[1, 2]]})",
        R"({"nodes": [1, 2], "edges": [[1, 2, 3]]})",
        R"({"nodes": [1, 4294967298], "edges": []})",
        R"({"nodes": ["1"], "edges": []})",
    };
    for (const char* content : contents) {
      QVERIFY(write_file("cfg.pkl", content));
      QVERIFY2(!load_graph_file(), content);
    }
  }

  void counts_edges_at_nodes() {
    const ControlFlowGraph chain = build_digraph({}, {{1, 2}, {2, 3}, {9, 9}});
    QCOMPARE(pass_through_nodes(chain, {}), QList({2, 9}));
    QCOMPARE(pass_through_nodes(chain, {2}), QList({9}));
    QCOMPARE(pass_through_nodes(build_digraph({}, {{1, 2}, {2, 3}, {4, 2}}), {}), QList<int>());

    QCOMPARE(node_degree_table({}), QList<NodeDegree>());
    QList<NodeDegree> degrees = {{5, 4}, {1, 1}, {2, 1}};
    for (int node = 10; node < 17; ++node) degrees += {node, 0};
    QCOMPARE(node_degree_table(
                 build_digraph({1, 10, 11, 12, 13, 14, 15, 16, 17, 18}, {{1, 5}, {5, 5}, {5, 2}})),
             degrees);
  }

  void reads_typed_line_numbers() {
    const struct {
      QString typed;
      std::optional<QList<int>> numbers;
    } cases[] = {
        {"", QList<int>()},
        {" , ,", QList<int>()},
        {"12, 13 14,,15\n", QList({12, 13, 14, 15})},
        {"-3 +4", QList({-3, 4})},
        {"1.5", {}},
        {"3 12a", {}},
        {"1;2", {}},
        {"4294967297", {}},
    };
    for (const auto& [typed, numbers] : cases)
      QVERIFY2(parse_int_list(typed) == numbers, qPrintable(typed));
  }

  void a_moved_edge_is_noted() {
    ControlFlowGraph cfg = build_digraph({}, {{1, 2}, {2, 3}, {3, 4}, {4, 5}});
    QVERIFY(rewire_graph_edge(cfg, 1, 3, 8, 9));  // there is no such edge
    QVERIFY(rewire_graph_edge(cfg, 1, 2, 8, {}));
    QCOMPARE(cfg.edges(), QList<GraphEdge>({{2, 3}, {3, 4}, {4, 5}}));
    QVERIFY(!QFile::exists("output.txt"));

    QVERIFY(rewire_graph_edge(cfg, 2, 3, 3, 4));
    QVERIFY(rewire_graph_edge(cfg, 3, 4, 6, 7));
    QCOMPARE(cfg.edges(), QList<GraphEdge>({{4, 5}, {6, 7}}));
    QCOMPARE(*read_file("output.txt"), "c, d: 2, 3, 3, 4\nc, d: 3, 4, 6, 7\n");
  }

  void the_sample_is_one_chain() {
    const ControlFlowGraph cfg = build_sample_run_path_graph();
    QCOMPARE(cfg.nodes(),
             QList({18411, 18521, 30657, 30753, 21794, 21798, 5066, 5113, 30516, 30531, 44290}));
    QCOMPARE(pass_through_nodes(cfg, {}), cfg.nodes().mid(1, 9));
  }

 private:
  QString start_folder_ = QDir::currentPath();
  QTemporaryDir folder_;
};

const AddTest<ControlFlowGraphTest> add("control_flow_graph_test");

#include "control_flow_graph_test.moc"
