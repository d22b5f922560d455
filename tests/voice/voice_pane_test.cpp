#include "voice/voice_pane.h"

#include <QTextDocument>

#include "canvas/test_canvas.h"
#include "test_registry.h"
#include "voice/cursor_marks.h"
#include "voice/voice_line_edit.h"

class VoicePaneTest : public QObject {
  Q_OBJECT
 private slots:
  void tells_what_was_heard() {
    TestCanvas canvas;
    VoicePane pane(canvas.host());
    const auto last_line = [&pane](const QString& heard) {
      pane.show_hint(hint_for(false, true, heard));
      QTextDocument shown;
      shown.setHtml(pane.command_cursor_position_label->text());
      return shown.toPlainText().section('\n', -1);
    };
    pane.show();
    QCOMPARE(last_line("a <b> & %1"), "Heard: a <b> & %1");
    QVERIFY(last_line(QString(500, 'a')).endsWith("…"));
    QVERIFY(last_line({}).startsWith("Now say: words"));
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
