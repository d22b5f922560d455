#include "canvas/drawing/painting.h"

#include <QImage>
#include <QPainter>

#include "test_registry.h"

class PaintingTest : public QObject {
  Q_OBJECT
 private slots:
  void fills_the_whole_pixels_of_a_rectangle() {
    QImage image(12, 12, QImage::Format_RGB32);
    image.fill(Qt::black);
    QPainter painter(&image);
    fill_int_rect(painter, 2.9, -0.6, 3.9, 2.4, Qt::white);
    painter.end();
    for (int y = 0; y < image.height(); ++y)
      for (int x = 0; x < image.width(); ++x)
        QCOMPARE(image.pixelColor(x, y) == Qt::white, x >= 2 && x < 5 && y < 2);
  }
};

const AddTest<PaintingTest> add("painting_test");
#include "painting_test.moc"
