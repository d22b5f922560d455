/*
 * Paints the same text through CodePainter and through a CanvasCodeLineItem and compares the
 * images. painted() sets up the sheet, shift and scale for both, so differences come from the
 * painting alone. Up to a scale of almost 4 device pixels per unit the images must be identical;
 * larger letters may differ slightly. Other tests cover repainting in parts, small labels and the
 * bars that stand for unreadable letters.
 */
#include "canvas/drawing/code_painter.h"

#include <QStyleOptionGraphicsItem>

#include "canvas/items/code_line_item.h"
#include "test_registry.h"

namespace {

constexpr QPointF place(30, 10);

// The shift comes before the scale and stays in pixels: at scale 0.5 the point (30, 10) lands at
// (12, 7). The pixel ratio enlarges the image but leaves these coordinates alone.
QImage painted(double scale, double pixel_ratio, const std::function<void(QPainter&)>& paint) {
  QImage image(QSize(1000, 200) * pixel_ratio, QImage::Format_RGB32);
  image.setDevicePixelRatio(pixel_ratio);
  image.fill(sheet_color);
  QPainter painter(&image);
  painter.translate(-3, 2);
  painter.scale(scale, scale);
  paint(painter);
  return image;
}

void paint_item(QPainter& painter, const QString& text) {
  CanvasCodeLineItem item(text);
  // The item keeps a margin to the left of its text, so it is moved left by that much for the text
  // to begin at place.
  painter.translate(place - QPointF(CanvasCodeLineItem::left_and_right_backspace, 0));
  QStyleOptionGraphicsItem option;
  // No view fills in the option here, so the exposed part has to be set by hand.
  option.exposedRect = item.boundingRect();
  item.graphics().paint(&painter, &option, nullptr);
}

void paint_code(QPainter& painter, const QString& text) {
  // Maps the image back to the painter's coordinates, including shifts made by the caller. The
  // world transform leaves out the pixel ratio, so 1000 by 200 holds for each ratio.
  CodePainter code(painter, painter.worldTransform().inverted().mapRect(QRectF(0, 0, 1000, 200)));
  code.add_code(place, text, {});
  code.draw();
}

}  // namespace

class CodePainterTest : public QObject {
  Q_OBJECT
 private slots:
  void paints_what_an_item_paints_data() {
    QTest::addColumn<QString>("text");
    for (const char* text :
         {"def f(self, name='x') -> int:  # gjpqy|", "x = 读取(\"文件\")  # 返回值是列表，错误",
          "print('😀👨‍👩‍👧', None)", "s = 'مرحبا' + \"नमस्ते\"", "مرحبا",
          "a\t=\t1  # tabs"})
      QTest::newRow(text) << text;
  }

  void paints_what_an_item_paints() {
    QFETCH(QString, text);
    for (const double pixel_ratio : {1.0, 2.0}) {
      for (const double scale : {0.5, 0.55, 0.75, 0.9, 1.0, 1.1, 1.3, 1.61051, 1.9, 2.0}) {
        // Leaves out only scale 2.0 at pixel ratio 2. Sizes from 4 on are compared with some
        // tolerance in large_letters_look_like_those_of_an_item().
        if (scale * pixel_ratio >= 4) continue;
        const QImage wanted =
            painted(scale, pixel_ratio, [&](QPainter& painter) { paint_item(painter, text); });
        const QImage found =
            painted(scale, pixel_ratio, [&](QPainter& painter) { paint_code(painter, text); });
        QVERIFY2(found == wanted, qPrintable(QString::number(scale)));
      }
    }
  }

