#include "assist/suggestions/agent_completion.h"

#include "assist/played_agent.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

using State = AgentCompletion::State;

struct EditedCanvas : TestCanvas {
  EditedCanvas() : TestCanvas("tide\n") {
    widget.show();
    scene().edit().enter({line(1), -1});
  }
};

void ask(AgentCompletion& completion, TestCanvas& canvas, const QString& content) {
  canvas.suggest({});  // nothing, but the canvas waits for an answer
  completion.send_message_to_super({&canvas.scene(), content.size(), "/home/x/a.py", content});
}

const QString& suggestion(TestCanvas& canvas) {
  return canvas.scene().suggestion().super_completion();
}

}  // namespace

class AgentCompletionTest : public QObject {
  Q_OBJECT
 private slots:
  void sends_nothing_unless_the_user_wants_it() {
    const PlayedAgent agent;
    EditedCanvas canvas;
    AgentCompletion completion(canvas.host());
    QVERIFY(!completion.wants_completion_requests());
    ask(completion, canvas, "secret");

    completion.switch_on();
    QCOMPARE(canvas.messages, {"Begin connecting to the AI code server."});
    QCOMPARE(completion.state(), State::Connecting);
    ask(completion, canvas, "early");
    QTRY_COMPARE(suggestion(canvas), "答案 early");
    QCOMPARE(completion.state(), State::Connected);
    QVERIFY(agent.has_been_asked(2));

    completion.switch_off();
    QCOMPARE(completion.state(), State::Off);
    QCOMPARE(suggestion(canvas), "");
    ask(completion, canvas, "secret");
    QVERIFY(!agent.input().contains("secret"));
    QCOMPARE(canvas.messages.size(), 1);
  }

  void only_the_canvas_that_asked_last_gets_an_answer() {
    const PlayedAgent agent("is slow");
    EditedCanvas first;
    EditedCanvas second;
    auto closed = std::make_unique<EditedCanvas>();
    AgentCompletion completion(first.host());
    completion.switch_on();
    ask(completion, first, "a");
    QTRY_VERIFY(agent.has_been_asked(2));
    ask(completion, second, "b");
    QTRY_COMPARE(suggestion(second), "答案 b");
    QCOMPARE(suggestion(first), "");

    ask(completion, second, "c");
    QCOMPARE(suggestion(second), "");  // it was for another text
    ask(completion, *closed, "d");
    QTRY_VERIFY(agent.has_been_asked(5));
    closed.reset();
    ask(completion, first, "e");
    QTRY_COMPARE(suggestion(first), "答案 e");
    QCOMPARE(suggestion(second), "");
  }

  void tells_when_the_agent_fails() {
    const PlayedAgent agent("leaves when asked");
    EditedCanvas canvas;
    AgentCompletion completion(canvas.host());
    completion.switch_on();
    ask(completion, canvas, "a");
    QTRY_COMPARE(completion.state(), State::Off);
    QCOMPARE(canvas.messages.value(1), "Supermaven has ended unexpectedly.");
    QVERIFY(!completion.wants_completion_requests());
  }
};

const AddTest<AgentCompletionTest> add("agent_completion_test");
#include "agent_completion_test.moc"
