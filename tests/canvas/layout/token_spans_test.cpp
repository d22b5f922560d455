#include "canvas/layout/token_spans.h"

#include "test_registry.h"

class TokenSpansTest : public QObject {
  Q_OBJECT
 private slots:
  void pictures_replace_the_text_below_them() {
    struct {
      QList<TokenSpan> tokens, pictures, result;
    } const cases[] = {
        {{{0, 5, "hello"}, {6, 11, "world"}},
         {{3, 8, "PPPPP"}},
         {{0, 3, "hel"}, {3, 8, "PPPPP"}, {8, 11, "rld"}}},
        {{{4, 6, "ab"}}, {{3, 8, "P"}}, {}},
        {{{0, 3, "abc"}}, {{3, 5, "P"}}, {{0, 3, "abc"}}},
        {{{3, 5, "xy"}}, {{3, 8, "PPPPP"}}, {{3, 8, "PPPPP"}}},
        {{{0, 10, "abcdefghij"}}, {{3, 5, "PP"}}, {{0, 3, "abc"}, {3, 5, "PP"}, {5, 10, "fghij"}}},
        {{{0, 10, "abcdefghij"}},
         {{2, 3, "P"}, {6, 7, "Q"}},
         {{0, 2, "ab"}, {2, 3, "P"}, {3, 10, "defghij"}}},
        {{{0, 4, "abcd"}, {4, 8, "efgh"}},
         {{2, 6, "PICTURE"}},
         {{0, 2, "ab"}, {2, 6, "PICT"}, {6, 8, "gh"}}},
        {{{0, 0, ""}, {0, 2, "ab"}}, {}, {{0, 2, "ab"}}},
    };
    for (const auto& [tokens, pictures, result] : cases)
      QCOMPARE(split_token_spans_at_pictures(tokens, pictures), result);
  }

  void a_common_prefix_ends_at_the_first_difference() {
    QCOMPARE(common_prefix_length(QList{1, 2, 3}, QList{1, 2, 4}), 2);
    QCOMPARE(common_prefix_length(QList{1, 2}, QList{1, 2, 3}), 2);
    QCOMPARE(common_prefix_length(QString("abc"), QString("xbc")), 0);
    QCOMPARE(common_prefix_length(QString(), QString("a")), 0);
  }
};

const AddTest<TokenSpansTest> add("token_spans_test");
#include "token_spans_test.moc"
