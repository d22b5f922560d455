#include <QRandomGenerator>
#include <QScreen>
#include <QScrollBar>

#include "base/files.h"
#include "canvas/listening_canvas.h"
#include "canvas/search/scene_search_bar.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

// A user who clicks, scrolls, zooms and edits without a plan.
class RandomUser {
 public:
  RandomUser(TestCanvas& canvas, quint32 seed) : canvas_(canvas), random_(seed) {}

  QString act() {
    switch (random_.bounded(18)) {
      case 0: {
        SceneView& view = any_view();
        const QPoint place(random_.bounded(view.width()), random_.bounded(view.height()));
        static constexpr Qt::KeyboardModifiers held[] = {
            {}, {}, Qt::ShiftModifier, Qt::ControlModifier};
        const Qt::KeyboardModifiers modifiers = held[random_.bounded(int(std::size(held)))];
        QTest::mouseClick(view.viewport(), Qt::LeftButton, modifiers, place);
        return modifiers ? "select" : "click";
      }
      case 1:
        move(*any_view().verticalScrollBar());
        return "scroll";
      case 2:
        move(*any_view().horizontalScrollBar());
        return "scroll sideways";
      case 3:
        view().keep_mouse_pos_fangda(QPointF(200, 300), 0.1, random_.bounded(2));
        return "zoom";
      case 4:
        edit();
        return "edit";
      case 5:
        mark();
        return "mark";
      case 6:
        arrange();
        return "arrange";
      case 7:
        canvas_.widget.resize(random_.bounded(300, 900), random_.bounded(200, 700));
        return "resize";
      case 8:
        canvas_.widget.search_bar().open_singal_scene_text_search();
        return "search";
      case 9:
        suggest();
        return "suggest";
      default:
        return press_key();
    }
  }

 private:
  CanvasView& view() { return canvas_.view(); }
  SceneView& any_view() {
    const QList<QGraphicsView*> views = canvas_.scene().views();
    return static_cast<SceneView&>(*views[random_.bounded(int(views.size()))]);
  }

  QString press_key() {
    static const QKeySequence keys[] = {Qt::Key_Right,
                                        Qt::Key_End,
                                        Qt::Key_Down,
                                        Qt::Key_Return,
                                        Qt::Key_Return,
                                        Qt::Key_Backspace,
                                        Qt::Key_Backspace,
                                        Qt::Key_Delete,
                                        Qt::Key_Tab,
                                        Qt::Key_X,
                                        Qt::Key_Colon,
                                        Qt::Key_Space,
                                        Qt::Key_Escape,
                                        QKeySequence(Qt::CTRL | Qt::Key_Z),
                                        QKeySequence(Qt::CTRL | Qt::SHIFT | Qt::Key_Z),
                                        QKeySequence(Qt::SHIFT | Qt::Key_Down)};
    const QKeySequence& key = keys[random_.bounded(int(std::size(keys)))];
    QTest::keySequence(any_view().window()->focusWidget(), key);
    return key.toString();
  }

  void mark() {
    CanvasScene& scene = canvas_.scene();
    scene.set_posline(canvas_.line(random_.bounded(1, 40)));
    switch (random_.bounded(5)) {
      case 0:
        return scene.breakpoints().set_breakpoint();
      case 1:
        return scene.breakpoints().cancel_breakpoint();
      case 2:
        return scene.traced_lines().add_trace_stop_line();
      case 3:
        return scene.traced_lines().set_executed_linenos({1, 2, 3, random_.bounded(1, 40)});
      default:
        scene.breakpoints().show_pause(random_.bounded(1, 40));
    }
  }

  void arrange() {
    CanvasScene& scene = canvas_.scene();
    scene.set_posline(canvas_.line(random_.bounded(1, 40)));
    random_.bounded(2) ? scene.columns().recreate_column_group_from_line(scene.posline)
                       : scene.columns().show_as_single_column_group_for_poshouse();
  }

  void suggest() {
    static const QString answer =
        "x, 新)\n    x = [\n\t\ty for y in x\n    ]\nfor long_name in x: pass";
    if (canvas_.scene().suggestion().is_shown() && random_.bounded(2))
      canvas_.scene().suggestion().hide();
    else if (canvas_.scene().item_in_edit())
      canvas_.suggest(answer.first(random_.bounded(int(answer.size()))));
  }

  void move(QScrollBar& bar) { bar.setValue(bar.value() + random_.bounded(-300, 300)); }

  void edit() {
    CanvasDocument& document = canvas_.scene().document();
    const QList<CodeLine*> seen =
        lines_in(*document.canvas_whole_grid(), view().visible_scene_rect());
    if (seen.isEmpty()) return;
    const LinePtr line =
        canvas_.line(seen[random_.bounded(int(seen.size()))]->codelineno_with_comment());
    if (!line) return;
    if (random_.bounded(2))
      document.set_text(line, line->text_find().toString() + " '''");
    else
      document.insert_line(line->codelineno_with_comment(),
                           std::make_shared<CodeLine>("    def 新(self): pass"));
    canvas_.scene().changed_layer_lists_check_subitems_and_boundary();
  }

