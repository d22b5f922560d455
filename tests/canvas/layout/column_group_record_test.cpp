#include "canvas/layout/column_group_record.h"

#include "canvas/document/canvas_document.h"
#include "test_registry.h"

class ColumnGroupRecordTest : public QObject {
  Q_OBJECT
 private slots:
  void a_house_begins_with_its_name_line() {
    CanvasDocument document("def f():\n  a\n  b\n  c\n");
    const HousePtr house = document.get_item_line_by_lineno_in_pyfile(1)->house();
    const ColumnGroupRecord record{*house};
    QCOMPARE(record[0], house->list0()[0]);
    QVERIFY_THROWS_EXCEPTION(std::out_of_range, record[1]);

    for (const int line : {3, 4})
      document.begin_column(document.get_item_line_by_lineno_in_pyfile(line));
    const auto& columns = house->list0();
    const std::pair<int, BoxPtr> cases[] = {{-1, house->name_line()}, {0, columns[0]},
                                            {1, columns[1]},          {2, columns[2]},
                                            {-2, columns[1]},         {-3, columns[0]}};
    for (const auto& [index, box] : cases) QCOMPARE(record[index], box);
    for (const int outside : {3, -4}) QVERIFY_THROWS_EXCEPTION(std::out_of_range, record[outside]);
  }
};

const AddTest<ColumnGroupRecordTest> add("column_group_record_test");
#include "column_group_record_test.moc"
