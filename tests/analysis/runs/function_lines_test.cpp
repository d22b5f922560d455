#include "analysis/runs/function_lines.h"

#include "test_registry.h"

class FunctionLinesTest : public QObject {
  Q_OBJECT
 private slots:
  void a_line_is_in_the_last_definition_around_it() {
    using Range = std::pair<int, int>;
    const QList<QList<Range>> all_functions = {{{10, 20}, {12, 15}}, {{30, 40}}, {{33, 50}}};
    struct Row {
      int lineno;
      std::optional<Range> found;
      std::optional<Range> found_by_first_lines;
    };
    const Row rows[] = {
        {5, {}, {}},
        {10, {}, {}},
        {13, Range(12, 15), Range(12, 15)},
        {15, Range(12, 15), Range(12, 15)},
        {16, Range(10, 20), Range(10, 20)},
        {20, Range(10, 20), Range(10, 20)},
        {25, {}, {}},
        {30, {}, {}},
        {33, Range(30, 40), Range(30, 40)},
        {35, Range(30, 40), Range(33, 50)},
        {51, {}, {}},
    };
    for (const auto& [lineno, found, found_by_first_lines] : rows) {
      QVERIFY2(find_enclosing_function_range(lineno, all_functions) == found,
               qPrintable(QString::number(lineno)));
      QVERIFY2(find_enclosing_function_range(lineno, all_functions, {10, 30, 33}) ==
                   found_by_first_lines,
               qPrintable(QString::number(lineno)));
    }
  }

  void of_a_name_with_many_definitions_the_long_ones_count() {
    CodeIndexHolder analyzer;
    analyzer.defined_func_and_class_name_lineno = {{90, "run"}, {10, "run"}, {5, "load"},
                                                   {50, "run"}, {2, "load"}, {70, "lost"}};
    analyzer.defined_func_start_end_dict = {{90, 101}, {10, 20}, {50, 99}, {5, 6}, {2, 3}};
    struct Row {
      QStringList names;
      int limit;
      QList<int> lines;
    };
    const Row rows[] = {
        {{}, 3, {}},
        {{"none"}, 0, {}},
        {{"run"}, 3, {90, 50}},
        {{"load", "run", "load"}, 3, {5, 2, 90, 50}},
        {{"run"}, 4, {90, 10, 50}},
        {{"load", "run"}, -1, {5, 2, 90, 10, 50}},
        {{"load", "run"}, 0, {90, 50}},
        {{"lost"}, 3, {70}},
    };
    for (const auto& [names, limit, lines] : rows)
      QCOMPARE(*collect_function_start_lines(analyzer, names, limit), lines);
    const auto lost = collect_function_start_lines(analyzer, {"run", "lost"}, 1);
    QVERIFY(!lost);
    QVERIFY(lost.error().english.contains("70"));
  }
};

const AddTest<FunctionLinesTest> add("function_lines_test");
#include "function_lines_test.moc"