  TestCanvas& canvas_;
  QRandomGenerator random_;
};

// How many pixels differ: letters visibly, and grounds by more than the rounding of a zoomed edge.
int difference(const QImage& a, const QImage& b) {
  if (a == b) return 0;
  int count = 0;
  for (int y = 0; y < a.height(); ++y) {
    for (int x = 1; x < a.width(); ++x) {
      const QRgb left = a.pixel(x, y);
      const QRgb right = b.pixel(x, y);
      const bool is_ground = left == a.pixel(x - 1, y) && right == b.pixel(x - 1, y);
      count += std::abs(qGreen(left) - qGreen(right)) > (is_ground ? 2 : 60);
    }
  }
  return count;
}

bool shows_whole_picture(QWidget& view) {
  QWidget& window = *view.window();
  const QRect place(view.mapTo(&window, QPoint()), view.size());
  const QPixmap seen = window.screen()->grabWindow(window.winId(), place.x(), place.y(),
                                                   place.width(), place.height());
  return difference(seen.toImage(), window.grab(place).toImage()) < 20;
}

}  // namespace

class CanvasRepaintTest : public QObject {
  Q_OBJECT
 private slots:
  void what_was_painted_bit_by_bit_equals_a_whole_picture_data() {
    QTest::addColumn<quint32>("seed");
    for (quint32 seed = 1; seed <= 12; ++seed) QTest::addRow("%u", seed) << seed;
    QTest::newRow("blanks typed before a header become indentation") << 346u;
  }

  void what_was_painted_bit_by_bit_equals_a_whole_picture() {
    QApplication::setCursorFlashTime(0);  // it could flash between the two pictures
    QFETCH(quint32, seed);
    const Result<QString> text = read_text(python_library() + "/dataclasses.py");
    QVERIFY(text.has_value());
    const QString short_houses =
        QString("def f(a):\n    b = a\n    return b\n\nx = f(1)\n").repeated(5);
    ListeningCanvas canvas(seed % 2 ? *text : short_houses);
    if (seed % 4 < 2) canvas.numbers = VoiceInput::Numbered::Nothing;
    canvas.host().state.always_show_lineno = true;
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    SceneView other_view(nullptr);
    if (seed % 3 == 0) {
      other_view.setScene(&canvas.scene());
      other_view.show();
      other_view.setFocus();
    }
    RandomUser user(canvas, seed);
    QStringList done;
    for (int step = 0; step < 60; ++step) {
      done += user.act();
      QCoreApplication::processEvents();
      const auto is_right = [&] {
        return shows_whole_picture(canvas.view()) &&
               (other_view.isHidden() || shows_whole_picture(other_view));
      };
      // After scrolling sideways a column of letters may stand a quarter of a pixel beside its
      // place.
      QVERIFY2(QTest::qWaitFor(is_right), qPrintable(done.join(", ")));
    }
  }

  void a_suggestion_leaves_nothing_behind_data() {
    QTest::addColumn<QKeySequence>("key");
    QTest::newRow("its next letter") << QKeySequence(Qt::Key_X);
    QTest::newRow("another letter") << QKeySequence(Qt::Key_Y);
    QTest::newRow("shorter line") << QKeySequence(Qt::Key_Backspace);
    QTest::newRow("new line") << QKeySequence(Qt::Key_Return);
    QTest::newRow("cursor in the line") << QKeySequence(Qt::Key_Left);
    QTest::newRow("cursor in another line") << QKeySequence(Qt::Key_Down);
    QTest::newRow("dropped") << QKeySequence(Qt::Key_Escape);
    QTest::newRow("change below") << QKeySequence();
  }

  void a_suggestion_leaves_nothing_behind() {
    QFETCH(QKeySequence, key);
    QApplication::setCursorFlashTime(0);
    ListeningCanvas canvas("def f(a):\n    b = a\n    return b\n\ndef g(a):\n    return a\n");
    canvas.numbers = VoiceInput::Numbered::Nothing;
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    SceneView other_view(nullptr);
    other_view.setScene(&canvas.scene());
    other_view.show();
    canvas.view().activateWindow();
    canvas.view().setFocus();
    canvas.scene().edit().enter({canvas.line(2), 5});
    canvas.suggest("xx = " + QString("long ").repeated(20) +
                   "\n    y = 1\n\nfor z in x:\n    pass");
    QVERIFY(canvas.scene().suggestion().is_shown());
    const auto is_right = [&] {
      return shows_whole_picture(canvas.view()) && shows_whole_picture(other_view);
    };
    QTRY_VERIFY(is_right());
    if (key.isEmpty()) {
      canvas.scene().document().set_text(canvas.line(3), "return [b, '''");
      canvas.scene().changed_layer_lists_check_subitems_and_boundary();
    } else {
      QTest::keySequence(&canvas.view(), key);
    }
    QTRY_VERIFY(is_right());
  }
};

const AddTest<CanvasRepaintTest> add("canvas_repaint_test");
#include "canvas_repaint_test.moc"
