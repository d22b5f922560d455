#include "analysis/runs/graph_queries.h"

#include <QRandomGenerator>
#include <functional>

#include "test_registry.h"

namespace {

using Edges = QList<GraphEdge>;

// Visits every path from `a` to `b` that passes no node twice.
void for_each_simple_path(const ControlFlowGraph& cfg, int a, int b,
                          const std::function<void(const QList<int>&)>& visit) {
  QList<int> path;
  const std::function<void(int)> step = [&](int node) {
    path += node;
    if (node == b) {
      visit(path);
    } else {
      for (const int next : cfg.successors(node))
        if (!path.contains(next)) step(next);
    }
    path.removeLast();
  };
  step(a);
}

QSet<GraphEdge> edge_set(const std::optional<ControlFlowGraph>& cfg) {
  const Edges edges = cfg.value_or(ControlFlowGraph()).edges();
  return {edges.begin(), edges.end()};
}

// Rows of "if" with two ways each: 0 -> 1 or 2 -> 3 -> 4 or 5 -> 6 ...
Edges row_of_ifs(int count) {
  Edges edges;
  for (int node = 0; node < 3 * count; node += 3)
    edges += {{node, node + 1}, {node, node + 2}, {node + 1, node + 3}, {node + 2, node + 3}};
  return edges;
}

}  // namespace

class GraphQueriesTest : public QObject {
  Q_OBJECT
 private slots:
  void finds_what_is_on_simple_paths() {
    QRandomGenerator random(3);
    for (int round = 0; round < 4000; ++round) {
      const int size = random.bounded(3, 10);
      ControlFlowGraph cfg = build_digraph({0, 1});
      int last = 100;
      for (int i = random.bounded(3 * size); i > 0; --i) {
        // Some ways are so long that a path has room for three of them at most.
        int from = random.bounded(size);
        for (int more = random.bounded(5) ? 0 : 30; more > 0; --more) {
          cfg.add_edge(from, ++last);
          from = last;
        }
        cfg.add_edge(from, random.bounded(size));
      }

      QSet<GraphEdge> edges;
      QSet<int> nodes;
      for_each_simple_path(cfg, 0, 1, [&](const QList<int>& path) {
        for (const GraphEdge& edge : path_edges({path})) edges += edge;
        if (path.size() <= 101) nodes += QSet<int>(path.begin(), path.end());
      });
      const QSet<int> asked{0, 2, 3, 4, 5, 6, 7, 20, 110, 140, 170};
      QList<int> expected = (nodes & asked).values();
      std::sort(expected.begin(), expected.end());
      QCOMPARE(find_jump_lines_on_paths(0, 1, cfg, asked), expected);
      QCOMPARE(edge_set(simple_paths_subgraph(cfg, {0, 1}, {{1, 0}})->subgraph), edges);
    }
  }

  void pairs_without_a_path_count_as_searched() {
    const ControlFlowGraph cfg = build_digraph({3}, {{1, 2}, {2, 1}});
    const auto none = simple_paths_subgraph(cfg, {1, 3, 1});
    QVERIFY(!none->subgraph);
    QCOMPARE(none->searched, QSet<GraphEdge>({{1, 3}, {3, 1}}));
    const auto back = simple_paths_subgraph(cfg, {1, 2}, {{1, 2}});
    QCOMPARE(edge_set(back->subgraph), QSet<GraphEdge>({{2, 1}}));
    QCOMPARE(back->searched, QSet<GraphEdge>({{2, 1}}));
    QVERIFY(!simple_paths_subgraph(cfg, {1, 9}));
    QVERIFY(simple_paths_subgraph(cfg, {9}));
  }

