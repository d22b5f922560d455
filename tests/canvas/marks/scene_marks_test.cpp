#include "canvas/marks/scene_marks.h"

#include "canvas/drawing/canvas_colors.h"
#include "canvas/items/code_line_item.h"
#include "canvas/listening_canvas.h"
#include "test_registry.h"

namespace {

const QString code =
    "def total(first, second):\n    both = first\n    both += second\n    return both\n";

// Twice as large, so that thin lines have pixels of their own colour.
QImage picture_of(CanvasScene& scene, const QRectF& part) {
  QImage image(part.size().toSize() * 2, QImage::Format_RGB32);
  QPainter painter(&image);
  scene.render(&painter, image.rect(), part);
  return image;
}

// With the room right of it.
QImage picture_of(TestCanvas& canvas, int line) {
  return picture_of(canvas.scene(), row_of(*canvas.line(line)).adjusted(0, 0, 200, 0));
}

bool has_color(const QImage& image, QRgb color) {
  for (int y = 0; y < image.height(); ++y) {
    const auto* pixels = reinterpret_cast<const QRgb*>(image.constScanLine(y));
    if (std::find(pixels, pixels + image.width(), color) != pixels + image.width()) return true;
  }
  return false;
}

struct Mark {
  const char* name;
  QRgb color;
  std::function<void(CanvasScene& scene, const LinePtr& line)> set;
};
const Mark marks[] = {
    {"current line", accent_color, [](auto& scene, auto& line) { scene.posline = line; }},
    {"selected line", selected_edge_color,
     [](auto& scene, auto& line) { scene.selection().selected_item_lines = {line}; }},
    {"line jumped to", match_color,
     [](auto& scene, auto& line) { scene.navigation().matched_item_need_show = line; }},
    {"paused line", match_color,
     [](auto& scene, auto& line) { scene.breakpoints().pause_line = line; }},
    {"breakpoint", breakpoint_color,
     [](auto& scene, auto& line) { scene.breakpoints().breakpoint_lines = {line}; }},
    {"trace stop", note_color,
     [](auto& scene, auto& line) { scene.traced_lines().trace_stop_lines = {line}; }},
    {"executed line", executed_color,
     [](auto& scene, auto& line) {
       scene.traced_lines().executed_lines = {{line, line->source()}};
     }},
    {"error", danger_color, [](auto&, auto& line) { record_of(*line).err_info = {"wrong"}; }},
    {"tip", note_color, [](auto&, auto& line) { record_of(*line).tip_info = {"better"}; }},
    {"marked text", 0xffffffff,
     [](auto& scene, auto& line) {
       scene.highlighted_text().mark({line, 0}, {line, 4});
     }},
    {"match", match_color,
     [](auto& scene, auto& line) {
       scene.search().search_text(line->text_find().toString());
       scene.search().draw_searched_lines_flag = true;
     }},
    {"current match", accent_color,
     [](auto& scene, auto& line) {
       scene.search().search_text(line->text_find().toString());
       scene.search().current_match = 0;
       scene.search().draw_searched_lines_flag = true;
     }},
    {"same word", same_word_color,
     [](auto& scene, auto& line) {
       scene.search().searched_item_lines_info_at_press = {{line, 0, 4}};
     }},
    {"line to be replaced", old_line_color,
     [](auto& scene, auto& line) {
       scene.compare().compare_clipboard_contents(
           scene.document().text().remove(line->source() + '\n'));
     }},
    {"suggestion", muted_text_color,
     [](auto& scene, auto& line) {
       scene.edit().activeTextItem = scene.line_items().first_code_item(line);
       scene.edit().in_edit_text_item = scene.edit().activeTextItem;
       scene.send_message_to_super_from_item(*scene.item_in_edit());
       scene.suggestion().show_completion_of_supermaven(" + 1");
     }},
    {"voice cursor", accent_color,
     [](auto& scene, auto& line) {
       scene.edit().in_edit_text_item =
           scene.line_items().first_code_item(line);  // without the keyboard
       scene.edit().now_cursor_info = {line, 2};
     }},
    {"fixed cursor", note_color,
     [](auto& scene, auto& line) {
       scene.edit().fix_cursor_info = {line, 99};
       scene.edit().show_guding_line = true;
     }},
};

}  // namespace

