#include "canvas/marks/compared_lines.h"

#include "canvas/drawing/canvas_colors.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/search/compared_places.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

using Difference = SceneCompare::Difference;

constexpr int picture_scale = 2;  // so that thin lines have pixels of their own colour

QImage compared_picture(TestCanvas& canvas, const QRectF& part) {
  QImage image(part.size().toSize() * picture_scale, QImage::Format_RGB32);
  image.fill(Qt::black);  // the part may not fill its last row
  QPainter painter(&image);
  canvas.scene().render(&painter, image.rect(), part);
  return image;
}

QSet<QRgb> colors_in(TestCanvas& canvas, const QRectF& part) {
  QSet<QRgb> colors;
  const QImage image = compared_picture(canvas, part);
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x) colors += image.pixel(x, y);
  }
  return colors;
}

// Where the letters of a text stand, and the colours that they have.
struct TextLook {
  QRect letters;
  QSet<QRgb> colors;
};
TextLook look_of_text(TestCanvas& canvas, const QRectF& part) {
  TextLook look;
  const QImage image = compared_picture(canvas, part);
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x)
      if (qGray(image.pixel(x, y)) > 115) look.letters |= QRect(x, y, 1, 1);
  }
  QSet<QRgb> code_colors;
  for (int kind = 0; kind <= int(CodeKind::Comment); ++kind)
    code_colors += code_color(CodeKind(kind));
  look.colors = colors_in(canvas, part) & code_colors;
  return look;
}

}  // namespace

class ComparedLinesTest : public QObject {
  Q_OBJECT
 private slots:
  void all_differences_are_marked_but_one_shows_its_new_lines() {
    TestCanvas canvas("a = 1\nb = 2\ndef f():\n    c = 3\n    return c\nd = 4\n");
    SceneCompare& compare = canvas.scene().compare();
    QVERIFY(compare.compare_clipboard_contents(
        "a = 1\nnew = 0\nb = 2\ndef g():\n    c = 3\n    return 5\nd = 4\n"));
    const QList<Difference>& differences = compare.diff_lines();
    QCOMPARE(differences.size(), 3);
    for (int step = 0; step < 3; ++step) {
      compare.go_to_next_item();
      const LinePtr header = canvas.line(3);
      for (const LinePtr& line : {canvas.line(1), canvas.line(2), header,
                                  header->house()->name_line(), canvas.line(4), canvas.line(5)}) {
        const bool goes = line->codelineno_with_comment() == 3 || line == canvas.line(5);
        QCOMPARE(colors_in(canvas, row_of(*line)).contains(old_line_color), goes);
      }
      const QRectF row = row_of(*canvas.line(1));
      QVERIFY(colors_in(canvas, {row.left(), row.bottom() - 1, 10, 2}).contains(executed_color));
      for (int i = 0; i < 3; ++i) {
        const QRectF place = place_of_new_lines(differences[i]);
        QCOMPARE(colors_in(canvas, place).contains(new_line_color), i == step);
      }
    }
  }

  void new_lines_look_as_they_will_data() {
    QTest::addColumn<QString>("code");
    QTest::addColumn<QString>("new_code");
    QTest::addColumn<int>("first_new_line");
    QTest::newRow("instead of another one")
        << "def f():\n    a = 1\n    b = 2\n"
        << "def f():\n    if a:\n\n        a = 'x' # 1\n    b = 2\n"
        << 2;
    QTest::newRow("below") << "def f():\n    a = 1\n"
                           << "def f():\n    a = 1\n    for b in a:\n        print(b, '水')\n"
                           << 3;
    QTest::newRow("in a string") << "a = '''\nif a\nif b\n'''\n"
                                 << "a = '''\nif a\n    if c\n  if d\nif b\n'''\n"
                                 << 3;
    QTest::newRow("instead of a part of a string") << "a = '''\nif a\nif b\n'''\n"
                                                   << "a = '''\nif a\n  if c\nif d'''\nif e: pass\n"
                                                   << 3;
    QTest::newRow("tabs") << "if a:\n\tb\n"
                          << "if a:\n\tb\n\tif b:\n\t\tc = 1\n"
                          << 3;
  }

