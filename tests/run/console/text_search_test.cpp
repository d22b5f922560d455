#include "run/console/text_search.h"

#include "test_registry.h"

namespace {

struct SearchedText {
  explicit SearchedText(const QString& text) {
    view.resize(400, 300);
    view.setPlainText(text);
    view.show();
    QObject::connect(&search, &TextSearch::match_shown, [this](int number, int matches) {
      shown = {number, matches};
    });
  }
  // What is marked, the current match in brackets.
  QString marked() const {
    QStringList texts;
    for (const QTextEdit::ExtraSelection& mark : view.extraSelections()) {
      const QString text = mark.cursor.selectedText();
      if (mark.format.foreground().color() == Qt::red)
        texts += '[' + text + ']';
      else
        texts += text;
    }
    return texts.join(' ');
  }

  QTextEdit view;
  TextSearch& search = *new TextSearch(&view);
  std::pair<int, int> shown{-1, -1};
};

}  // namespace

class TextSearchTest : public QObject {
  Q_OBJECT
 private slots:
  void goes_from_match_to_match() {
    SearchedText text("error\nERROR\nError\n");
    const QStringList words = {"error", "ERROR", "Error"};
    const auto check = [&](int number) {
      QCOMPARE(text.shown, std::pair(number, 3));
      QCOMPARE(text.marked(), "error ERROR Error [" + words[number - 1] + ']');
    };
    text.search.perform_search("Error");
    check(3);
    text.search.perform_search("error");
    check(2);
    text.search.find_previous();
    check(1);
    text.search.find_previous();
    check(3);
    text.search.find_next();
    check(1);
    text.search.perform_search("");
    check(1);
    text.search.dis_highlight_matched_text();
    QCOMPARE(text.marked(), "");
    text.search.find_next();
    QCOMPARE(text.shown, std::pair(1, 3));
    text.search.perform_search("Error");
    check(3);
  }

  void takes_regular_expressions() {
    struct Case {
      const char* query;
      int matches;
      const char* current;
    };
    const Case cases[] = {{"a.c", 1, "abc"}, {"\\D+", 2, "def"}, {"(", 0, ""},
                          {"İ", 1, "İ"},     {"x*", 11, ""},     {"ABC", 1, "abc"}};
    for (const auto& [query, matches, current] : cases) {
      SearchedText text("İabc123def");
      text.search.perform_search(query);
      QCOMPARE(text.shown, std::pair(matches, matches));
      const auto marks = text.view.extraSelections();
      QCOMPARE(marks.isEmpty() ? "" : marks.last().cursor.selectedText(), current);
    }
  }

  void marks_stay_on_their_text() {
    SearchedText text("old\nb1\nb2\nb3\n");
    text.search.perform_search("b.");
    const auto replace = [&text](int start, int end, const QString& by) {
      QTextCursor cursor(text.view.document());
      cursor.setPosition(start);
      cursor.setPosition(end, QTextCursor::KeepAnchor);
      cursor.insertText(by);
    };
    replace(13, 13, "b4\n");
    replace(0, 7, "");  // with the first match
    text.search.find_previous();
    QCOMPARE(text.marked(), "b2 b3 [b2]");
    QCOMPARE(text.shown, std::pair(1, 2));
    text.search.perform_search("b.");  // the text is another one
    QCOMPARE(text.marked(), "b2 b3 b4 [b4]");
    text.view.setPlainText("b5 something else");
    text.search.find_next();
    QCOMPARE(text.shown, std::pair(3, 3));
    QVERIFY(!text.marked().contains("b5"));
  }

  void shows_a_match_far_away() {
    SearchedText text(QString("line\n").repeated(5000) + "here\n" +
                      QString("line\n").repeated(5000));
    text.search.perform_search("here");
    QVERIFY(text.view.viewport()->rect().contains(text.view.cursorRect()));
    QCOMPARE(text.marked(), "here [here]");
    text.search.perform_search("line");
    text.search.find_next();
    QCOMPARE(text.shown, std::pair(1, 10000));
    QVERIFY(text.marked().startsWith("line line"));
  }
};

const AddTest<TextSearchTest> add("text_search_test");
#include "text_search_test.moc"
