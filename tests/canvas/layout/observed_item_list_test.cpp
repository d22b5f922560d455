#include "canvas/layout/observed_item_list.h"

#include "test_registry.h"

class ObservedItemListTest : public QObject {
  Q_OBJECT
 private slots:
  void every_change_is_reported_once() {
    using List = ObservedItemList<int, QString>;
    struct {
      std::function<void(List&)> work;
      QList<int> items;
      QStringList entries;
      int reports;
    } const cases[] = {
        {[](List& list) { list.append(4); }, {1, 2, 1, 4}, {"old", "4"}, 1},
        {[](List& list) { list.append(0); }, {1, 2, 1, 0}, {"old"}, 1},
        {[](List& list) { list.remove(1); }, {2, 1}, {"old"}, 1},
        {[](List& list) { list.replace(-1, 5); }, {1, 2, 5}, {"old"}, 1},
        {[](List& list) { list.clear(), list.clear(); }, {}, {}, 2},
        {[](List& list) { QCOMPARE(list[-2] + list[0], 3); }, {1, 2, 1}, {"old"}, 0},
        {[](List& list) {
           QVERIFY_THROWS_EXCEPTION(std::out_of_range, list.remove(9));
           QVERIFY_THROWS_EXCEPTION(std::out_of_range, list.replace(3, 9));
           QVERIFY_THROWS_EXCEPTION(std::out_of_range, list[-4]);
         },
         {1, 2, 1},
         {"old"},
         0},
    };
    for (const auto& [work, items, entries, reports] : cases) {
      const auto shared = std::make_shared<QList<int>>(QList<int>{1, 2, 1});
      const auto updates = std::make_shared<QStringList>(QStringList{"old"});
      const auto upitem = [](int item) {
        return item ? std::optional(QString::number(item)) : std::nullopt;
      };
      int reported = 0;
      List list(
          shared, [&reported] { ++reported; }, List::Updates{updates, upitem});
      work(list);
      QCOMPARE(*shared, items);
      QCOMPARE(*updates, entries);
      QCOMPARE(reported, reports);
    }
  }

  void needs_nobody_else() {
    ObservedItemList<int> list;
    list.append(3);
    list.append(list[0]);
    QCOMPARE(list.items(), (QList<int>{3, 3}));
  }
};

const AddTest<ObservedItemListTest> add("observed_item_list_test");
#include "observed_item_list_test.moc"
