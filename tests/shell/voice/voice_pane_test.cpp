#include "shell/voice/voice_pane.h"

#include <QLabel>
#include <QTextBlock>
#include <QTextDocument>
#include <QTextLayout>

#include "canvas/test_canvas.h"
#include "test_registry.h"
#include "voice/fields/cursor_marks.h"
#include "voice/fields/voice_line_edit.h"

class VoicePaneTest : public QObject {
  Q_OBJECT
 private slots:
  void tells_what_was_heard() {
    TestCanvas canvas;
    VoicePane pane(canvas.host());
    const auto last_line = [&pane](const QString& heard) {
      pane.show_hint(hint_for({.heard = heard}));
      QTextDocument shown;
      shown.setHtml(pane.command_cursor_position_label->text());
      return shown.toPlainText().section('\n', -1);
    };
    pane.show();
    QCOMPARE(last_line("a <b> & %1"), "Heard: a <b> & %1");
    QVERIFY(last_line(QString(500, 'a')).endsWith("…"));
    QVERIFY(last_line({}).startsWith("Now say: a line’s number"));
  }

  void tells_what_the_next_word_is_for() {
    const struct {
      VoiceSituation now;
      QString stage, advice;
    } cases[] = {
        {{.hearing = {.stage = VoiceStage::Menu, .letter_mode_on = true}},
         "Menu",
         "a menu’s, a tab’s"},
        {{.hearing = {.stage = VoiceStage::Menu}, .hint = ui_text("x", "y")}, "Menu", "x"},
        {{.hearing = {.asks = true, .asks_name = true}, .hint = ui_text("x", "y")},
         "Name",
         "the name, then"},
        {{.hearing = {.stage = VoiceStage::Menu, .asks = true}},
         "Question",
         "“confirm” or “cancel”"},
        {{.hearing = {.menu_open = true}, .hint = ui_text("x", "y"), .menu_has_numbers = true},
         "Menu",
         "the number of an entry"},
        {{.hearing = {.menu_open = true}}, "Menu", "“exit”"},
        {{.in_search = true}, "Search", "what to look for"},
        {{.in_field = true}, "Code", "words for the field"},
        {{.in_duoxuan = true}, "Several lines", "lines’ numbers"},
        {{.hearing = {.letter_mode_on = true}}, "Code", "a letter"},
    };
    for (const auto& [now, stage, advice] : cases) {
      const VoiceHint hint = hint_for(now);
      QCOMPARE(hint.stage.english, stage);
      QVERIFY2(hint.advice.english.startsWith("Now say: " + advice), qPrintable(advice));
    }
  }

  void a_hint_leaves_room_for_what_was_heard() {
    TestCanvas canvas;
    for (const Language language : {Language::English, Language::Chinese}) {
      canvas.host().state.language = language;
      VoicePane pane(canvas.host());
      pane.show();
      const QLabel& label = *pane.command_cursor_position_label;
      const int room = label.height() / pane.fontMetrics().lineSpacing();
      for (int stage = 0; stage <= int(VoiceStage::Down); ++stage)
        for (int flags = 0; flags < 256; ++flags) {
          pane.show_hint(hint_for({.hearing = {.stage = VoiceStage(stage),
                                               .letter_mode_on = bool(flags & 1),
                                               .line_takes_words = bool(flags & 2),
                                               .menu_open = bool(flags & 16),
                                               .asks = bool(flags & 32),
                                               .asks_name = bool(flags & 64)},
                                   .in_duoxuan = bool(flags & 128),
                                   .in_field = bool(flags & 4),
                                   .in_search = bool(flags & 8),
                                   .menu_has_numbers = bool(flags & 1),
                                   .heard = "name"}));
          QTextDocument shown;
          shown.setDocumentMargin(0);
          shown.setHtml(label.text());
          shown.setTextWidth(label.width());
          QVERIFY2(shown.firstBlock().layout()->lineCount() <= room, qPrintable(label.text()));
        }
    }
  }

  void the_marks_follow_what_is_taken_back_in_the_field() {
    TestCanvas canvas;
    VoicePane pane(canvas.host());
    pane.show();
    canvas.host().dictation_target.enter(*pane.zimu_input_edit, DictationTarget::Voice);
    for (const char* text : {"one", " two"})
      pane.zimu_input_edit->edit_by_voice([&] { pane.zimu_input_edit->insertPlainText(text); });
    pane.cursor_position_label->store_cursor_position();
    QCOMPARE(pane.cursor_position_label->text(), "Cursor Position: [], [0, 7, 7]");
    pane.zimu_input_edit->undo();
    QCOMPARE(pane.cursor_position_label->text(), "Cursor Position: [], [0, 3, 3]");
  }
};

const AddTest<VoicePaneTest> add("voice_pane_test");
#include "voice_pane_test.moc"
