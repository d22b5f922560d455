/*
 * Checks the resizing of pictures against a slow reference that computes each value directly from
 * the Lanczos formula, and then the cases where fast integer code tends to slip: flat colours,
 * hard transparent edges and odd sizes. The second half saves small and very large pictures to a
 * temporary folder and reads them back through read_picture(), which has to give opaque RGB,
 * turned upright, or an error.
 */
#include "video/picture_tools.h"

#include <QImageWriter>
#include <QTemporaryDir>
#include <cmath>
#include <numbers>

#include "test_registry.h"

namespace {

// By its definition, pixel by pixel, and not rounded between the two directions.
double lanczos_value(const QImage& picture, QSize size, QPoint place, int shift) {
  // The product of two sinc curves, the second three times as wide, and zero from a distance of 3
  // on. At 0 the formula would divide 0 by 0, so its limit of 1 is given directly.
  const auto weight = [](double x) {
    const double angle = std::numbers::pi * x;
    if (std::abs(x) >= 3) return 0.0;
    return x == 0 ? 1.0 : std::sin(angle) / angle * std::sin(angle / 3) / (angle / 3);
  };
  const double x_ratio = double(picture.width()) / size.width();
  const double y_ratio = double(picture.height()) / size.height();
  double sum = 0;
  double weights = 0;
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) {
      // Distances are measured between pixel centres, hence the halves. When a picture shrinks,
      // the curve is stretched by the ratio so that no source pixel is skipped: from 17 to 7
      // columns it reaches 3 * 17 / 7, or about 7.3 pixels, to each side. When it grows, the reach
      // stays at 3.
      const double factor =
          weight((x + 0.5 - (place.x() + 0.5) * x_ratio) / std::max(x_ratio, 1.0)) *
          weight((y + 0.5 - (place.y() + 0.5) * y_ratio) / std::max(y_ratio, 1.0));
      weights += factor;
      sum += factor * (picture.pixel(x, y) >> shift & 255);
    }
  }
  // Near a border part of the curve lies outside the picture, so the weights do not add up to a
  // fixed sum and must be divided out. The curve also has negative parts, which can push a result
  // beyond the range of a byte.
  return std::clamp(sum / weights, 0.0, 255.0);
}

}  // namespace

class PictureToolsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_picture_is_resized_as_lanczos_says_data() {
    QTest::addColumn<QSize>("size");
    QTest::newRow("larger") << QSize(29, 23);
    QTest::newRow("smaller") << QSize(7, 5);
    QTest::newRow("wider and lower") << QSize(40, 3);
    QTest::newRow("one pixel") << QSize(1, 1);
  }

  void a_picture_is_resized_as_lanczos_says() {
    QFETCH(QSize, size);
    QImage picture(17, 19, QImage::Format_RGB888);
    // Red runs from 60 to 188, green from 200 down to 74, and blue stays within 40 of 128.
    for (int y = 0; y < picture.height(); ++y)
      for (int x = 0; x < picture.width(); ++x)  // soft enough that nothing has to be cut at 0
        picture.setPixel(x, y, qRgb(60 + 8 * x, 200 - 7 * y, 128 + int(40 * std::sin(x + y))));
    const QImage resized = resize_lanczos(picture, size, false);
    QCOMPARE(resized.size(), size);
    // The shifts pick blue, green and red. The reference keeps its fractions while the picture
    // holds whole numbers, so a difference below 1.7 is allowed.
    for (int y = 0; y < size.height(); ++y)
      for (int x = 0; x < size.width(); ++x)
        for (const int shift : {0, 8, 16})
          QVERIFY(qAbs(int(resized.pixel(x, y) >> shift & 255) -
                       lanczos_value(picture, size, {x, y}, shift)) < 1.7);
  }

  // The comparison is exact: weights that add up to slightly more or less than one would show at
  // 255, 130 or 1. The sizes make the picture wider and lower at once.
  void a_flat_colour_stays_flat() {
    for (const auto format : {QImage::Format_RGB888, QImage::Format_ARGB32_Premultiplied}) {
      QImage picture(50, 31, format);
      picture.fill(QColor(255, 130, 1));
      QImage expected(77, 20, format);
      expected.fill(QColor(255, 130, 1));
      QCOMPARE(resize_lanczos(picture, expected.size(), false), expected);
    }
  }

  // In premultiplied pixels no colour may exceed alpha. Here white is stored as 150 with alpha
  // 150, and black as 0 with alpha 255. Where the black line weighs -0.1, the colour becomes 165
  // but alpha only 139.5, so the colour has to be limited.
  void a_hard_edge_between_transparent_colours_gives_no_impossible_ones() {
    QImage picture(20, 20, QImage::Format_ARGB32_Premultiplied);
    picture.fill(QColor(255, 255, 255, 150));
    for (int y = 0; y < 20; ++y) picture.setPixelColor(10, y, Qt::black);
    const QImage resized = resize_lanczos(picture, {33, 33}, false);
    for (int x = 0; x < 33; ++x) {
      // Read as stored, still premultiplied. The edge is vertical, so one row speaks for all.
      const QRgb pixel = reinterpret_cast<const QRgb*>(resized.constScanLine(16))[x];
      QVERIFY(qRed(pixel) <= qAlpha(pixel));
    }
  }

  void nothing_is_resized_for_nobody() {
    QImage picture(20, 20, QImage::Format_RGB888);
    picture.fill(Qt::red);
    // The last argument says that the result is no longer wanted, and a null image is the answer.
    QVERIFY(resize_lanczos(picture, {40, 40}, true).isNull());
  }

  void an_odd_picture_gets_a_black_column_and_row() {
    QImage picture(641, 481, QImage::Format_RGB888);
    picture.fill(Qt::white);
    // The picture keeps its place at the top left, and the additions go to the right and the
    // bottom. A size that is even already is left alone.
    const QImage even = with_even_size(picture);
    QCOMPARE(even.size(), QSize(642, 482));
    QCOMPARE(even.copy(0, 0, 641, 481), picture);
    QCOMPARE(even.pixelColor(641, 0), QColor(Qt::black));
    QCOMPARE(even.pixelColor(0, 481), QColor(Qt::black));
    QCOMPARE(with_even_size(even), even);
  }

  // Alpha is dropped without being applied. A detour through premultiplied pixels would turn these
  // colours black, since everything is multiplied by 0. With a palette, alpha sits in the colour
  // table instead of the pixels, so that case is tried too.
  void transparent_pixels_keep_their_colours() {
    const QTemporaryDir folder;
    QImage picture(3, 2, QImage::Format_ARGB32);
    picture.fill(qRgba(200, 100, 50, 0));
    QImage with_palette(3, 2, QImage::Format_Indexed8);
    with_palette.setColorTable({qRgba(200, 100, 50, 0)});
    with_palette.fill(0);
    for (const QImage& saved : {picture, with_palette}) {
      const QString path = folder.filePath("picture.png");
      QVERIFY(saved.save(path));
      const Result<QImage> read = read_picture(path);
      QVERIFY(read);
      QCOMPARE(read->format(), QImage::Format_RGB888);
      QCOMPARE(read->pixelColor(2, 1), QColor(200, 100, 50));
    }
  }

  void a_photo_is_turned_as_its_camera_says() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("photo.jpg");
    QImageWriter writer(path);
    writer.setTransformation(QImageIOHandler::TransformationRotate90);
    // The pixels are left unset because only the size matters: 40 x 20 is stored with a note to
    // turn it.
    QVERIFY(writer.write(QImage(40, 20, QImage::Format_RGB32)));
    QCOMPARE(read_picture(path)->size(), QSize(20, 40));
  }

  void a_photo_above_the_usual_limit_opens() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("photo.png");
    // 7000 * 5000 * 4 bytes are 140 MB, above the 128 MB that Qt 6 allows an image reader by
    // default.
    QImage photo(7000, 5000, QImage::Format_RGB32);
    photo.fill(Qt::blue);
    QVERIFY(photo.save(path, "png", 100));  // quickly, not small
    QCOMPARE(read_picture(path)->size(), photo.size());
  }

  void what_is_no_picture_is_told() {
    const QTemporaryDir folder;
    const Result<QImage> read = read_picture(folder.path());
    QVERIFY(!read);
    QVERIFY(read.error().english.contains(folder.path()));
  }
};

const AddTest<PictureToolsTest> add("picture_tools_test");
#include "picture_tools_test.moc"
