#include "analysis/runs/graph_geometry.h"

#include "test_registry.h"

class GraphGeometryTest : public QObject {
  Q_OBJECT
 private slots:
  void close_nodes_are_pushed_apart() {
    using Nodes = QList<QPointF>;
    struct Row {
      Nodes nodes;
      Nodes separated;
      Nodes shifted;
      int iterations = 1000;
    };
    const Row rows[] = {
        {{{0, 0}, {10, 0}}, {{-10, 0}, {20, 0}}, {{100, 100}, {130, 100}}},
        {{{0, 0}, {30, 0}}, {{0, 0}, {30, 0}}, {{0, 0}, {30, 0}}},
        {{{7, 7}, {7, 7}}, {{7, 7}, {7, 7}}, {{7, 7}, {7, 7}}},
        {{{-5, 3}}, {{-5, 3}}, {{100, 103}}},
        {{{5, -3}, {6, 90}}, {{5, -3}, {6, 90}}, {{105, 100}, {106, 193}}},
        {{{-5, 0}, {5, 0}}, {{-5, 0}, {5, 0}}, {{100, 100}, {110, 100}}, 0},
        // Each push is seen by the next pair.
        {{{0, 50}, {0, 60}, {0, 75}},
         {{0, 40}, {0, 57.5}, {0, 87.5}},
         {{0, 40}, {0, 57.5}, {0, 87.5}},
         1},
        {{}, {}, {}},
    };
    for (const auto& [nodes, separated, shifted, iterations] : rows) {
      QCOMPARE(separate_overlapping_nodes(nodes, 2, 15, iterations), separated);
      QCOMPARE(separate_nodes_and_shift(nodes, 2, 15, iterations), shifted);
    }
    QCOMPARE(separate_overlapping_nodes_unit({{0, 0}, {0, 0.1}}, 2),
             Nodes({{0, -0.05}, {0, 0.15}}));
  }

  void edges_end_at_the_rims_of_their_nodes() {
    QCOMPARE(edge_endpoints_at_radius({0, 0, 3, 4}, 1), QLineF(0.6, 0.8, 2.4, 3.2));
    QCOMPARE(edge_endpoints_at_radius({0, 0, 10, 0}, 15), QLineF(15, 0, -5, 0));
    QCOMPARE(edge_endpoints_at_radius({5, 5, 5, 5}, 3), QLineF(5, 5, 5, 5));
    QCOMPARE(edge_endpoints_at_radius({0, 0, 1, 0}), QLineF(0.1, 0, 0.9, 0));
    QCOMPARE(edge_endpoints_at_radius_large({0, 0, 100, 0}), QLineF(15, 0, 85, 0));
  }

  void a_square_holds_its_border() {
    QVERIFY(point_in_square({11, 12}, {1, 2}, 10));
    QVERIFY(point_in_square({-9, 2}, {1, 2}, 10));
    QVERIFY(!point_in_square({11.5, 2}, {1, 2}, 10));
    QVERIFY(!point_in_square({1, -8.5}, {1, 2}, 10));
    QVERIFY(!point_in_square({1, 2}, {1, 2}, -1));
  }

  void peaks_below_a_higher_one_in_reach_are_dropped() {
    using Peaks = QList<Peak>;
    struct Row {
      Peaks peaks;
      double reach;
      Peaks kept;
    };
    const Row rows[] = {
        {{}, 5, {}},
        {{{3, 1}}, 5, {{3, 1}}},
        {{{0, 9}, {1, 1}}, 5, {{0, 9}, {1, 1}}},
        {{{0, 1}, {1, 0}, {2, 5}}, 5, {{0, 1}, {2, 5}}},
        {{{0, 1}, {1, 3}, {2, 2}, {3, 5}}, 10, {{0, 1}, {3, 5}}},
        {{{0, 5}, {1, 1}, {2, 9}, {3, 2}}, 10, {{0, 5}, {2, 9}, {3, 2}}},
        {{{0, 1}, {3, 5}, {5, 2}, {20, 4}}, 6, {{0, 1}, {3, 5}, {5, 2}, {20, 4}}},
        {{{0, 1}, {1, 0}, {5, 2}}, 5, {{0, 1}, {5, 2}}},
        {{{0, 1}, {1, 0}, {5.5, 2}}, 5, {{0, 1}, {1, 0}, {5.5, 2}}},
        {{{0, 1}, {1, 0}, {2, 4}, {3, 4}, {4, 1}}, 9, {{0, 1}, {2, 4}, {3, 4}, {4, 1}}},
    };
    for (const auto& [peaks, reach, kept] : rows) QVERIFY(thin_peaks(peaks, reach) == kept);
  }
};

const AddTest<GraphGeometryTest> add("graph_geometry_test");
#include "graph_geometry_test.moc"