  void new_lines_look_as_they_will() {
    QFETCH(QString, code);
    QFETCH(QString, new_code);
    QFETCH(int, first_new_line);
    TestCanvas canvas(code);
    TestCanvas expected(new_code);
    canvas.scene().compare().compare_clipboard_contents(new_code);
    canvas.scene().compare().go_to_next_item();
    const Difference& difference = *canvas.scene().compare().shown_difference();
    const NewRows& rows = rows_of_new_lines(difference.new_lines);
    QRectF row = place_of_new_lines(difference);
    row.adjust(rows.sign_start + 1.5 * CodeMetrics::of().advance(), 0, -2, 0);
    row.setHeight(rows.size.height());
    int shift = 0;
    for (int i = 0; i < difference.new_lines.size(); ++i) {
      const LinePtr line = expected.line(first_new_line + i);
      QRectF wanted_row = row_of(*line);
      wanted_row.setLeft(wanted_row.left() + first_column_dis - 2);
      const TextLook wanted = look_of_text(expected, wanted_row);
      const TextLook shown = look_of_text(canvas, row);
      QCOMPARE(shown.colors, wanted.colors);
      if (i == 0) shift = shown.letters.left() - wanted.letters.left();
      if (!wanted.letters.isEmpty())
        QVERIFY(std::abs(shown.letters.left() - wanted.letters.left() - shift) <= picture_scale);
      QVERIFY(std::abs(shown.letters.width() - wanted.letters.width()) <= picture_scale);
      row.translate(0, row.height());
    }
  }

  void new_lines_can_be_scrolled_to() {
    TestCanvas canvas("a = 1\n");
    canvas.widget.resize(400, 300);
    canvas.widget.show();
    canvas.scene().compare().compare_clipboard_contents(
        "a = 1\n" + QString("b = '" + QString(200, 'b') + "'\n").repeated(1000));
    canvas.scene().compare().go_to_next_item();
    const Difference& difference = *canvas.scene().compare().shown_difference();
    const QRectF place = place_of_new_lines(difference);
    QVERIFY(canvas.scene().sceneRect().contains(place));
    for (const QPointF& far : {place.topLeft(), place.bottomRight()}) {
      canvas.view().centerOn(far);
      scroll_to_difference(canvas.view(), difference);
      QVERIFY(canvas.view().visible_scene_rect().contains(place.topLeft()));
      QVERIFY(canvas.view().visible_scene_rect().left() <= row_of(*difference.line).left());
    }
  }

  void old_and_new_lines_are_in_sight_at_once() {
    const QString line = "    total = first + second + third + fourth\n";
    TestCanvas canvas("def f():\n" + line + "    return total\n");
    canvas.widget.show();
    SceneCompare& compare = canvas.scene().compare();
    for (const int width : {1400, 500}) {
      canvas.widget.resize(width, 600);
      QVERIFY(compare.compare_clipboard_contents("def f():\n    first += 1\n    if first:\n    " +
                                                 line + "    return total\n"));
      compare.go_to_next_item();
      const Difference& difference = *compare.shown_difference();
      const QRectF place = place_of_difference(difference);
      const QRectF seen = canvas.view().visible_scene_rect() & place;
      QCOMPARE(seen.topLeft(), place.topLeft());
      QCOMPARE(seen.height(), place.height());
      QCOMPARE(difference.stands_below, width == 500);
      QVERIFY(colors_in(canvas, place).contains(new_line_color));
    }
  }

  void a_part_is_painted_like_the_whole() {
    TestCanvas canvas("a = 1\nb = 2\nc = 3\nd = 4\ne = 5\n");
    SceneCompare& compare = canvas.scene().compare();
    compare.compare_clipboard_contents("new\na = 1\nb = 3\nb = 4\nc = 3\nnew\n");
    for (int step = 0; step < compare.diff_lines().size(); ++step) {
      compare.go_to_next_item();
      const QRectF all(0, 0, 400, 250);
      const QImage whole = compared_picture(canvas, all);
      for (int y = 0; y < all.height(); y += 5) {
        const QRectF strip(0, y, all.width(), 5);
        QCOMPARE(compared_picture(canvas, strip),
                 whole.copy(0, picture_scale * y, whole.width(), picture_scale * 5));
      }
    }
  }

  void a_difference_goes_with_its_lines() {
    for (const char* new_code :
         {"def f():\n    a = 2\nb = 1\n", "def f():\n    a = 1\n    b\nb = 1\n"}) {
      TestCanvas canvas("def f():\n    a = 1\nb = 1\n");
      CanvasScene& scene = canvas.scene();
      scene.compare().compare_clipboard_contents(new_code);
      scene.compare().go_to_next_item();
      QVERIFY(colors_in(canvas, scene.sceneRect()).contains(new_line_color));
      const LinePtr header = canvas.line(1);  // as an undo step would keep it
      scene.document().take_line(header);
      scene.changed_layer_lists_check_subitems_and_boundary();
      QVERIFY(!colors_in(canvas, scene.sceneRect()).contains(new_line_color));
    }
  }
};

const AddTest<ComparedLinesTest> add("compared_lines_test");
#include "compared_lines_test.moc"