class SceneMarksTest : public QObject {
  Q_OBJECT
 private slots:
  void each_mark_shows_in_the_row_of_its_line_alone() {
    for (const Mark& mark : marks) {
      TestCanvas canvas(code);
      QList<QImage> before;
      for (int i = 1; i <= 4; ++i) before += picture_of(canvas, i);
      mark.set(canvas.scene(), canvas.line(3));
      for (int i = 1; i <= 4; ++i) {
        const QImage now = picture_of(canvas, i);
        QVERIFY2((now != before[i - 1]) == (i == 3), mark.name);
        if (i == 3) QVERIFY2(has_color(now, mark.color), mark.name);
      }
    }
  }

  void the_name_of_the_file_is_no_match() {
    TestCanvas canvas;
    canvas.scene().pyfile_path = "/tides.py";
    canvas.scene().create_canvas_scene_content_from_py("tides = 1\n");
    canvas.scene().search().search_text("tides");
    canvas.scene().search().draw_searched_lines_flag = true;
    const LinePtr name = canvas.scene().document().structure_house()->name_line();
    QVERIFY(has_color(picture_of(canvas, 1), match_color));
    QVERIFY(!has_color(picture_of(canvas.scene(), row_of(*name)), match_color));
  }

  void errors_show_in_marked_text() {
    TestCanvas canvas(code);
    const LinePtr line = canvas.line(3);
    record_of(*line).err_info = {"wrong"};
    const auto end_of_row = [&] {
      const QRectF row = row_of(*line);
      return picture_of(canvas.scene(), {line->left() + 2, row.bottom() - 2, 10, 2});
    };
    const QImage unmarked = end_of_row();
    canvas.scene().highlighted_text().mark({line, 0}, {line, 4});
    QVERIFY(has_color(end_of_row(), danger_color));
    QCOMPARE(end_of_row(), unmarked);
  }

  void a_part_is_painted_like_the_whole() {
    TestCanvas canvas(code);
    CanvasScene& scene = canvas.scene();
    for (const Mark& mark : marks) mark.set(scene, canvas.line(2));
    scene.selection().selected_item_lines = {canvas.line(4), canvas.line(3)};
    const QRectF all(0, 0, 600, 300);
    const QImage whole = picture_of(scene, all);
    for (int y = 0; y < all.height(); y += 5) {
      const QRectF strip(0, y, all.width(), 5);
      QCOMPARE(picture_of(scene, strip), whole.copy(0, 2 * y, whole.width(), 10));
    }
  }

  void a_long_line_is_marked_like_a_short_one() {
    const auto picture_of_beginning = [](int count) {
      TestCanvas canvas("x = '" + QString("tide\tsea 波, '🙂'\ttide, ").repeated(count) + "'\n");
      canvas.scene().search().search_text("tide");
      canvas.scene().search().draw_searched_lines_flag = true;
      return picture_of(canvas.scene(), QRectF(0, 0, 5000, 100));
    };
    QCOMPARE(picture_of_beginning(100), picture_of_beginning(40));
  }

