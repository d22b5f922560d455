#include "voice/fields/text_history.h"

#include "test_registry.h"

class TextHistoryTest : public QObject {
  Q_OBJECT
 private slots:
  // A small letter is a new text, a capital one a further step back; "<" takes one back and ">"
  // brings it again.
  void goes_back_and_forth_over_the_last_ten_texts() {
    const std::pair<QString, QString> cases[] = {
        {"<", ""},
        {">", ""},
        {"a<", ""},
        {"ab<", "a"},
        {"ab<<<", ""},
        {"ab<<>", "a"},
        {"aab<<", ""},  // the same text is no step
        {"ab<<x>", "x"},
        {"ab<<x<", ""},
        {"abcdefghi<<<<<<<<<", ""},
        {"abcdefghij<<<<<<<<<<", "a"},
        {"abcdefghijkl<<<<<<<<<<<<", "c"},
        {"abcdefghi<<<<<<<<<x<", ""},
        {"abX", "b"},
        {"abX<", "X"},
        {"abX<<", "a"},
        {"ab<X<", "X"},
        {"ab<X>", "b"},  // which is not lost
    };
    for (const auto& [steps, shown] : cases) {
      TextHistory history;
      QString text;
      for (const QChar step : steps) {
        if (step == '<') {
          text = history.undo().text;
        } else if (step == '>') {
          text = history.redo().text;
        } else if (step.isUpper()) {
          history.add_before({step});
        } else {
          text = step;
          history.add_history({text, 1});
        }
      }
      QVERIFY2(text == shown, qPrintable(steps + ": " + text));
    }
  }
};

const AddTest<TextHistoryTest> add("text_history_test");
#include "text_history_test.moc"
