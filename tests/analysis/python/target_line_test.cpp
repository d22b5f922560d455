#include "analysis/python/target_line.h"

#include "test_registry.h"

class TargetLineTest : public QObject {
  Q_OBJECT
 private slots:
  void names_are_those_of_the_line() {
    struct Row {
      const char* code;
      const char* names;  // of line 2
      int targets;
    };
    static constexpr Row rows[] = {
        {"\nself.a.b = v", "1self 3a 3b 2v", 1},
        {"\na = b = c; d[0], e = 1, 2", "2a 2b 2c", 2},
        {"\ndef f(a=1):\n  b = 1", "0f", 0},
        {"class A:\n  class B: c = 1", "1B 2c", 1},
        {"a = (1,\n  2)", "", 0},
        {"\na: int = b; c += 1; f().x = 1", "3x", 1},
    };
    set_python_interpreter("/usr/bin/python3");
    for (const Row& row : rows) {
      const SyntaxNode module = *parse_python(row.code)->module;
      QStringList names;
      for (const LineName& name : names_on_target_line(module, 2))
        names += QString::number(int(name.kind)) + name.name;
      QCOMPARE(names.join(' '), row.names);
      QCOMPARE(extract_targets_from_line(module, 2).size(), row.targets);
    }
  }
};

const AddTest<TargetLineTest> add("target_line_test");
#include "target_line_test.moc"
