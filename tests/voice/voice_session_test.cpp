#include "voice/voice_session.h"

#include <QLayout>
#include <QMenu>

#include "canvas/editing/highlighted_text.h"
#include "test_registry.h"
#include "voice/spoken_canvas.h"
#include "voice/utterance_router.h"
#include "voice/voice_widgets.h"
#include "voice/words/word_counts.h"

namespace {

struct AskedWindow : VoiceField {
  using VoiceField::VoiceField;
  bool shows_what_was_heard() const override { return true; }
  void chat(const QString& text, bool jixu, const ChatAnswer& wanted) override {
    question = jixu ? "go on: " + text : text;
    answer = wanted;
  }
  QString question;
  ChatAnswer answer;
};

// Somebody speaks while the cursor is where "|" stands in the first line.
struct Conversation : SpokenCanvas {
  explicit Conversation(const QString& line) : SpokenCanvas(QString(line).remove('|') + '\n') {
    widget.layout()->addWidget(&window.field);
    window.field.show();
    session.take(recogniser_is_ready);
    scene().edit().enter({this->line(1), int(line.indexOf('|'))});
  }
  QString text() { return scene().document().text(); }
  void dictate_into_field(const QString& text) {
    window.field.setFocus();
    session.take(text);
  }

  ProjectWords words;
  VoiceWidgets widgets{host(), words};
  AskedWindow window{host()};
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
    menu.addAction("entry");
    menu.popup({});
    canvas.session.take("menu");
    menu.close();
    QCOMPARE(canvas.text(), "first\n");
  }

  void the_name_of_a_sign_can_come_in_pieces() {
    for (const auto& [heard, text] : {std::pair("逗 号", "a,\n"),
                                      {"大 括号", "a {}\n"},
                                      {"除 号", "a /\n"},
                                      {"逗 @*e*nd 号", "a 号\n"},
                                      {"三 除 @*e*nd", "a |\n"}}) {
      Conversation canvas("a|");
      canvas.session.take("标点");
      for (const QString& word : QString(heard).split(' ')) canvas.session.take(word);
      QCOMPARE(canvas.text(), text);
    }
  }

  void what_is_said_after_a_pair_of_signs_goes_into_it() {
    for (const auto& [sign, text] :
         {std::pair("括号", "f(b)\n"), {"中括号", "f[b]\n"}, {"双引号", "f\"b\"\n"}}) {
      Conversation canvas("f|");
      canvas.session.take("标点");
      canvas.session.take(sign);
      canvas.session.take("b");
      QCOMPARE(canvas.text(), text);
    }
  }

