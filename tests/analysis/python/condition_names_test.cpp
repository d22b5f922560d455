#include "analysis/python/condition_names.h"

#include "printed.h"
#include "test_registry.h"

namespace {

SyntaxNode expression(const QString& source) {
  return *parse_python(source)->module->children()[0].child(SyntaxNode::Field::value);
}

}  // namespace

class ConditionNamesTest : public QObject {
  Q_OBJECT
 private slots:
  void init() { set_python_interpreter("/usr/bin/python3"); }

  void a_condition_depends_on_its_variable_operands() {
    struct Row {
      const char* condition;
      const char* variables;
    };
    static constexpr Row rows[] = {
        {"x > 5", "x"},
        {"b'' < x != 1j", "x"},
        {"name == 'abc'", "name"},
        {"x > 0 and x < 10", "x; x"},
        {"a < b <= c", "a; b; c"},
        {"obj.ready", "obj.ready"},
        {"check( x )", "check(x)"},
        {"flag", "flag"},
        {"not flag", ""},
        {"a and not b", "a"},
        {"x is None", "x; None"},
        {"x == True", "x; True"},
        {"x == ...", "x; ..."},
        {"x in [1, 2]", "x"},
        {"x in (a, b)", "x"},
        {"x in {a: b}", "x"},
        {"x in {1, 2}", "x; {1, 2}"},
        {"x > -1", "x; -1"},
        {"a + 1 > b", "a + 1; b"},
        {"len(items) >= 3 or (items is None and a)", "len(items); items; None; a"},
        {"a[0] > 1", "a[0]"},
        {"a[0]", ""},
    };
    for (const auto& [condition, variables] : rows) {
      const QString found = extract_condition_variables(expression(condition)).join("; ");
      QCOMPARE(QString("%1 -> %2").arg(condition, found),
               QString("%1 -> %2").arg(condition, variables));
    }
  }

  void without_python_the_reason_is_printed() {
    const SyntaxNode condition = expression("a and b < c");
    set_python_interpreter("/no/python");
    QStringList variables;
    const QString output = printed([&] { variables = extract_condition_variables(condition); });
    QCOMPARE(variables, QStringList());
    // Each part of the condition goes its own way.
    QCOMPARE(output.count("except Exception as e extract_variables: "), 2);
  }

  void the_object_of_an_attribute_is_no_used_name() {
    const auto names = [](const QString& source) {
      return names_used_in_node(expression(source)).join(' ');
    };
    QCOMPARE(names("self.data.get(key)"), "data get key");
    QCOMPARE(names("a.b + a + b"), "a b");
    QCOMPARE(names("f(x).y + B"), "B f x y");
  }
};

const AddTest<ConditionNamesTest> add("condition_names_test");
#include "condition_names_test.moc"
