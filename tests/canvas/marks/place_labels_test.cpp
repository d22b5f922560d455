#include "canvas/marks/place_labels.h"

#include "canvas/test_canvas.h"
#include "test_registry.h"

class PlaceLabelsTest : public QObject {
  Q_OBJECT
 private slots:
  void places_are_where_a_name_ends_or_begins() {
    const QString sea = QString("波🙂").repeated(1000);
    const std::pair<QString, QList<int>> cases[] = {
        {"", {}},
        {"pass", {}},
        {"    title = self.name", {5, 8, 12, 13}},
        {"(a)", {1, 2}},
        {"海 = '🙂' + x", {1, 11}},
        {QString("a+").repeated(100),
         {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19}},
        {"x = '" + sea, cursors_split_line_poses(CodeLine("x = '" + sea + sea))},
        {"xy = '" + sea, cursors_split_line_poses(CodeLine("xy = '" + sea + sea))},
    };
    for (const auto& [text, places] : cases)
      QCOMPARE(cursors_split_line_poses(CodeLine(text)), places);
    QCOMPARE(cursors_split_line_poses(CodeLine("x = '" + sea)).first(2), QList({1, 5}));
    QCOMPARE(cursors_split_line_poses(CodeLine("xy = '" + sea)).first(2), QList({2, 6}));
  }
};

const AddTest<PlaceLabelsTest> add("place_labels_test");
#include "place_labels_test.moc"
