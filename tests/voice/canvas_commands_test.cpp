/*
 * Checks the commands that act on marked text in the canvas. Each test builds a canvas from a few
 * lines of code, marks a range and passes a word to copy_shiqu(). The result is read from the
 * document, the clipboard, the search or the text sent to the AI area.
 */
#include "voice/canvas_commands.h"

#include <QClipboard>

#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

// Catches what is sent to the AI area. The text is appended, so sending it twice would show.
struct CanvasWithAi : TestCanvas {
  using TestCanvas::TestCanvas;
  QString asked;

 private:
  void add_lines_for_ai_scene(const QString& text) override { asked += text; }
};

}  // namespace

class CanvasCommandsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_word_acts_on_the_marked_text() {
    const QString text = "tide = 1\nif tide:\n    sea = tide\n";
    // Lines count from 1. The index leaves out the indentation, so {3, 6} in "    sea = tide"
    // stands before "tide".
    struct Place {
      int line;
      int index;
    };
    const struct {
      QString word;
      Place from, to;
      QString text;
      // A row that names no clipboard expects it to be unchanged.
      QString clipboard = "old";
    } cases[] = {{"del", {1, 0}, {1, 5}, "= 1\nif tide:\n    sea = tide\n"},
                 {"copy", {1, 0}, {1, 4}, text, "tide"},
                 {"cut", {1, 4}, {1, 8}, "tide\nif tide:\n    sea = tide\n", " = 1"},
                 {"paste", {1, 0}, {1, 4}, "old = 1\nif tide:\n    sea = tide\n"},
                 {"indent", {3, 0}, {3, 3}, "tide = 1\nif tide:\n        sea = tide\n"},
                 {"dedent", {3, 0}, {3, 3}, "tide = 1\nif tide:\nsea = tide\n"},
                 {"del", {1, 7}, {3, 6}, "tide = tide\n"},
                 {"copy", {1, 7}, {2, 2}, text, "1\nif"},
                 {"cut", {1, 7}, {3, 6}, "tide = tide\n", "1\nif tide:\n    sea = "},
                 {"paste", {1, 7}, {3, 6}, "tide = oldtide\n"},
                 {"indent", {2, 3}, {3, 3}, "tide = 1\n    if tide:\n        sea = tide\n"}};
    for (const auto& [word, from, to, after, clipboard] : cases) {
      TestCanvas canvas(text);
      // The clipboard is shared by the whole program, so each case must reset it.
      QGuiApplication::clipboard()->setText("old");
      canvas.scene().highlighted_text().select({canvas.line(from.line), from.index},
                                               {canvas.line(to.line), to.index});
      copy_shiqu(canvas.scene(), word);
      QCOMPARE(canvas.scene().document().text(), after);
      QCOMPARE(QGuiApplication::clipboard()->text(), clipboard);
    }
  }

  void marked_text_goes_to_the_ai_area_and_stays_marked() {
    const struct {
      int from, to;
      QString asked;
    } cases[] = {
        {3, 3, "sea = tide"}, {3, 4, "sea = tide\nif sea:"}, {2, 3, "if tide:\n    sea = tide"}};
    for (const auto& [from, to, asked] : cases) {
      CanvasWithAi canvas("tide = 1\nif tide:\n    sea = tide\n    if sea:\n        pass\n");
      const LinePtr last = canvas.line(to);
      canvas.scene().highlighted_text().select({canvas.line(from), 0},
                                               {last, int(last->text_find().size())});
      // Taken before the command, to show that the mark survives it.
      const auto marked = canvas.scene().highlighted_text().all_ranges();
      copy_shiqu(canvas.scene(), "ask_ai");
      QCOMPARE(canvas.asked, asked);
      QVERIFY(canvas.scene().highlighted_text().all_ranges() == marked);
    }
  }

  void marked_text_is_searched() {
    TestCanvas canvas("tide = 1\nsea = tide\n");
    canvas.scene().highlighted_text().select({canvas.line(1), 0}, {canvas.line(1), 4});
    copy_shiqu(canvas.scene(), "search");
    // The marked word itself counts, so "tide" is found once in each line.
    QCOMPARE(canvas.scene().search().searched_item_lines_info.size(), 2);
  }
};

const AddTest<CanvasCommandsTest> add("canvas_commands_test");
#include "canvas_commands_test.moc"
