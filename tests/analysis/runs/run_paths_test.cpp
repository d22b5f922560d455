#include "analysis/runs/run_paths.h"

#include "test_registry.h"

class RunPathsTest : public QObject {
  Q_OBJECT
 private slots:
  void paths_are_annotated_with_connected_lines_and_names() {
    CodeIndexHolder analyzer;
    analyzer.defined_func_and_class_name_lineno = {{2, "load"}, {5, ""}, {8, "save"}};
    analyzer.from_start_to_connect_list = {{2, 4}, {}, {2, 7, 9}, {3}, {6, 1}};
    const ConnectLists lists = build_connect_lists(analyzer, {{1, 2}, {1, 2}, {3, 2, 5, 8}, {}});

    // Two paths come through line 2, and its connect list is the same on both.
    const PathStep load{2, {7, 9}, {"load", "load"}};
    const QList<QList<PathStep>> rows = {
        {{1, {}, {}}, load}, {{3, {}, {}}, load, {5, {}, {}}, {8, {}, {"save"}}}, {}};
    QVERIFY(lists.rows == rows);
    QCOMPARE(lists.lines, QList({1, 2, 7, 9, 3, 5, 8}));
    QCOMPARE(lists.names, QStringList({"load", "save"}));
    QCOMPARE(lists.names_by_line, (QHash<int, QString>{{2, "load"}, {5, ""}, {8, "save"}}));
  }

  void names_are_listed_for_each_path() {
    const AnnotatedPaths annotated =
        annotate_paths_with_names({{1, 2, 3}, {3}, {3}, {1}}, {{2, "f"}, {3, "g"}, {4, "h"}});
    QCOMPARE(annotated.names_per_path, QList<QStringList>({{"f", "g"}, {"g"}, {}}));
    QCOMPARE(annotated.names_by_line, (QHash<int, QString>{{2, "f"}, {3, "g"}}));
    QVERIFY(annotated.rows[1] == QList{PathStep({3, {}, {"g"}})});
  }
};

const AddTest<RunPathsTest> add("run_paths_test");
#include "run_paths_test.moc"
