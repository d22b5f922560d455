/*
 * Checks how subtitles are wrapped, placed, animated and drawn. Wrapping and placing are compared
 * with tables of exact results, while drawing is judged by the pixels of small frames. Most
 * drawing tests start from white_on_red() and paint through drawn(), which puts a red box with
 * white letters on a blue frame. ink_of() then measures the letters alone. The fonts come from
 * fixed system paths, so these must be installed for the tests to pass.
 */
#include "video/subtitle_overlay.h"

#include <QFontInfo>
#include <QPainter>
#include <QTemporaryDir>

#include "test_registry.h"

namespace {

const QString bold_font = "/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf";
const QString chinese_font = "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc";

// The box stands still and is opaque unless a test changes that. The line of dialogue names Ann,
// so that she is the first speaker, whose position the tests set.
RenderJobParams white_on_red() {
  RenderJobParams params;
  params.subtitle_animation = SubtitleAnimation::None;
  params.bg_color = Qt::red;
  params.dialogue_data = {{"Ann", ""}};
  return params;
}

// The subtitle lasts 2 seconds. The default time of 1 is its middle, when an animation has
// finished coming and has not begun to go.
QImage drawn(const QString& text, const RenderJobParams& params, QSize size, double time = 1) {
  QImage frame(size, QImage::Format_RGB888);
  frame.fill(Qt::blue);
  const SubtitleFont font(params.font_path, params.font_size);
  SubtitleOverlay({"Ann", text}, 2, params, font, size).render_subtitle_frame(frame, time);
  return frame;
}

// How much white there is, in pixels: what a letter covers, wherever it stands.
double ink_of(const QImage& picture) {
  // Green is 0 in the red box and the blue frame but 255 in white, so a pixel half covered by a
  // letter adds about a half.
  double sum = 0;
  for (int y = 0; y < picture.height(); ++y)
    for (int x = 0; x < picture.width(); ++x) sum += qGreen(picture.pixel(x, y));
  return sum / 255;
}

// A font that no system has: a known one under another name.
void write_unknown_font(const QString& path) {
  QFile known(bold_font);
  QVERIFY(known.open(QIODevice::ReadOnly));
  QByteArray content = known.readAll();
  // The name is stored both in single bytes and in UTF-16, so both forms are replaced. The new
  // name is as long as the old one, because the tables of a font are found by their offsets. The
  // explicit 8 is needed, since the zero bytes would otherwise end the strings.
  content.replace("Deja", "Unkn")
      .replace(QByteArray("\0D\0e\0j\0a", 8), QByteArray("\0U\0n\0k\0n", 8));
  QFile file(path);
  QVERIFY(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
}

}  // namespace

class SubtitleOverlayTest : public QObject {
  Q_OBJECT
 private slots:
  void a_text_is_wrapped_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<int>("max_letters");
    QTest::addColumn<QStringList>("lines");
    QTest::newRow("words") << " one two\tthree\n" << 8 << QStringList{"one two", "three"};
    QTest::newRow("just fits") << "ab cd ef" << 5 << QStringList{"ab cd", "ef"};
    // A line may end after a hyphen inside a word: "a well-" has 7 letters, while "known fact"
    // would have 10.
    QTest::newRow("hyphen") << "a well-known fact" << 8 << QStringList{"a well-", "known", "fact"};
    // "from 10 -" has just 9 letters and would fit, but a minus must stay with its number.
    QTest::newRow("minus") << "from 10 -5" << 9 << QStringList{"from 10", "-5"};
    // A word longer than a line doesn't move to a new one. It first fills the room that is left,
    // here with "cd".
    QTest::newRow("long word") << "ab cdefghijkl" << 5 << QStringList{"ab cd", "efghi", "jkl"};
    QTest::newRow("Chinese") << "今天我们学习" << 4 << QStringList{"今天我们", "学习"};
    // A letter is what a reader sees as one. The hand with its skin tone, the family and the flag
    // count as three, though each consists of several code points.
    QTest::newRow("emoji") << "👍🏽👨‍👩‍👧🇨🇳" << 2
                           << QStringList{"👍🏽👨‍👩‍👧", "🇨🇳"};
    QTest::newRow("accents") << "e\u0301e\u0301e\u0301" << 1
                             << QStringList{"e\u0301", "e\u0301", "e\u0301"};
    // The limit of 100 letters doesn't matter here, only the width: a third W still fits and a
    // fourth doesn't, so the long word is cut after its first W.
    QTest::newRow("too wide") << "a WW WWWW b" << 100 << QStringList{"a WW W", "WWW b"};
    QTest::newRow("blanks") << " \t " << 5 << QStringList();
  }

