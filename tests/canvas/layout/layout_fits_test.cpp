#include "canvas/layout/house_fits.h"
#include "test_registry.h"

namespace {

struct TestBox {
  double x = 0;
  double y = 0;
  double w = 0;
  double h = 0;
  double name_width = 0;  // 0 for no name
  double name_height = 0;
  double xdis = 5;
  double ydis = 5;
  double extend_width = 7;
  double house_start_h = 0;
  QList<std::shared_ptr<TestBox>> members = {};
  int moves = 0;

  const QList<std::shared_ptr<TestBox>>& list0() const { return members; }
  double right() const { return x + w; }
  double bottom() const { return y + h; }
  std::shared_ptr<TestBox> name_line() const {
    return name_width ? std::make_shared<TestBox>(TestBox{0, 0, name_width, name_height}) : nullptr;
  }
  void moveBy(double dx, double dy) {
    x += dx;
    y += dy;
    ++moves;
  }
};

using Fit = ChangeFlags (*)(TestBox&);
constexpr ChangeFlags no_flags = {9, 9, 9, 9};  // of a fit that gives none

template <auto fit>
ChangeFlags without_flags(TestBox& group) {
  fit(group);
  return no_flags;
}

ChangeFlags extend(TestBox& group) { return fit_group_box_with_extension(group, &group); }
ChangeFlags extend_not(TestBox& group) { return fit_group_box_with_extension(group); }
ChangeFlags house(TestBox& group) { return layout_structure_house(group, 20, 10); }
ChangeFlags structure_house(TestBox& group) { return layout_structure_house(group, 0, 10); }
constexpr Fit column = without_flags<fit_column_box<TestBox>>;
constexpr Fit row = without_flags<fit_row_box<TestBox>>;
constexpr Fit named_row = without_flags<fit_named_row_box<TestBox>>;

// x, y, w and h as one text, to see at once what differs.
QString box_text(const TestBox& box) {
  return QString("%1 %2 %3 %4").arg(box.x).arg(box.y).arg(box.w).arg(box.h);
}

}  // namespace

class LayoutFitsTest : public QObject {
  Q_OBJECT
 private slots:
  void fits_a_group_to_its_members() {
    const QList<TestBox> apart = {{0, 10, 40, 20}, {50, 30, 40, 20}};
    const QList<TestBox> last_is_lower = {{0, 0, 10, 10}, {15, 0, 10, 30}};
    const QList<TestBox> below = {{0, 0, 10, 10}, {0, 20, 30, 10}};
    const QList<TestBox> above = {{0, 20, 30, 10}, {0, 0, 10, 10}};
    const QList<TestBox> columns = {{40, 30, 100, 20}, {40, 60, 60, 20}};
    const QList<TestBox> named = {{0, 30, 40, 20, 1, 20}, {50, 50, 40, 20, 1, 30}};
    const QList<TestBox> last_named = {{0, 30, 40, 20}, {50, 50, 40, 20, 1, 30}};
    const QList<TestBox> at_zero = {{0, 0, 40, 20, 1, 20}, {50, 10, 40, 20, 1, 20}};
    TestBox group_with_members = {10.4, 20, 30, 10};
    group_with_members.members += std::make_shared<TestBox>();
    const QList<TestBox> nested = {group_with_members, {50, 25.6, 20, 40}};

    const struct {
      const char* name;
      Fit fit;
      TestBox group;
      QList<TestBox> members;
      ChangeFlags flags;
      const char* box;
      QList<double> member_tops;
    } cases[] = {
        {"all edges", fit_house_to_items, {}, apart, {0, 1, 1, 1}, "0 10 95 45", {10, 30}},
        {"no change", fit_house_to_items, {0, 10, 95, 45}, apart, {}, "0 10 95 45", {10, 30}},
        {"size", fit_group_size, {100, 100}, apart, {0, 0, 1, 1}, "100 100 95 60", {10, 30}},
        {"left", fit_group_left_and_size, {9, 100}, apart, {1, 0, 1, 1}, "0 100 95 -45", {10, 30}},
        {"tops", align_group_tops, {20, 0}, apart, {0, 1, 1, 1}, "20 10 75 45", {10, 10}},
        {"column", column, {}, below, no_flags, "0 0 30 35", {0, 20}},
        {"column, last is highest", column, {}, above, no_flags, "0 0 30 15", {20, 0}},
        {"row", row, {}, last_is_lower, no_flags, "0 0 30 30", {0, 0}},
        {"extended", extend, {}, nested, {1, 1, 1, 1}, "10 20 72 15", {20, 25.6}},
        {"extended again",
         extend,
         {10, 20, 72, 15},
         nested,
         {1, 0, 0, 0},
         "10 20 72 15",
         {20, 25.6}},
        {"other", extend_not, {10, 20, 72, 15}, nested, {1, 0, 1, 0}, "10 20 65 15", {20, 25.6}},
        {"nothing nested", extend_not, {}, apart, {0, 1, 1, 1}, "0 10 95 -10", {10, 30}},
        {"names", stack_house_lines, {}, named, {0, 1, 1, 1}, "0 10 95 65", {40, 40}},
        {"no first name", stack_house_lines, {}, last_named, {0, 1, 1, 1}, "0 30 95 45", {30, 50}},
        {"names above 0", stack_house_lines, {}, at_zero, {0, 1, 1, 1}, "0 -20 95 55", {0, 0}},
        {"named row", named_row, {}, last_is_lower, no_flags, "0 0 30 30", {0, 0}},
        {"long name", named_row, {0, 0, 0, 0, 50}, last_is_lower, no_flags, "0 0 50 30", {0, 0}},
        {"only a name", named_row, {0, 0, 20, 5, 50}, {}, no_flags, "0 0 50 20", {}},
        {"house", house, {}, columns, {1, 0, 1, 1}, "20 0 125 55", {0, 30}},
        {"structure house", structure_house, {}, columns, {1, 0, 1, 1}, "40 0 105 55", {0, 30}},
        {"wide house", house, {0, 0, 0, 0, 200}, columns, {1, 0, 1, 1}, "20 0 190.1 55", {0, 30}},
        {"low house", structure_house, {}, {{0, 9, 95, 10}}, {0, 0, 1, 1}, "0 0 100 30", {0}},
    };
    for (const auto& test : cases) {
      TestBox group = test.group;
      for (const TestBox& member : test.members) group.members += std::make_shared<TestBox>(member);
      QVERIFY2(test.fit(group) == test.flags, test.name);
      QVERIFY2(box_text(group) == test.box, qPrintable(test.name + (": " + box_text(group))));
      QList<double> tops;
      for (qsizetype i = 0; i < group.members.size(); ++i) {
        tops += group.members[i]->y;
        QCOMPARE(group.members[i]->moves, int(tops[i] != test.members[i].y));
      }
      QVERIFY2(tops == test.member_tops, test.name);
    }
  }