  void countless_paths_take_no_time() {
    const int end = 3 * 60;
    const Edges ifs = row_of_ifs(60);
    const Edges around = {{-1, 0}, {end, 0}, {0, 500}, {500, 501}};  // a loop with a line behind it
    const struct {
      int a, b;
      qsizetype edges;
    } cases[] = {{-1, 500, 2},    // the loop is passed by
                 {-1, end, 241},  // into the loop
                 {60, 501, 163},  // out of it
                 {60, 30, 201},   // once around
                 {61, 62, 239},   // from one branch to the other
                 {61, 500, 159}};
    for (const auto& [a, b, edges] : cases) {
      const auto paths = simple_paths_subgraph(build_digraph({}, ifs, around), {a, b}, {{b, a}});
      QCOMPARE(paths->subgraph->edges().size(), edges);
    }

    // Layers of two functions that both call both of the next layer, and a way back to the first.
    ControlFlowGraph layers = build_digraph({}, {{-1, 0}, {-1, 1}, {80, 82}, {81, 82}, {82, 83}});
    for (int node = 0; node < 80; ++node) {
      const int next = node / 2 * 2 + 2;
      layers.add_edge(node, next);
      layers.add_edge(node, next + 1);
    }
    const Edges back = {{82, 84}, {84, 0}, {84, 1}};
    const ControlFlowGraph ring = build_digraph({}, layers.edges(), back);
    QCOMPARE(edge_set(simple_paths_subgraph(ring, {-1, 83}, {{83, -1}})->subgraph),
             edge_set(layers));
    QCOMPARE(find_jump_lines_on_paths(-1, 83, ring, {50, 84}), QList({50}));

    const ControlFlowGraph row = build_digraph({}, row_of_ifs(2000));
    QCOMPARE(edge_set(simple_paths_subgraph(row, {0, 6000})->subgraph), edge_set(row));
    QCOMPARE(find_jump_lines_on_paths(0, 90, row, {1, 2, 50, 100}), QList({1, 2, 50}));
  }

  void long_paths_do_not_count_for_jump_lines() {
    // From 0 to 100 straight, and around 40 by one node more.
    ControlFlowGraph cfg;
    for (int node = 0; node < 100; ++node) cfg.add_edge(node, node + 1);
    for (const auto& [from, to] : Edges{{39, 200}, {200, 201}, {201, 41}}) cfg.add_edge(from, to);
    QCOMPARE(find_jump_lines_on_paths(0, 100, cfg, {100, 40, 200}), QList({40, 100}));
    QCOMPARE(find_jump_lines_on_paths(1, 100, cfg, {0, 40, 200}), QList({40, 200}));
    QCOMPARE(find_jump_lines_on_paths(100, 0, cfg, {40}), QList<int>());
    QCOMPARE(find_jump_lines_on_paths(0, 999, cfg, {40}), QList<int>());
  }

  void finds_near_lines() {
    const ControlFlowGraph cfg = build_digraph({}, {{1, 2}, {2, 3}, {3, 1}, {3, 4}, {4, 5}});
    QCOMPARE(nodes_within_distance(cfg, 1, 3), QSet({2, 3, 4}));
    QCOMPARE(nodes_within_distance(cfg, 1, 1, false), QSet({1, 2}));
    QCOMPARE(nodes_within_distance(cfg, 5), QSet<int>());
    QVERIFY(!nodes_within_distance(cfg, 6));

    ControlFlowGraph reversed;
    for (const auto& [from, to] : cfg.edges()) reversed.add_edge(to, from);
    QCOMPARE(lines_near_range({4, 2, 1, 2}, {4, 3, 5}, reversed, 2),
             (NearLines{{2, 1, 4}, {4, 3, 5}}));
    QVERIFY(!lines_near_range({2}, {4, 9}, reversed, 2));
  }

  void tells_graphs_with_cycles() {
    QVERIFY(describe_cycles({}));
    QVERIFY(describe_cycles(build_digraph({}, row_of_ifs(3))));
    QVERIFY(!describe_cycles(build_digraph({}, {{1, 1}})));
    QVERIFY(!describe_cycles(build_digraph({}, row_of_ifs(3), {{9, 3}})));
  }

  void chooses_the_nearest_nodes() {
    // 1 and 2 meet at 3 after one and four jumps, at 4 after three each; 6 is next to 2 only.
    const ControlFlowGraph cfg = build_digraph(
        {}, {{1, 3}, {1, 10}, {10, 11}, {11, 4}, {2, 6}, {6, 12}, {12, 4}, {12, 13}, {13, 3}});
    const auto sum = NodeStrategy::min_sum;
    const auto largest = NodeStrategy::min_max;
    QCOMPARE(choose_nodes_by_strategy(cfg, {1, 2}), (ChosenNodes{{4}, 3}));
    QCOMPARE(choose_nodes_by_strategy(cfg, {1, 2}, 20, sum), (ChosenNodes{{3}, 5}));
    QCOMPARE(choose_nodes_by_strategy(cfg, {1, 2}, 2), ChosenNodes());
    QCOMPARE(choose_nodes_by_strategy(cfg, {1, 2}, 1, sum, 1), (ChosenNodes{{1, 2}, 2}));
    QCOMPARE(choose_nodes_by_strategy(cfg, {1, 2}, 1, largest, 5),
             (ChosenNodes{{1, 3, 10, 2, 6}, 2}));
    QCOMPARE(choose_nodes_by_strategy(cfg, {1, 1, 2}, 20, sum), (ChosenNodes{{3}, 6}));
    QCOMPARE(choose_nodes_by_strategy(cfg, {}, 20, sum, 1), ChosenNodes());
    QVERIFY(!choose_nodes_by_strategy(cfg, {1, 99}));
  }