  void a_text_is_wrapped() {
    QFETCH(QString, text);
    QFETCH(int, max_letters);
    // Stands in for measuring with a font: more than three W are too wide.
    const auto fits = [](const QString& line) { return line.count('W') <= 3; };
    QTEST(wrap_words(text, max_letters, fits), "lines");
  }

  void a_box_comes_and_goes_data() {
    QTest::addColumn<SubtitleAnimation>("animation");
    QTest::addColumn<double>("time");
    QTest::addColumn<double>("v_pos");
    QTest::addColumn<QRect>("box");
    QTest::addColumn<int>("alpha");
    using enum SubtitleAnimation;
    // The box keeps 20 pixels free on each side, so its width is 1920 - 40 = 1880. The vertical
    // position is that of its centre: 0.85 * 1080 - 145 / 2 = 845.5, cut to 845.
    QTest::newRow("rests") << None << 0.0 << 0.85 << QRect(20, 845, 1880, 145) << 255;
    QTest::newRow("middle") << None << 0.0 << 0.5 << QRect(20, 467, 1880, 145) << 255;
    // Centred at 1080, the box would reach below the frame, so it is moved up to 1080 - 145 = 935.
    // The next row is the same at the top.
    QTest::newRow("bottom") << None << 0.0 << 1.0 << QRect(20, 935, 1880, 145) << 255;
    QTest::newRow("top") << None << 0.0 << 0.0 << QRect(20, 0, 1880, 145) << 255;
    QTest::newRow("zoom 0") << Zoom << 0.0 << 0.5 << QRect(866, 467, 188, 14) << 255;
    // Coming and going take 0.3 seconds each, and the size grows from a tenth to the whole. At 0.1
    // it is 0.1 + 0.9 / 3 = 0.4, which gives 752 by 58. The box stays centred sideways and keeps
    // its top edge at 467.
    QTest::newRow("zoom 0.1") << Zoom << 0.1 << 0.5 << QRect(584, 467, 752, 58) << 255;
    QTest::newRow("zoom 0.15") << Zoom << 0.15 << 0.5 << QRect(443, 467, 1034, 79) << 255;
    QTest::newRow("zoom 1") << Zoom << 1.0 << 0.5 << QRect(20, 467, 1880, 145) << 255;
    QTest::newRow("zoom 1.9") << Zoom << 1.9 << 0.5 << QRect(584, 467, 752, 58) << 255;
    QTest::newRow("slide 0") << SlideIn << 0.0 << 0.5 << QRect(20, 612, 1880, 145) << 255;
    // The box comes from its own height below its place. A third of the way in, two thirds of 145
    // are left, cut to 96, so it stands at 467 + 96 = 563. It leaves upwards, at 467 - 96 = 371.
    QTest::newRow("slide 0.1") << SlideIn << 0.1 << 0.5 << QRect(20, 563, 1880, 145) << 255;
    QTest::newRow("slide 1") << SlideIn << 1.0 << 0.5 << QRect(20, 467, 1880, 145) << 255;
    QTest::newRow("slide 1.9") << SlideIn << 1.9 << 0.5 << QRect(20, 371, 1880, 145) << 255;
    QTest::newRow("fade 0") << FadeInOut << 0.0 << 0.5 << QRect(20, 467, 1880, 145) << 0;
    // Opacity rises evenly over the 0.3 seconds: 255 / 3 = 85 at a third, and the same again 0.1
    // seconds before the end.
    QTest::newRow("fade 0.1") << FadeInOut << 0.1 << 0.5 << QRect(20, 467, 1880, 145) << 85;
    QTest::newRow("fade 0.15") << FadeInOut << 0.15 << 0.5 << QRect(20, 467, 1880, 145) << 127;
    QTest::newRow("fade 1.9") << FadeInOut << 1.9 << 0.5 << QRect(20, 467, 1880, 145) << 85;
  }

  void a_box_comes_and_goes() {
    QFETCH(SubtitleAnimation, animation);
    QFETCH(double, time);
    QFETCH(double, v_pos);
    const SubtitleMoment moment =
        subtitle_moment(animation, time, 2.0, {0.5, v_pos}, {1920, 1080}, 145);
    QTEST(moment.box, "box");
    QTEST(moment.alpha, "alpha");
  }

