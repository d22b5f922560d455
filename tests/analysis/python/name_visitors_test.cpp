#include "analysis/python/name_visitors.h"

#include "test_registry.h"

class NameVisitorsTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { set_python_interpreter("/usr/bin/python3"); }

  void definitions_know_what_is_around_them() {
    const SyntaxNode module = *parse_module(R"(class A:
  def run(self):
    x = 1
    self.x = x, y = 2
    async def x():
      x = x = 3
x: int = 4
x += 5
del x
x = 6
)");
    const QList<QList<int>> assignments = {{1, 2, 3}, {1, 2, 6}, {1, 2, 6}, {10}};
    QCOMPARE(find_definition_stacks(module, "x"), assignments);
    QCOMPARE(find_definition_stacks(module, "run"), QList<QList<int>>({{1, 2, 2}}));
    QCOMPARE(find_definition_stacks(module, "A"), QList<QList<int>>());
  }

  void all_names_of_a_source_are_collected() {
    QCOMPARE(*collect_source_names("a = b + c\ndef d(e): f.g(a)"), QString("a b c f a").split(' '));
    const Result<QStringList> refused = collect_source_names("f(");
    QVERIFY(!refused && refused.error().english.endsWith("'(' was never closed"));
  }

  void expressions_are_written_out() {
    struct Row {
      const char* code;
      const char* attribute_name;
      const char* argument_name;
    };
    static constexpr Row rows[] = {
        {"a.b.c", "a.b.c", "a.b.c"},     {"a", "a", "a"},    {"f( 1 ).x", "x", "f(1).x"},
        {"a[0].b.c", "b.c", "a[0].b.c"}, {"'a'", "", "'a'"},
    };
    for (const Row& row : rows) {
      const SyntaxNode statement = parse_module(row.code)->children().first();
      const SyntaxNode expression = *statement.child(SyntaxNode::Field::value);
      QCOMPARE(get_full_attribute_name(expression), row.attribute_name);
      QCOMPARE(*get_arg_name(expression), row.argument_name);
    }
  }
};

const AddTest<NameVisitorsTest> add("name_visitors_test");
#include "name_visitors_test.moc"
