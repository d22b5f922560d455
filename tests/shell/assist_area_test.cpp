#include <QLabel>

#include "assist/played_agent.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/widgets/note_bar.h"
#include "run/project_runner_dock.h"
#include "shell/test_window.h"
#include "test_registry.h"

namespace {

struct AssistedWindow : TestWindow {
  AssistedWindow() : TestWindow({{"a.py", "name = 1\n"}}) {
    (void)QTest::qWaitFor([this] { return button() != nullptr; });
  }
  QPushButton* button() const {
    const auto* dock = window->findChild<ProjectRunnerDock*>();
    return dock ? dock->AI_suggestions_button : nullptr;
  }
  void switch_on(const QString& answer) const {
    button()->click();
    QTRY_VERIFY(box());
    this->answer(answer);
    QTRY_VERIFY(!box());
  }
  const LineSuggestion& suggestion() const { return view()->canvas_scene()->suggestion(); }
};

}  // namespace

// The button that switches suggestions on and off.
class AssistAreaTest : public QObject {
  Q_OBJECT

 private slots:
  void nothing_starts_without_consent() {
    const PlayedAgent agent;
    const AssistedWindow window;
    window.open("a.py");
    window.switch_on("No");
    window.type(" + ");
    QTest::qWait(500);
    QVERIFY(!window.button()->isChecked());
    QCOMPARE(agent.input(), "");
  }

  void suggestions_come_and_go_with_the_button() {
    const PlayedAgent agent;
    const AssistedWindow window;
    window.open("a.py");
    window.switch_on("Yes");
    QTRY_VERIFY(window.button()->isChecked());
    window.type(" + ");
    QTRY_VERIFY(window.suggestion().is_shown());
    window.button()->click();
    QVERIFY(!window.suggestion().is_shown());
    QVERIFY(!window.button()->isChecked());
    const QByteArray input = agent.input();
    window.type("x");
    QTest::qWait(500);
    QCOMPARE(agent.input(), input);
  }

  void a_new_user_gets_an_address_and_types_on() {
    const PlayedAgent agent("wants an activation");
    const AssistedWindow window;
    window.open("a.py");
    window.switch_on("Yes");
    window.type(" + ");
    QTRY_VERIFY(window.window->findChild<NoteBar*>());
    const auto* label = window.window->findChild<NoteBar*>()->findChild<QLabel*>();
    QVERIFY(label->text().contains("<a href=\"https://example.com/?a=b\">"));
    QVERIFY(window.view());  // has the keyboard
    QTRY_VERIFY(window.button()->isChecked());
    QTRY_VERIFY(!window.window->findChild<NoteBar*>());
  }
};

const AddTest<AssistAreaTest> add("assist_area_test");
#include "assist_area_test.moc"