  void finds_what_is_between_lines() {
    const ControlFlowGraph cfg = build_digraph({}, {{1, 2}, {2, 3}, {1, 4}, {3, 5}, {5, 3}});
    QCOMPARE(related_subgraph(cfg, 1, 3)->edges(), Edges({{1, 2}, {2, 3}, {3, 5}, {5, 3}}));
    QCOMPARE(related_subgraph(cfg, 1, 1)->nodes(), QList({1}));
    QCOMPARE(related_subgraph(cfg, 3, 1)->nodes(), QList<int>());
    QVERIFY(!related_subgraph(cfg, 1, 9));
    QCOMPARE(related_subgraph_among(cfg, {2, 1})->edges(), Edges({{1, 2}}));
    QCOMPARE(related_subgraph_among(cfg, {9, 9})->nodes(), QList<int>());
    QCOMPARE(related_subgraph_between(cfg, {1, 4}, {4, 2})->edges(), Edges({{1, 2}, {1, 4}}));
    QVERIFY(!related_subgraph_between(cfg, {1}, {2, 9}));
  }

  void contracts_to_the_kept_nodes() {
    const ControlFlowGraph chain = build_digraph({}, {{1, 2}, {2, 3}});
    QVERIFY(contract_graph_node(chain, {3, 1, 9}) == build_digraph({}, {{1, 3}}));
    QVERIFY(contract_graph_node(chain, {}) == ControlFlowGraph());
    const ControlFlowGraph cycle = build_digraph({}, {{1, 2}, {2, 2}, {2, 1}});
    QVERIFY(contract_graph_node(cycle, {1}) == build_digraph({}, {{1, 1}}));
  }

  void merges_runs() {
    const Edges chain = {{1, 2}, {2, 3}, {3, 4}};
    const struct {
      Edges edges;
      QList<int> chosen;
      QSet<GraphEdge> left;
      QList<QList<int>> runs;
    } cases[] = {
        {chain, {2, 3}, {{1, 4}}, {{1, 2, 3, 4}}},
        {chain, {3, 2}, {{1, 4}}, {{1, 2, 3, 4}}},
        {chain, {2}, {{1, 3}, {3, 4}}, {{1, 2, 3}}},
        {chain, {}, {{1, 2}, {2, 3}, {3, 4}}, {}},
        // Two runs that join.
        {chain + Edges{{6, 5}, {5, 3}}, {2, 3, 5}, {{1, 4}, {6, 3}}, {{1, 2, 3, 4}, {6, 5, 3}}},
        // Cycles of chosen nodes only.
        {{{1, 2}, {2, 3}, {3, 1}}, {1, 2, 3}, {{1, 1}}, {{1, 2, 3, 1}}},
        {{{1, 1}}, {1}, {{1, 1}}, {{1, 1, 1}}},
    };
    for (const auto& [edges, chosen, left, runs] : cases) {
      const auto merged = merge_node_chains(build_digraph({}, edges), chosen);
      QVERIFY(merged);
      QCOMPARE(merged->merged_runs, runs);
      QCOMPARE(edge_set(merged->cfg), left);
      QCOMPARE(merged->cfg.nodes(), build_digraph({}, edges).nodes());
    }
    for (const int node : {1, 4, 9}) QVERIFY(!merge_node_chains(build_digraph({}, chain), {node}));
  }

  void lists_the_edges_of_paths_once() {
    QCOMPARE(path_edges({{1, 2, 3}, {2, 3}, {5}, {}}), Edges({{1, 2}, {2, 3}}));
  }
};

const AddTest<GraphQueriesTest> add("graph_queries_test");

#include "graph_queries_test.moc"
