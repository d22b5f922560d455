#include "voice/voice_session.h"

#include <QLayout>
#include <QMenu>

#include "test_registry.h"
#include "voice/spoken_canvas.h"
#include "voice/utterance_router.h"
#include "voice/voice_widgets.h"
#include "voice/word_counts.h"

namespace {

// Somebody speaks while the cursor is where "|" stands in the first line.
struct Conversation : SpokenCanvas {
  explicit Conversation(const QString& line) : SpokenCanvas(QString(line).remove('|') + '\n') {
    widget.layout()->addWidget(&window.field);
    window.field.show();
    session.take(recogniser_is_ready);
    scene().edit().enter({this->line(1), int(line.indexOf('|'))});
  }
  QString text() { return scene().document().text(); }

  ProjectWords words;
  VoiceWidgets widgets{host(), words};
  VoiceField window{host()};
  VoiceSession session{host(), widgets, window};
};

}  // namespace

class VoiceSessionTest : public QObject {
  Q_OBJECT
 private slots:
  void what_is_said_to_an_open_menu_is_no_text() {
    Conversation canvas("|");
    canvas.session.take("first");
    QMenu menu;
    menu.popup({});
    canvas.session.take("menu");
    menu.close();
    QCOMPARE(canvas.text(), "first\n");
  }

  void a_new_line_follows_the_brackets_that_are_filled() {
    for (const auto& [before, after] : {std::pair("f(a|)", "f(a)\nb\n"),
                                        {"print(\"a|\")", "print(\"a\")\nb\n"},
                                        {"f(a,|)", "f(a,\nb)\n"},
                                        {"f(a|, c)", "f(a\nb, c)\n"}}) {
      Conversation canvas(before);
      canvas.session.take("换行");
      canvas.session.take("b");
      QCOMPARE(canvas.text().remove(' '), QString(after).remove(' '));
    }
  }

  void undo_takes_back_what_was_just_typed() {
    Conversation canvas("|");
    QTest::keyClicks(canvas.widget.focusWidget(), "abc");
    canvas.session.take("撤销");
    QCOMPARE(canvas.text(), "\n");
  }

  void backspace_in_the_field_takes_a_step_of_indentation() {
    Conversation canvas("|");
    canvas.window.field.setPlainText("if a:\n        ");
    canvas.window.field.setFocus();
    canvas.window.field.set_cursor_position({}, true);
    for (const char* text : {"if a:\n    ", "if a:\n", "if a:"}) {
      canvas.session.take("退格");
      QCOMPARE(canvas.window.field.toPlainText(), text);
    }
  }

  void what_shall_be_inserted_is_asked_for() {
    Conversation canvas("a|");
    canvas.session.take("插入");
    canvas.session.take("b");
    QCOMPARE(canvas.window.field.toPlainText(), "b");
    QCOMPARE(canvas.text(), "a\n");
  }
};

const AddTest<VoiceSessionTest> add("voice_session_test");
#include "voice_session_test.moc"
