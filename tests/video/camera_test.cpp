#include "video/camera.h"

#include "test_registry.h"

class CameraTest : public QObject {
  Q_OBJECT
 private slots:
  void the_camera_shakes_within_the_picture() {
    const PictureSizes large{{2400, 1350}, {1920, 1080}};
    const PictureSizes exact{{1920, 1080}, {1920, 1080}};
    struct {
      QPoint start_pos;
      double time;
      PictureSizes sizes;
      QPoint corner;
    } const cases[] = {{{0, 135}, 1.5, large, {1, 132}},
                       {{480, 135}, 1.5, large, {480, 132}},
                       {{100, 135}, 0, large, {100, 140}},
                       {{0, 0}, 1.5, exact, {0, 0}}};
    const RenderJobParams params{.shake_amplitude = 10, .shake_frequency = 2};
    for (const auto& [start_pos, time, sizes, corner] : cases)
      QCOMPARE(shaken_corner({.start_pos = start_pos}, time, params, sizes), corner);
  }

  void the_camera_pans_from_place_to_place() {
    const PictureSizes sizes{{2400, 1350}, {1920, 1080}};
    struct {
      QPoint start, end;
      QList<QPoint> corners;
    } const cases[] = {
        {{0, 135}, {480, 135}, {{0, 135}, {120, 135}, {240, 135}, {360, 135}, {480, 135}}},
        {{480, 135}, {0, 140}, {{480, 135}, {320, 136}, {160, 138}, {0, 140}}},
        {{480, 135}, {0, 135}, {{480, 135}}}};
    for (const auto& [start, end, corners] : cases)
      for (int i = 0; i < corners.size(); ++i)
        QCOMPARE(panned_corner(start, end, i, corners.size(), sizes), corners[i]);
  }
};

const AddTest<CameraTest> add("camera_test");
#include "camera_test.moc"