  void a_part_of_a_very_long_line_is_marked_like_the_whole() {
    TestCanvas canvas("x = '" + QString("tide, sea 波, '🙂' tide, ").repeated(600) + "'\n");
    CanvasScene& scene = canvas.scene();
    scene.search().search_text("tide");
    scene.search().draw_searched_lines_flag = true;
    const QImage whole = picture_of(scene, {50'000, 60, 400, 30});
    QVERIFY(has_color(whole, match_color));
    for (int x = 0; x < 400; x += 5)
      QCOMPARE(picture_of(scene, {50'000.0 + x, 60, 5, 30}), whole.copy(2 * x, 0, 10, 60));
  }

  void marks_behind_the_end_of_a_long_line_are_not_painted() {
    TestCanvas canvas("tide\n" + QString("tide, ").repeated(300) + '\n');
    CanvasScene& scene = canvas.scene();
    scene.edit().enter({canvas.line(1), 0});
    QTRY_COMPARE(scene.search().searched_item_lines_info_at_press.size(), 300);
    scene.document().set_text(canvas.line(2), QString("tide, ").repeated(200));
    scene.changed_layer_lists_check_subitems_and_boundary();
    picture_of(scene, scene.sceneRect());
  }

  void marks_of_lines_that_have_left_the_canvas_are_not_painted() {
    const QRectF all(0, 0, 600, 300);
    const auto picture_without_function = [&all](bool is_marked) {
      TestCanvas canvas(code + "total(1, 2)\n");
      CanvasScene& scene = canvas.scene();
      if (is_marked) {
        for (const Mark& mark : marks) mark.set(scene, canvas.line(3));
      }
      const LinePtr header = canvas.line(1);  // as an undo step would keep it
      scene.document().take_line(header);
      scene.changed_layer_lists_check_subitems_and_boundary();
      return picture_of(scene, all);
    };
    QCOMPARE(picture_without_function(true), picture_without_function(false));
  }

  void spoken_numbers_find_the_lines_in_sight() {
    ListeningCanvas canvas(QString("x = 1\n\n").repeated(60));
    canvas.widget.resize(600, 3000);
    canvas.widget.show();
    canvas.scene().update_view_blank_when_move();
    // The commands look a number up at this place.
    const auto place_of = [](int number) {
      for (const int ten : {60, 50, 40, 30, 20}) {
        if (number > ten) return number - 10 - ten / 10;
      }
      return number - 1;
    };
    const std::pair<int, int> lines_with_text[] = {{1, 1},   {9, 9},   {21, 10}, {29, 18},
                                                   {41, 19}, {49, 27}, {51, 28}, {54, 31},
                                                   {56, 32}, {59, 35}, {61, 36}, {70, 45}};
    for (const auto& [number, line] : lines_with_text)
      QCOMPARE(canvas.lines.value(place_of(number)), canvas.line(2 * line - 1));
    for (const int command : {31, 39, 55, 71})
      QCOMPARE(canvas.lines.value(place_of(command)), nullptr);

    using enum VoiceInput::Numbered;
    const QImage labelled = picture_of(canvas, 1);
    for (const auto& [numbers, are_shown] :
         {std::pair(Lines, true), std::pair(Folders, false), std::pair(Nothing, false)}) {
      canvas.numbers = numbers;
      QCOMPARE(picture_of(canvas, 1) == labelled, are_shown);
    }
    canvas.numbers = Lines;
    canvas.lines.clear();  // as when another canvas has told its own
    QVERIFY(picture_of(canvas, 1) != labelled);

    for (int i = 0; i < 20; ++i) canvas.view().voice_fangda(false);
    QVERIFY(canvas.lines.isEmpty());  // whose text can't be read any more
  }

  void the_number_of_the_current_line_is_amber() {
    ListeningCanvas canvas(code + "total(1, 2)\n");
    CanvasScene& scene = canvas.scene();
    canvas.widget.show();
    scene.update_view_blank_when_move();
    const auto has_amber_number = [&](const LinePtr& line) {
      return has_color(picture_of(scene, QRectF(line->right() + 8, line->top() + 2, 24, line->h)),
                       accent_color);
    };
    const LinePtr header = canvas.line(1);
    for (const LinePtr& chosen : {header, header->house()->name_line()}) {
      scene.set_posline(chosen);
      QVERIFY(has_amber_number(header));
      QVERIFY(!has_amber_number(canvas.line(5)));
    }
    scene.edit().enter({canvas.line(5), 0});
    QVERIFY(has_amber_number(canvas.line(5)));
    QVERIFY(!has_amber_number(header));
  }

  void a_line_in_the_voice_field_keeps_a_mark() {
    ListeningCanvas canvas(code);
    const LinePtr header = canvas.line(1);
    const auto is_marked = [&canvas](const LinePtr& line) {
      return has_color(picture_of(canvas.scene(), row_of(*line)), strong_text_color);
    };
    canvas.fetched = canvas.line(3);
    QVERIFY(is_marked(canvas.line(3)));
    QVERIFY(!is_marked(canvas.line(2)) && !is_marked(header));
    for (const LinePtr& fetched : {header, header->house()->name_line()}) {
      canvas.fetched = fetched;
      QVERIFY(is_marked(header) && is_marked(header->house()->name_line()));
      QVERIFY(!is_marked(canvas.line(3)));
    }
  }
};

const AddTest<SceneMarksTest> add("scene_marks_test");
#include "scene_marks_test.moc"
