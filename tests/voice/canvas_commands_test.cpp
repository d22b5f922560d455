#include "voice/canvas_commands.h"

#include <QClipboard>

#include "canvas/test_canvas.h"
#include "test_registry.h"

class CanvasCommandsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_word_acts_on_the_line_that_was_picked() {
    struct Case {
      const char* word;
      const char* text;
      const char* clipboard;
    };
    const Case cases[] = {{"del", "if a:\n", "old"},
                          {"copy", "if a:\n    b\n", "    b\n"},
                          {"cut", "if a:\n", "    b\n"},
                          {"indent", "if a:\n        b\n", "old"},
                          {"dedent", "if a:\nb\n", "old"}};
    for (const auto& [word, text, clipboard] : cases) {
      TestCanvas canvas("if a:\n    b\n");
      QGuiApplication::clipboard()->setText("old");
      canvas.scene().edit().enter({canvas.line(1), 0});
      copy_shiqu(canvas.scene(), word, {}, canvas.line(2));
      QCOMPARE(canvas.scene().document().text(), text);
      QCOMPARE(QGuiApplication::clipboard()->text(), clipboard);
    }
  }

  void a_text_that_was_picked_is_searched() {
    TestCanvas canvas("tide = 1\nsea = tide\n");
    copy_shiqu(canvas.scene(), "search", "tide", {});
    QCOMPARE(canvas.scene().search().searched_item_lines_info.size(), 2);
  }
};

const AddTest<CanvasCommandsTest> add("canvas_commands_test");
#include "canvas_commands_test.moc"
