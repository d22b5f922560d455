#include "voice/voice_session.h"

#include <QMenu>

#include "test_registry.h"
#include "voice/spoken_canvas.h"
#include "voice/utterance_router.h"
#include "voice/voice_widgets.h"
#include "voice/word_counts.h"

class VoiceSessionTest : public QObject {
  Q_OBJECT
 private slots:
  void what_is_said_to_an_open_menu_is_no_text() {
    SpokenCanvas canvas("\n");
    const ProjectWords words;
    VoiceWidgets widgets(canvas.host(), words);
    VoiceField window(canvas.host());
    VoiceSession session(canvas.host(), widgets, window);
    session.take(recogniser_is_ready);
    canvas.scene().edit().enter({canvas.line(1), 0});
    session.take("first");

    QMenu menu;
    menu.popup({});
    session.take("menu");
    menu.close();
    QCOMPARE(canvas.scene().document().text(), "first\n");
  }
};

const AddTest<VoiceSessionTest> add("voice_session_test");
#include "voice_session_test.moc"
