#include "base/files.h"
#include "canvas/items/canvas_animated_image_item.h"
#include "canvas/items/canvas_pixmap_item.h"
#include "canvas/items/test_items.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

QPixmap plain_picture(int w, int h, const QColor& color = Qt::white) {
  QPixmap pixmap(w, h);
  pixmap.fill(color);
  return pixmap;
}

QImage painted(PictureItem& item) {
  QImage image(item.w(), item.h(), QImage::Format_RGB32);
  image.fill(Qt::black);
  QPainter painter(&image);
  item.paint(&painter, nullptr, nullptr);
  return image;
}

}  // namespace

class PictureItemsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_picture_is_called_like_its_file() {
    const std::pair<const char*, const char*> names[] = {
        {"/a.b/holiday.final.png", "holiday.final"},
        {"logo", "logo"},
        {"/pics/.hidden", ".hidden"},
        {"..x", "..x"},
        {".a.png", ".a"}};
    for (const auto& [path, name] : names) QCOMPARE(CanvasPixmapItem(path).toPlainText(), name);
    CanvasPixmapItem named("logo.png", "cat");
    QCOMPARE(named.toPlainText(), "cat");
    QCOMPARE(named.real_len(), 3);
  }

  void its_edges_are_whole_pixels() {
    CanvasPixmapItem item("", "logo", plain_picture(10, 5));
    item.setPos(0.5, -10.7);
    QCOMPARE(item.bottom(), -5);
    QCOMPARE(item.right(), 10);
    item.moveBy(-0.5, 10.7);
    QCOMPARE(item.pos(), QPointF());
    const std::pair<QPointF, bool> points[] = {
        {{9.9, 4.9}, true}, {{10, 0}, false}, {{0, 5}, false}, {{-0.5, 0}, true}};
    for (const auto& [point, inside] : points) QCOMPARE(item.contains_point(point), inside);
    const std::pair<QRectF, bool> rects[] = {{{10, 0, 5, 5}, false},
                                             {{2, 2, 1, 1}, true},
                                             {{-5, -5, 50, 50}, true},
                                             {{9, 4, 50, 50}, true}};
    for (const auto& [rect, meets] : rects) QCOMPARE(item.intersects(rect), meets);
    for (const int index : {1, 2, -1}) QCOMPARE(item.get_character_pos_x_left(index), 10);
    QCOMPARE(item.get_character_pos_x_left(0), 0);
    item.setPos(7, 0);
    QCOMPARE(item.get_char_position(1), 17);
    QCOMPARE(item.get_char_position(2), 7);
  }

  void a_gif_plays_and_can_be_highlighted() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("wave.GIF");
    QVERIFY(write_file(path, moving_gif()));
    CanvasAnimatedImageItem item(path, {}, plain_picture(50, 50));
    QGraphicsScene scene;
    scene.addItem(&item);
    const auto color = [&scene] {
      QImage image(4, 3, QImage::Format_RGB32);
      QPainter painter(&image);
      scene.render(&painter, image.rect(), image.rect());
      painter.end();
      return image.pixelColor(1, 1);
    };
    QCOMPARE(item.boundingRect(), QRectF(0, 0, 4, 3));
    QCOMPARE(color(), QColor(Qt::red));
    QTRY_COMPARE(color(), QColor(Qt::blue));
    QTRY_COMPARE(color(), QColor(Qt::red));
    item.effect.paint_method = true;  // it does not open slowly
    QCOMPARE(color(), QColor(Qt::red));
    item.highlight_itself(Qt::green);
    QCOMPARE(color(), QColor(Qt::green));
    scene.removeItem(&item);
  }

  void a_broken_picture_harms_nothing() {
    const QTemporaryDir folder;
    const QByteArray gif = moving_gif();
    TestCanvas canvas("x = 1\n");
    for (const QByteArray& content : {QByteArray(), QByteArray("GIF89a"), gif.first(13),
                                      gif.first(45), gif.first(60), gif.first(80)}) {
      const QString path = folder.filePath(QString::number(content.size()) + ".gif");
      QVERIFY(write_file(path, content));
      CanvasAnimatedImageItem item(path);
      canvas.scene().addItem(&item);
      for (int i = 0; i < 4; ++i) {
        item.update_gif_timer();
        move_effect(item);
      }
      item.highlight_itself();
      canvas.view().grab();
      const bool has_first_frame = content.size() >= 60;
      QCOMPARE(item.boundingRect().isEmpty(), !has_first_frame);
      QVERIFY(item.output_property().contains({"width", has_first_frame ? "4" : "0"}));
      canvas.scene().removeItem(&item);
    }
    QCOMPARE(CanvasPixmapItem("missing.png").boundingRect(), QRectF());
  }

  void a_highlight_is_a_veil_in_the_colour_that_fits() {
    CanvasPixmapItem item("", "logo", plain_picture(3, 3, Qt::black));
    const auto color = [&item] { return painted(item).pixelColor(1, 1); };
    QCOMPARE(color(), QColor(Qt::black));
    item.highlight_itself();
    QCOMPARE(color(), QColor(120, 120, 120));  // 204 at an opacity of 150
    item.highlight_itself(Qt::yellow);
    QCOMPARE(color(), QColor(Qt::yellow));
    item.dis_high_light_itself();
    QCOMPARE(color(), QColor(Qt::black));
  }

  void opens_from_the_bottom() {
    CanvasPixmapItem item("", "logo", plain_picture(2, 4));
    item.effect.paint_method = true;
    for (int height = 0; height <= 4; ++height) {
      item.effect.current_height = height;
      const QImage image = painted(item);
      for (int y = 0; y < 4; ++y) QCOMPARE(image.pixelColor(1, y) == Qt::white, y >= 4 - height);
    }
  }

  void inverts_colours() {
    QImage image(2, 1, QImage::Format_ARGB32);
    image.setPixelColor(0, 0, {10, 20, 30});
    image.setPixelColor(1, 0, Qt::transparent);
    const QImage inverted = CanvasPixmapItem::invert_colors(QPixmap::fromImage(image)).toImage();
    QCOMPARE(inverted.pixelColor(0, 0), QColor(245, 235, 225));
    QCOMPARE(inverted.pixelColor(1, 0), QColor(255, 255, 255));
  }

  void a_line_knows_its_items() {
    TestCanvas canvas("a = 1\nname = logo.width\n");
    const LinePtr line = canvas.line(2);
    auto* picture = new CanvasPixmapItem("/pics/logo.png", {}, plain_picture(30, 20));
    std::vector<CanvasItemPtr> items;
    items.emplace_back(new CanvasPixmapItem("", "name = "));
    items.emplace_back(picture);
    items.emplace_back(new CanvasPixmapItem("", ".width"));
    canvas.scene().line_items().set_items(line, std::move(items));
    QCOMPARE(picture->get_pos_of_self(), std::pair(QString("name = logo.width"), 7));
    QCOMPARE(picture->get_pos_of_self(canvas.line(1)), std::pair(QString("a = 1"), 5));
    QCOMPARE(picture->rectcategory(), (QList{0, 0, 0, 0, 0, 1, 1}));

    picture->setPos(12, 0.5);
    const ItemProperties expected{{"type", "1"},
                                  {"x", "12.0"},
                                  {"y", "0.5"},
                                  {"width", "30"},
                                  {"height", "20"},
                                  {"represent", "logo"},
                                  {"url", "/pics/logo.png"},
                                  {"rectcategory", "[0, 0, 0, 0, 0, 1, 1]"}};
    QCOMPARE(picture->output_property(), expected);
  }
};

const AddTest<PictureItemsTest> add("picture_items_test");
#include "picture_items_test.moc"