  void every_letter_stands_in_the_box_data() {
    QTest::addColumn<QString>("font_path");
    QTest::addColumn<int>("font_size");
    QTest::addColumn<QString>("text");
    const QString open_sans = "/usr/share/fonts/truetype/open-sans/OpenSans-Regular.ttf";
    QTest::newRow("accent") << bold_font << 40 << "Ågj";
    QTest::newRow("several fonts") << bold_font << 150 << "Ågj 大字";
    QTest::newRow("room above the letters") << open_sans << 200 << "Tg";
    // 60 letters of 40 pixels need about 2400 pixels in a row, more than the frame of 1000, so
    // they must be wrapped without losing one.
    QTest::newRow("wide Chinese") << chinese_font << 40 << QString(60, QChar(u'字'));
    QTest::newRow("wide letters") << bold_font << 40 << QString(60, 'W');
    QTest::newRow("program's font") << "" << 60 << "jÅ 😀 jÅg";
  }

  void every_letter_stands_in_the_box() {
    QFETCH(QString, font_path);
    QFETCH(int, font_size);
    QFETCH(QString, text);
    // The same text is painted in one line on a picture large enough to cut nothing. If the
    // subtitle shows all of every letter, both have the same amount of white, however the lines
    // are broken.
    QImage whole(5000, 500, QImage::Format_RGB888);
    whole.fill(Qt::red);
    {
      // The painter has its own scope because it must be finished before the picture is read.
      QPainter painter(&whole);
      painter.setFont(SubtitleFont(font_path, font_size).font());
      painter.setPen(Qt::white);
      painter.drawText(100, 300, text);
    }
    RenderJobParams params = white_on_red();
    params.font_path = font_path;
    params.font_size = font_size;
    for (const double h_pos : {0.0, 0.5, 1.0}) {
      params.subtitle_positions.first_speaker = {h_pos, 0.5};
      const double part = ink_of(drawn(text, params, {1000, 900})) / ink_of(whole);
      // A difference of 0.3 percent is allowed, for letters may fall differently on the pixels.
      QVERIFY2(qAbs(part - 1) < 0.003, qPrintable(QString::number(part)));
    }
  }

  void a_long_text_can_be_read_from_its_start() {
    RenderJobParams params = white_on_red();
    params.max_line_chars = 3;
    // Three letters a line make 100 lines, far more than 180 rows can show. The box must then take
    // the whole height, with letters near its top and its bottom.
    const QImage frame = drawn(QString(300, 'W'), params, {320, 180});
    QCOMPARE(frame.pixelColor(20, 0), QColor(Qt::red));
    QCOMPARE(frame.pixelColor(20, 179), QColor(Qt::red));
    QVERIFY(ink_of(frame.copy(0, 0, 320, 40)) > 0);
    QVERIFY(ink_of(frame.copy(0, 140, 320, 40)) > 0);
  }

  void a_frame_without_room_has_no_subtitle() {
    RenderJobParams params = white_on_red();
    using enum SubtitleAnimation;
    for (const SubtitleAnimation animation : {None, Zoom, SlideIn, FadeInOut}) {
      params.subtitle_animation = animation;
      // With 20 pixels free on each side, a width of 40 leaves nothing for the box and the frame
      // must stay blue. A width of 42 leaves two pixels, and there it only matters that drawing
      // gets through.
      for (const QSize size : {QSize(2, 2), QSize(30, 20), QSize(40, 40), QSize(42, 2)}) {
        for (const double time : {0.0, 0.1, 1.0, 1.99}) {
          const QImage frame = drawn("Hello 你好", params, size, time);
          if (size.width() <= 40) QCOMPARE(frame.pixelColor(1, 1), QColor(Qt::blue));
        }
      }
    }
  }

