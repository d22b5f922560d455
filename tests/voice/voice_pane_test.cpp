#include "voice/voice_pane.h"

#include <QTextDocument>

#include "canvas/test_canvas.h"
#include "test_registry.h"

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
};

const AddTest<VoicePaneTest> add("voice_pane_test");
#include "voice_pane_test.moc"
