#include "shell/search/fuzzy_search.h"

#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

QStringList texts(const SearchResults& results) {
  QStringList texts;
  for (const FoundLine& found : results.lines)
    texts += found.title + ' ' + found.line.lock()->text_find().toString();
  return texts;
}

}  // namespace

class FuzzySearchTest : public QObject {
  Q_OBJECT
 private slots:
  void lines_score_by_the_order_of_their_words() {
    const struct {
      QString search, line;
      int score;  // -1: not found
    } cases[] = {
        {"open file", "f = open(file)", 2},
        {"open file", "file = open(x)", 0},
        {"open file", "opening", -1},
        {"Open  File", "open_FILE", 3},  // the empty word in the middle counts
        {"a b c", "b a c", 1},
        {"a a", "xa", 1},
        {"val", "interval", 1},
        {"f(x).*", "y = f(x).*", 1},
        {"f(x).*", "y = f(x) * 2", -1},
        {"\t", "a b", -1},
        {"i", "İi", 1},
        {"水位 高", "高 = 水位", 0},
        {"STRASSE ÄRGER", "ärger, strasse", 0},
    };
    for (const auto& [search, line, score] : cases)
      QCOMPARE(SearchWords(search).order_score(line).value_or(-1), score);
  }

  void the_best_lines_of_all_canvases_come_first() {
    TestCanvas first("x = tide(level)\nlevel = tide\ndef tide(level):\n    pass\n");
    first.widget.setWindowTitle("a.py");
    TestCanvas second("tide\n# level, tide\n# Tide level\n");
    second.widget.setWindowTitle("b.py");
    const SearchResults results =
        get_matched_results({&first.widget, &second.widget}, SearchWords("tide level"));
    QCOMPARE(texts(results),
             QStringList({"a.py x = tide(level)", "a.py def tide(level):", "b.py # Tide level",
                          "a.py level = tide", "b.py # level, tide"}));
    QCOMPARE(results.lines[1].line.lock()->kind(), CodeLine::Kind::Name);
  }

  void all_matches_are_counted_but_the_best_thousand_kept() {
    TestCanvas canvas(QString("b a\n").repeated(1200) + QString("a b\n").repeated(300));
    const SearchResults results = get_matched_results({&canvas.widget}, SearchWords("a b"));
    QCOMPARE(results.total_num_matched, 1500);
    QCOMPARE(results.lines.size(), MAX_SHOWN_RESULTS);
    QCOMPARE(results.lines[299].line.lock()->text_find(), u"a b");
    QCOMPARE(results.lines[300].line.lock()->codelineno_with_comment(), 1);
  }
};

const AddTest<FuzzySearchTest> add("fuzzy_search_test");
#include "fuzzy_search_test.moc"
