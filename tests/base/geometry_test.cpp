/*
 * Tests turning floating-point coordinates into whole ones, and the code for an offset's main
 * direction. Numbers that don't fit into an int have to throw instead of giving a wrong
 * coordinate.
 */
#include "base/geometry.h"

#include "test_registry.h"

class GeometryTest : public QObject {
  Q_OBJECT
 private slots:
  void every_number_is_cut_towards_zero_on_its_own() {
    QCOMPARE(make_int_rect(10.7, -3.2, 99.99, 0.5), QRect(10, -3, 99, 0));
    QCOMPARE(make_int_line(2.5, 2.5, 7.9, 12.1), QLine(2, 2, 7, 12));
    QCOMPARE(make_int_point(-0.9, 2147483647.9), QPoint(0, 2147483647));
    // The height 0.4 becomes 0 by itself; the lower edge at 1.9 plays no part.
    QCOMPARE(rect_to_int_tuple(QRectF(0.5, 1.5, 10.9, 0.4)), std::tuple(0, 1, 10, 0));
    QCOMPARE(rect_to_int_tuple(QRect(1, 2, 3, 4)), std::tuple(1, 2, 3, 4));
  }

  void what_has_no_whole_number_is_refused() {
    for (const double number : {qQNaN(), qInf(), -qInf(), 2147483648.0, -2147483649.0})
      QVERIFY_THROWS_EXCEPTION(std::range_error, make_int_point(1, number));
    // Cutting comes before the check of the range: -2147483648.9 becomes the smallest int, which
    // still fits.
    QCOMPARE(to_whole_number(-2147483648.9), std::numeric_limits<int>::min());
  }

  void tells_the_main_direction_of_an_offset() {
    // The longer side decides: 1 is left, 2 up, 3 right and 4 down. Offsets that are too short,
    // such as 9, or equally long on both sides give 0.
    const std::pair<QPointF, int> cases[] = {{{12, 3}, 3},  {{-12, 3}, 1}, {{3, 12}, 4},
                                             {{3, -12}, 2}, {{9, 2}, 0},   {{10, 9.5}, 3},
                                             {{12, 12}, 0}, {{0, 0}, 0}};
    for (const auto& [offset, code] : cases) QCOMPARE(offset_direction_code(offset), code);
  }
};

const AddTest<GeometryTest> add("geometry_test");
#include "geometry_test.moc"