  void the_middle_of_a_long_line_looks_like_that_of_an_item() {
    for (const char* part :
         {"if x1 in f('a b'): 12; ", "名字 = f('中文é😀', None); ", "س = 'مرحبا'; "}) {
      const QString text = QString(part).repeated(200);
      for (const double scale : {0.5, 1.0, 1.3}) {
        const auto middle_by = [&](void (*paint)(QPainter&, const QString&)) {
          return painted(scale, 1, [&](QPainter& painter) {
            // Comes after the scaling, so it counts in unscaled units: at scale 0.5 the image
            // shows x from 15,006 to 17,006. Small errors in the widths of the characters before
            // that would add up and show here.
            painter.translate(-15'000, 0);
            paint(painter, text);
          });
        };
        QVERIFY2(middle_by(paint_code) == middle_by(paint_item), part);
      }
    }
  }

  void large_letters_look_like_those_of_an_item() {
    const QString text = "def 读取(x): 1";
    // Shrinking to an eighth averages the pixels, so slightly different edges hardly count while a
    // missing or shifted stroke does.
    const auto small_copy = [](const QImage& image) {
      return image.scaled(image.size() / 8, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    for (const double pixel_ratio : {1.0, 2.0}) {
      const QImage wanted = small_copy(
          painted(4.3, pixel_ratio, [&](QPainter& painter) { paint_item(painter, text); }));
      const QImage found = small_copy(
          painted(4.3, pixel_ratio, [&](QPainter& painter) { paint_code(painter, text); }));
      int difference = 0;
      for (int y = 0; y < wanted.height(); ++y)
        for (int x = 0; x < wanted.width(); ++x)
          difference =
              std::max(difference, std::abs(qGray(wanted.pixel(x, y)) - qGray(found.pixel(x, y))));
      QCOMPARE_LT(difference, 20);
    }
  }

  // As views do it, which repaint what has changed.
  void painting_parts_gives_the_whole() {
    const auto paint = [](QPainter& painter, const QRectF& exposed) {
      CodePainter code(painter, exposed);
      for (int row = 0; row < 40; ++row) {
        const QPointF line(9.5, row * CodeMetrics::of().line_height());
        // Rows are skipped by reach(), not by exposed. If reach() were too small, letters that
        // stick out into a part from a neighbouring row would be missing there.
        if (line.y() > code.reach().bottom() ||
            line.y() + CodeMetrics::of().line_height() < code.reach().top())
          continue;
        code.add_code(line, u"def gÅj(x='名'):  # |_", {});
        code.add_code(line + QPointF(250, 0), u"if |_gj(x) and 'y' in 12:  # |", {});
        code.add_text(line + QPointF(600, 0), u"12", muted_text_color, CodeFont::Small);
      }
      code.draw();
    };
    for (const double scale : {0.1, 0.3, 0.5, 0.9, 1.0, 1.331, 4.5}) {
      const QImage whole =
          painted(scale, 1, [&](QPainter& painter) { paint(painter, QRectF(0, 0, 1e4, 1e3)); });
      const QImage parts = painted(scale, 1, [&](QPainter& painter) {
        const QTransform to_scene = painter.worldTransform().inverted();
        // Tiles of 61 by 7 pixels cut through letters at ever different places. Both the clip and
        // the exposed part are given in the painter's coordinates, hence the mapping back.
        for (int y = 0; y < 200; y += 7) {
          for (int x = 0; x < 1000; x += 61) {
            const QRectF part = to_scene.mapRect(QRectF(x, y, 61, 7));
            painter.setClipRect(part);
            paint(painter, part);
          }
        }
      });
      QVERIFY2(parts == whole, qPrintable(QString::number(scale)));
    }
  }

  void small_text_stays_readable_and_in_its_place() {
    for (const double scale : {0.45, 0.6, 1.0, 3.0, 5.0}) {
      QRectF expected;
      const QImage image = painted(scale, 1, [&](QPainter& painter) {
        CodePainter code(painter, QRectF(0, 0, 2000, 200));
        code.add_text(place, u"80", strong_text_color, CodeFont::Small);
        code.draw();
        // text_rect() is asked under the same transform that the text was painted with, and its
        // answer is mapped to pixels.
        expected = painter.worldTransform().mapRect(code.text_rect(place, u"80", CodeFont::Small));
      });
      QRect found;
      for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
          if (image.pixel(x, y) != sheet_color) found |= QRect(x, y, 1, 1);
      // Nothing may be painted outside the promised rectangle. At scale 0.45 its 9 pixels are 20
      // units, so small text has to keep a minimum size on the screen. The lower bounds for found
      // make sure that the digits really fill the room.
      QVERIFY(expected.toAlignedRect().contains(found));
      QCOMPARE_GE(expected.height(), 9);
      QCOMPARE_GT(found.height(), 0.6 * expected.height());
      QCOMPARE_GT(found.width(), 0.7 * expected.width());
    }
  }

  void letters_too_small_to_read_become_bars() {
    const QImage image = painted(0.3, 1, [&](QPainter& painter) {
      QVERIFY(CodePainter(painter, {}).shows_bars());
      paint_code(painter, "def  f  'text'");
    });
    QList<QRgb> colors;
    // A row through the bar: (10 + 14) * 0.3 is 7.2, cut to 7, and the shift adds 2. Along it,
    // neighbouring pixels of the same color count once, so the widths of the bars don't matter,
    // but a blurred edge would add a color.
    const int y = int((place.y() + 14) * 0.3) + 2;
    for (int x = 0; x < image.width(); ++x)
      if (colors.isEmpty() || colors.last() != image.pixel(x, y)) colors += image.pixel(x, y);
    // Lets QPainter blend the color with the sheet, so the rounding is the same as in the painted
    // bar.
    const auto bar = [](CodeKind kind) {
      QImage pixel(1, 1, QImage::Format_RGB32);
      pixel.fill(sheet_color);
      QPainter painter(&pixel);
      QColor color(code_color(kind));
      color.setAlphaF(0.62);
      painter.fillRect(pixel.rect(), color);
      return pixel.pixel(0, 0);
    };
    const QList<QRgb> wanted = {
        sheet_color, bar(CodeKind::Keyword), sheet_color, bar(CodeKind::DefinedName),
        sheet_color, bar(CodeKind::String),  sheet_color};
    QCOMPARE(colors, wanted);
  }
};

const AddTest<CodePainterTest> add("code_painter_test");
#include "code_painter_test.moc"
