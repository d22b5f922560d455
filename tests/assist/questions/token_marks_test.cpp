#include "assist/questions/token_marks.h"

#include "test_registry.h"

class TokenMarksTest : public QObject {
  Q_OBJECT

 private slots:
  void marks_what_happens_to_names() {
    const struct {
      QString line, marks;  // those that are not plain
    } cases[] = {{"x = f(a=1)", "x:changed"},
                 {"x += 1", "x:changed"},
                 {"a >= b", ""},
                 {"a == b", ""},
                 {"a, b = 1, 2", "b:changed"},
                 {"d[k] = v", "]:changed"},
                 {"items.append(v)", "items:changed"},
                 {"items.index(v)", ""},
                 {"load_data(1)", "load_data:call"},
                 {"load(1)", ""},
                 {"__init__(1)", ""},
                 {"other_name(1)", ""},
                 {"import os; os.path", "os:unused"},
                 {"os = 1", "os:unused"}};
    const QStringList names{"", "call", "changed", "unused"};
    for (const auto& [line, marks] : cases) {
      QStringList found;
      for (const MarkedToken& token :
           mark_name_tokens(line, {"load_data", "load", "__init__"}, {"os"}))
        if (token.mark != NameMark::Plain) found += token.text + ':' + names[int(token.mark)];
      QCOMPARE(found.join(' '), marks);
    }
  }
};

const AddTest<TokenMarksTest> add("token_marks_test");
#include "token_marks_test.moc"