  // The encoder takes frames without gaps between their rows.
  void a_frame_is_drawn_in_its_own_memory() {
    // A row takes 101 * 3 = 303 bytes. An image that owns its memory pads this to 304, so the two
    // layouts differ and a wrong row length would show.
    const QSize size(101, 90);
    const RenderJobParams params = white_on_red();
    QByteArray pixels(size.width() * size.height() * 3, '\0');
    QImage frame(reinterpret_cast<uchar*>(pixels.data()), size.width(), size.height(),
                 size.width() * 3, QImage::Format_RGB888);
    frame.fill(Qt::blue);
    const SubtitleFont font(params.font_path, params.font_size);
    SubtitleOverlay({"Ann", "Hi"}, 2, params, font, size).render_subtitle_frame(frame, 1);
    // The image must not have moved to memory of its own, or the caller's buffer would miss the
    // subtitle.
    QCOMPARE(frame.constBits(), reinterpret_cast<const uchar*>(pixels.constData()));
    QCOMPARE(frame, drawn("Hi", params, size));
    QVERIFY(ink_of(frame) > 0);
  }

  void a_zoomed_box_has_no_dark_fringes() {
    RenderJobParams params = white_on_red();
    params.subtitle_animation = SubtitleAnimation::Zoom;
    // White on white must stay white. If scaling mixed in the black of fully transparent pixels,
    // the edges would turn grey. At 0.2 seconds the box has 0.7 of its size, so it really is
    // scaled, and 252 leaves room for rounding.
    params.bg_color = QColor(255, 255, 255, 60);
    QImage frame(400, 300, QImage::Format_RGB888);
    frame.fill(Qt::white);
    const SubtitleFont font(params.font_path, params.font_size);
    SubtitleOverlay({"Ann", "Hello"}, 2, params, font, frame.size())
        .render_subtitle_frame(frame, 0.2);
    for (int y = 0; y < 300; ++y)
      for (int x = 0; x < 400; ++x) QVERIFY(qGreen(frame.pixel(x, y)) >= 252);
  }

  void a_font_comes_from_its_file() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("font.ttf");
    write_unknown_font(path);
    const QString program_font = QFontInfo(QFont()).family();
    // The second round loads the file again after the font of the first is gone, as a second job
    // would.
    for (int job = 0; job < 2; ++job) {
      const QFontInfo font(SubtitleFont(path, 40).font());
      QCOMPARE(font.family(), "UnknVu Sans");
      QCOMPARE(font.styleName(), "Bold");
      QCOMPARE(font.pixelSize(), 40);
    }
    QCOMPARE(QFontInfo(SubtitleFont(bold_font, 40).font()).styleName(), "Bold");
    QCOMPARE(QFontInfo(SubtitleFont(chinese_font, 40).font()).family(), "WenQuanYi Micro Hei");

    QFile broken(folder.filePath("broken.ttf"));
    // The file stays open, so it must be flushed before the font is read from it.
    QVERIFY(broken.open(QIODevice::WriteOnly) && broken.write("no font") > 0 && broken.flush());
    // A broken file, a missing one and no path at all fall back to the program's font, but in the
    // size that was asked for.
    for (const QString& file : {broken.fileName(), folder.filePath("missing.ttf"), QString()}) {
      const QFontInfo font(SubtitleFont(file, 33).font());
      QCOMPARE(font.family(), program_font);
      QCOMPARE(font.pixelSize(), 33);
    }
  }

  void several_scenes_are_drawn_at_a_time() {
    RenderJobParams params = white_on_red();
    params.subtitle_animation = SubtitleAnimation::Zoom;
    const QSize size(640, 360);
    const QImage expected = drawn("Hello 你好 😀", params, size, 0.2);
    const SubtitleFont font(params.font_path, params.font_size);
    // The threads only count the frames that match. The number is judged after they have ended: 3
    // threads and this one draw 20 frames each, which makes 80.
    std::atomic<int> equal_count = 0;
    const auto draw = [&] {
      for (int i = 0; i < 20; ++i) {
        QImage frame(size, QImage::Format_RGB888);
        frame.fill(Qt::blue);
        SubtitleOverlay({"Ann", "Hello 你好 😀"}, 2, params, font, size)
            .render_subtitle_frame(frame, 0.2);
        equal_count += frame == expected;
      }
    };
    std::vector<std::unique_ptr<QThread>> threads;
    for (int i = 0; i < 3; ++i) threads.emplace_back(QThread::create(draw))->start();
    draw();  // as the window does
    // The threads use the font, the expected picture and the counter of this method, so they must
    // end before it does.
    for (const auto& thread : threads) thread->wait();
    QCOMPARE(equal_count.load(), 80);
  }
};

const AddTest<SubtitleOverlayTest> add("subtitle_overlay_test");
#include "subtitle_overlay_test.moc"