  void leaves_a_group_without_members_as_it_is() {
    const TestBox before = {1, 2, 3, 4};
    TestBox group = before;
    for (const Fit fit :
         {Fit(fit_house_to_items), Fit(fit_group_size), Fit(fit_group_left_and_size),
          Fit(align_group_tops), Fit(extend), Fit(stack_house_lines), Fit(house)})
      QCOMPARE(fit(group), nothing_to_fit);
    QVERIFY(!fit_column_box_2(group) && !fit_row_box_2(group));
    fit_column_box_guarded(group);
    QCOMPARE(box_text(group), box_text(before));
  }

  void extends_a_box_to_reach_another_data() {
    QTest::addColumn<QList<double>>("a");
    QTest::addColumn<QList<double>>("b");
    QTest::addColumn<QString>("result");
    using Box = QList<double>;
    QTest::newRow("all sides") << Box{10, 10, 20, 20} << Box{0, 5, 50, 40} << "0 5 50 40";
    QTest::newRow("moves along") << Box{10, 0, 100, 10} << Box{0, 0, 50, 10} << "0 0 100 10";
    QTest::newRow("contains it") << Box{0, 0, 100, 100} << Box{10, 10, 20, 20} << "0 0 100 100";
    QTest::newRow("over a gap") << Box{0, 0, 10, 10} << Box{30, 0, 10, 10} << "0 0 40 10";
  }

  void extends_a_box_to_reach_another() {
    QFETCH(QList<double>, a);
    QFETCH(QList<double>, b);
    QFETCH(QString, result);
    TestBox box = {a[0], a[1], a[2], a[3]};
    const QString before = box_text(box);
    const bool has_changed = extend_box_to_reach(box, TestBox{b[0], b[1], b[2], b[3]});
    QCOMPARE(box_text(box), result);
    QCOMPARE(has_changed, result != before);
  }

  // Like writing the number down: what counts is its exact value, not that of ten times it.
  void rounds_widths_to_tenths() {
    for (int i = 0; i < 100'000; ++i) {
      const double value = i / 64. + 0.05;
      QCOMPARE(round_to_tenth(value), QByteArray::number(value, 'f', 1).toDouble());
    }
    QCOMPARE(round_to_tenth(0.25), 0.2);
    QCOMPARE(round_to_tenth(0.75), 0.8);
  }
};

const AddTest<LayoutFitsTest> add("layout_fits_test");
#include "layout_fits_test.moc"
