#include "analysis/python/related_names.h"

#include "analysis/python/python_syntax.h"
#include "test_registry.h"

class RelatedNamesTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { set_python_interpreter("/usr/bin/python3"); }

  void finds_what_the_code_reads() {
    struct Row {
      const char* code;
      const char* names;  // null: an error
    };
    static constexpr Row rows[] = {
        {"self.x = a + b", "a b self"},
        {"y = a + b\nprint(c)", "c print"},
        {"self.y.x = x[0] = x = f().x = a", ""},
        {"a.x = b.x = v", "a b v"},
        {"self.x += 1; self.y: T = b; del c", "T b self"},
        {"def f(p, q=d): return p", "d p"},
        {"\n# c\n  # d\n    def f(self):\n      '''a\nb'''\n      self.x = a\n\n    b\n",
         "a b self"},
        {"  # c\na", "a"},
        {"", ""},
        {"a = = 1", nullptr},
        {"  a = = 1", nullptr},
    };
    for (const Row& row : rows) {
      const Result<QSet<QString>> found = find_related_vars(row.code);
      QCOMPARE(found.has_value(), row.names != nullptr);
      if (!found) continue;
      QStringList names = found->values();
      names.sort();
      QCOMPARE(names.join(' '), row.names);
    }
  }
};

const AddTest<RelatedNamesTest> add("related_names_test");
#include "related_names_test.moc"
