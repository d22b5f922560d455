/*
 * Tests small helpers for lists: slices, removing repeats, merging, searching and finding places
 * in nested data. Many cases pin down edges such as empty lists, null pointers and numbers out of
 * range.
 */
#include "base/list_tools.h"

#include <QMap>

#include "test_registry.h"

namespace {

// A map whose values are maps of the same kind. It has to be a struct, since an alias can't name
// itself.
struct Grid : QMap<QString, Grid> {};

}  // namespace

class ListToolsTest : public QObject {
  Q_OBJECT
 private slots:
  void slices_like_python() {
    const QList<int> list = {0, 1, 2, 3};
    // Negative numbers count from the end: with 4 items, -3 to -1 means 1 to 3. What lies outside
    // is cut to the list, and a start behind the end gives nothing.
    const struct {
      int from, to;
      QList<int> part;
    } cases[] = {{1, 3, {1, 2}}, {-3, -1, {1, 2}}, {2, 99, {2, 3}},     {-99, 1, {0}},
                 {3, 1, {}},     {4, 9, {}},       {0, 4, {0, 1, 2, 3}}};
    for (const auto& [from, to, part] : cases) QCOMPARE(slice(list, from, to), part);
  }

  void repeats_are_dropped_and_the_order_stays() {
    QCOMPARE(unique_in_order(QStringList{"b", "a", "b", "c", "a"}), (QStringList{"b", "a", "c"}));
    using Line = std::optional<int>;
    // The variant for values also drops the empty entry, not just the second 3 and 1.
    QCOMPARE(unique_values_in_order(QList<Line>{3, 1, 3, {}, 1}), (QList<Line>{3, 1}));
    const int one = 1;
    const int same = 1;
    // Pointers are compared by address, so one and same both stay although both point to 1. A null
    // pointer is kept once by the first function and dropped by the second.
    const QList<const int*> objects = {&one, nullptr, &same, &one, nullptr};
    QCOMPARE(unique_in_order(objects), (QList<const int*>{&one, nullptr, &same}));
    QCOMPARE(unique_values_in_order(objects), (QList<const int*>{&one, &same}));
  }

  void appends_only_what_is_missing() {
    QStringList words = {"a"};
    QVERIFY(!append_unique_object("a", words));
    // With true as the third argument "b" is refused although it is missing; the next call can
    // still add it.
    QVERIFY(!append_unique_object("b", words, true));
    QVERIFY(append_unique_object("b", words));
    QVERIFY(append_unique_object("", words));  // an empty text is a text
    QCOMPARE(words, (QStringList{"a", "b", ""}));
    // Items are compared with the first list only, so both 3s are added.
    QCOMPARE(merge_missing_items(QList{1, 2}, QList{2, 3, 3, 1, 4}), (QList{1, 2, 3, 3, 4}));
  }

  void neighbouring_groups_are_joined_up_to_the_largest() {
    using Groups = QList<QStringList>;
    // The largest group sets the limit. In the first case it is 3: a and b are joined, but c, d, e
    // would make them 5, so a new group begins. Empty groups vanish.
    const std::pair<Groups, Groups> cases[] = {
        {{{"a"}, {"b"}, {"c", "d", "e"}, {"f"}, {"g"}}, {{"a", "b"}, {"c", "d", "e"}, {"f", "g"}}},
        {{{"a", "b"}, {"c"}, {"d"}, {"e", "f"}}, {{"a", "b"}, {"c", "d"}, {"e", "f"}}},
        {{{"a", "b"}, {}, {"c", "d"}}, {{"a", "b"}, {"c", "d"}}},
        {{{"a"}}, {{"a"}}},
        {{}, {}},
    };
    for (auto [groups, joined] : cases) {
      // The list is changed in place and returned by reference. The loop takes copies by auto, so
      // the table stays as it is.
      QCOMPARE(&merge_adjacent_groups(groups), &groups);
      QCOMPARE(groups, joined);
    }
  }

  void finds_letters_before_others() {
    const QStringList brackets = {"(", "["};
    QVERIFY(has_letter_followed_by(QStringList{"i", "f", "("}, "f", brackets));
    QVERIFY(!has_letter_followed_by(QStringList{"(", "f"}, "f", brackets));
    QVERIFY(!has_letter_followed_by(QStringList{"f"}, "f", brackets));
    QVERIFY(has_letter_followed_by(QString("x = f["), 'f', QString("([")));
    // Counts each matching item of the first list, repeats too: a, a and c make 3.
    QCOMPARE(count_shared_elements(QStringList{"a", "b", "a", "c"}, QString("ca")), 3);
  }

  void distances_rise_together() {
    // All distances grow by what the smallest lacks: 3 needs 1 to reach 4, so 5 becomes 6. If the
    // smallest is large enough, nothing changes.
    QCOMPARE(raise_distances_to_minimum({3, 5}, 4), (QList{4, 6}));
    QCOMPARE(raise_distances_to_minimum({6.5, 5.0}, 4.0), (QList{6.5, 5.0}));
    QCOMPARE(raise_distances_to_minimum({}, 4), QList<int>());
  }

  void addresses_lead_to_their_container() {
    Grid grid;
    grid["a"]["b"]["c"];
    // The result points into the grid itself, to the map that holds the last name. Addresses with
    // one name or none lead to the grid, and an unknown name on the way gives a null pointer.
    QCOMPARE(grid_parent_of_category(grid, QStringList{"a", "b", "c"}), &*grid["a"].find("b"));
    QCOMPARE(grid_parent_of_category(grid, QStringList{"a"}), &grid);
    QCOMPARE(grid_parent_of_category(grid, QStringList()), &grid);
    QCOMPARE(grid_parent_of_category(grid, QStringList{"a", "x", "c"}), nullptr);
    const QList<QList<std::pair<int, int>>> functions = {{{1, 9}, {4, 6}}, {{12, 20}, {4, 7}}};
    QCOMPARE(find_function_by_start_line(4, functions), 6);
    QCOMPARE(find_function_by_start_line(5, functions), std::nullopt);
  }
};

const AddTest<ListToolsTest> add("list_tools_test");
#include "list_tools_test.moc"