  void blanks_stand_around_signs_that_are_said() {
    for (const auto& [line, sign, text] : {std::tuple("a|b", "等于", "a = b\n"),
                                           {"f(a|b)", "逗号", "f(a, b)\n"},
                                           {"f(a|b)", "等于", "f(a=b)\n"}}) {
      Conversation canvas(line);
      canvas.session.take("标点");
      canvas.session.take(sign);
      QCOMPARE(canvas.text(), text);
    }
    Conversation canvas("a|");
    canvas.session.take("标点");
    canvas.session.take("等于");
    canvas.session.letter_mode.switch_letter_and_word();
    canvas.session.take("b");
    QCOMPARE(canvas.text(), "a = b\n");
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

  void an_offered_word_is_picked_by_its_number_in_every_stage() {
    for (const char* stage : {"菜单", "运行", "标点"}) {
      Conversation canvas("na|");
      canvas.session.take(stage);
      canvas.widgets.show_buquan_for_text_edit_2(*canvas.scene().item_in_edit(), {"name"}, false);
      for (const char* word : {"九", "一", "@*e*nd"}) canvas.session.take(word);
      QCOMPARE(canvas.text(), "name\n");
    }
  }

  void undo_takes_back_what_was_just_typed() {
    Conversation canvas("|");
    QTest::keyClicks(canvas.widget.focusWidget(), "abc");
    canvas.session.take("撤销");
    QCOMPARE(canvas.text(), "\n");
  }

  void with_the_keyboard_in_the_ai_area_its_text_is_meant() {
    for (const auto& [command, last_line, rest] : {std::tuple("删除", 1, "y\nso\n"),
                                                   {"删除", 2, "\n"},
                                                   {"剪切", 2, "\n"},
                                                   {"复制", 2, "why\nso\n"},
                                                   {"撤销", 2, "why\nso\n"}}) {
      Conversation canvas("a|");
      QTest::keyClicks(canvas.widget.focusWidget(), "b");
      CanvasWidget area(canvas.host(), CanvasKind::AiArea);
      canvas.widget.layout()->addWidget(&area);
      CanvasScene& scene = *area.canvas_scene();
      scene.create_canvas_scene_content_from_py("why\nso\n");
      const auto line = [&scene](int number) {
        return scene.document().get_item_line_by_lineno_in_pyfile(number);
      };
      area.canvas_view()->setFocus();
      scene.edit().enter({line(1), 0});
      scene.highlighted_text().select({line(1), 0}, {line(last_line), 2});
      canvas.session.take(command);
      QCOMPARE(scene.document().text(), rest);
      QCOMPARE(canvas.text(), "ab\n");
      QCOMPARE(canvas.messages.isEmpty(), command != QString("撤销"));
    }
  }

  void delete_takes_back_the_last_line_of_the_ai_area() {
    Conversation canvas("a|");
    CanvasWidget area(canvas.host(), CanvasKind::AiArea);
    canvas.widget.layout()->addWidget(&area);
    area.canvas_scene()->create_canvas_scene_content_from_py("why\nso\n\n");
    area.canvas_view()->setFocus();
    canvas.session.take("删除");
    QCOMPARE(area.canvas_scene()->document().text(), "why\n\n");
    QCOMPARE(canvas.text(), "a\n");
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

  void an_answer_takes_the_place_of_the_question_only() {
    const struct {
      const char* command;
      const char* asked;
      const char* written_since;
      const char* expected;
      const char* step_back;
    } cases[] = {{"询问", "why", "why", "so", "why"},
                 {"继续", "go on: why", "why", "so", "why"},
                 {"询问", "why", "", "so", ""},
                 {"询问", "why", "else", "else", "so"}};
    for (const auto& [command, asked, written_since, expected, step_back] : cases) {
      Conversation canvas("a|");
      VoiceLineEdit& field = canvas.window.field;
      canvas.dictate_into_field("why");
      canvas.session.take(command);
      QCOMPARE(canvas.window.question, asked);
      QCOMPARE(canvas.messages, QStringList("Asking AI"));
      field.edit_by_voice([&] { field.setPlainText(written_since); });
      canvas.view().setFocus();
      canvas.window.answer(QString("so"));
      QCOMPARE(field.toPlainText(), expected);
      QVERIFY(canvas.view().hasFocus());
      QCOMPARE(canvas.text(), "a\n");
      field.undo();
      QCOMPARE(field.toPlainText(), step_back);
      field.redo();
      QCOMPARE(field.toPlainText(), expected);
    }
  }

  void the_next_question_takes_the_place_of_the_answer() {
    Conversation canvas("a|");
    canvas.dictate_into_field("why");
    canvas.session.take("询问");
    canvas.window.answer(QString("so\nit\nis"));
    canvas.session.take("how");
    canvas.session.take("继续");
    QCOMPARE(canvas.window.question, "go on: how");
  }

  void an_answer_goes_into_the_code_only_when_finished() {
    Conversation canvas("a = 1|");
    canvas.session.take("编辑");
    canvas.session.take("询问");
    canvas.window.answer(QString("b = 2"));
    QCOMPARE(canvas.text(), "a = 1\n");
    canvas.session.take("完成");
    QCOMPARE(canvas.text(), "b = 2\n");
  }

  void a_question_without_an_answer_stays() {
    auto canvas = std::make_unique<Conversation>("a|");
    canvas->session.take("询问");
    QVERIFY(canvas->window.question.isEmpty());
    QVERIFY(canvas->session.stages.hint()->english.contains("your question"));
    canvas->session.take("why");
    canvas->session.take("询问");
    canvas->window.answer(Error{ui_text("No network.", "没有网络。")});
    QCOMPARE(canvas->messages.last(), "No network.");
    QCOMPARE(canvas->window.field.toPlainText(), "why");
    const VoiceWindow::ChatAnswer late = canvas->window.answer;
    canvas.reset();
    late(QString("so"));
  }
};

const AddTest<VoiceSessionTest> add("voice_session_test");
#include "voice_session_test.moc"
