#include "assist/suggestions/agent_client.h"

#include <QSignalSpy>
#include <csignal>

#include "assist/played_agent.h"
#include "test_registry.h"

namespace {

using std::chrono_literals::operator""ms;

CompletionAgentClient::Request request(int state_id, const QString& content) {
  return {state_id, content.toUtf8().size(), "/home/x/a.py", content};
}

// With ' for ".
const QByteArray spoken_to_agent =
    "{'allowGitignore': false, 'kind': 'greeting'}\n"
    "{'path': '~/.cache/nvim/supermaven-nvim.log', 'kind': 'inform_file_changed'}\n"
    "{'kind': 'state_update', 'newId': '3', 'updates': ["
    "{'kind': 'cursor_update', 'offset': 12, 'path': '/home/x/a.py'}, "
    "{'kind': 'file_update', 'content': '\\u00e9 = \\'\\ud83d\\ude42\\'\\t# x', "
    "'path': '/home/x/a.py'}]}\n";

}  // namespace

class AgentClientTest : public QObject {
  Q_OBJECT
 private slots:
  void gives_the_agent_a_text_and_gets_the_answer() {
    const PlayedAgent agent;
    CompletionAgentClient client;
    const QSignalSpy connected(&client, &CompletionAgentClient::connected);
    const QSignalSpy answered(&client, &CompletionAgentClient::answered);
    client.start_binary();
    client.send(request(2, "gone"));
    client.send({3, 12, "/home/x/a.py", "é = \"🙂\"\t# x"});
    QTRY_COMPARE(answered.size(), 2);
    QCOMPARE(connected.size(), 1);
    QCOMPARE(answered[0], QVariantList({3, "答案 "}));
    QCOMPARE(answered[1], QVariantList({3, "答案 \"🙂\""}));
    QCOMPARE(agent.input().replace('"', '\''), spoken_to_agent);
  }

  void asks_only_for_the_newest_text_when_the_agent_is_done_data() {
    QTest::addColumn<QByteArray>("does");
    QTest::addColumn<std::chrono::milliseconds>("longest_answer");
    QTest::newRow("it says so") << QByteArray("is slow") << 60'000ms;
    QTest::newRow("it never says so") << QByteArray("never finishes") << 500ms;
  }
  void asks_only_for_the_newest_text_when_the_agent_is_done() {
    QFETCH(QByteArray, does);
    QFETCH(std::chrono::milliseconds, longest_answer);
    const PlayedAgent agent(does);
    CompletionAgentClient client(nullptr, 15'000ms, longest_answer);
    const QSignalSpy answered(&client, &CompletionAgentClient::answered);
    connect(&client, &CompletionAgentClient::answered, this, [&] {
      if (answered.size() > 1) return;
      client.send(request(3, "b"));  // the agent isn't done yet
      client.send(request(4, "c"));
    });
    client.start_binary();
    client.send(request(2, "a"));
    QTRY_COMPARE(answered.value(answered.size() - 1), QVariantList({4, "答案 c"}));
    QVERIFY(!agent.has_been_asked(3));
  }

  void what_goes_wrong_is_told_once_data() {
    QTest::addColumn<QByteArray>("does");
    QTest::addColumn<QString>("reason");
    const auto add = [](const char* does, const char* reason) {
      QTest::newRow(does) << QByteArray(does) << QString(reason);
    };
    add("is missing", "Supermaven not found. This program is missing or can't be run: PATH");
    add("is no program", "Supermaven not found. This program is missing or can't be run: PATH");
    add("can't start", "Failed to start sm-agent process: ");
    add("is silent", "No connection to Supermaven: its program does not answer.");
    add("leaves at once", "Supermaven has ended unexpectedly.");
    add("leaves when asked", "Supermaven has ended unexpectedly.");
    add("writes lines for ever", "Supermaven was ended because it did not stop sending.");
    add("writes one line for ever", "Supermaven was ended because it did not stop sending.");
    add("answers for ever", "Supermaven was ended because it did not stop sending.");
    add("talks nonsense", "Supermaven was ended because its answers can't be understood.");
  }
  void what_goes_wrong_is_told_once() {
    QFETCH(QByteArray, does);
    QFETCH(QString, reason);
    const PlayedAgent agent(does);
    if (does == "is missing" || does == "is no program" || does == "can't start")
      QVERIFY(QFile::remove(agent.path()));
    if (does == "is no program" || does == "can't start") {
      QFile file(agent.path());
      QVERIFY(file.open(QIODevice::WriteOnly));
      file.write("#!/nowhere\n");
      if (does == "can't start") file.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    }
    CompletionAgentClient client(nullptr, does == "is silent" ? 500ms : 15'000ms);
    const QSignalSpy failed(&client, &CompletionAgentClient::failed);
    client.start_binary();
    client.send(request(2, "a"));
    QTRY_COMPARE(failed.size(), 1);
    const QString told = failed[0][0].value<UiText>().english;
    QVERIFY2(told.startsWith(reason.replace("PATH", agent.path())), qPrintable(told));
    QVERIFY(!client.is_running());
    QTRY_VERIFY(client.findChildren<QProcess*>().isEmpty());
    QCOMPARE(failed.size(), 1);
  }

  void a_new_user_has_all_the_time_he_needs() {
    const PlayedAgent agent("wants an activation");
    CompletionAgentClient client(nullptr, 800ms);
    const QSignalSpy wanted(&client, &CompletionAgentClient::activation_wanted);
    const QSignalSpy connected(&client, &CompletionAgentClient::connected);
    client.start_binary();
    QTRY_COMPARE(connected.size(), 1);
    QCOMPARE(wanted.size(), 1);
    QCOMPARE(wanted[0][0].toUrl(), QUrl("https://example.com/?a=b"));
  }

  void no_agent_is_left_behind_data() {
    QTest::addColumn<QString>("end");
    for (const char* end : {"stop", "stop and start", "close", "destroy"})
      QTest::newRow(end) << QString(end);
  }
  void no_agent_is_left_behind() {
    QFETCH(QString, end);
    const PlayedAgent agent("stays");
    auto client = std::make_unique<CompletionAgentClient>();
    const QSignalSpy connected(client.get(), &CompletionAgentClient::connected);
    const QSignalSpy failed(client.get(), &CompletionAgentClient::failed);
    client->start_binary();
    QTRY_COMPARE(connected.size(), 1);
    const auto process = pid_t(client->findChild<QProcess*>()->processId());
    const auto lives = [process] { return ::kill(process, 0) == 0; };
    QVERIFY(lives());
    QElapsedTimer timer;
    timer.start();
    if (end.startsWith("stop")) client->stop_binary();
    if (end == "stop and start") client->start_binary();
    if (end.startsWith("stop")) QVERIFY(timer.elapsed() < 500);
    if (end == "close") client->close(QDeadlineTimer(200));
    if (end == "destroy") client.reset();
    if (end == "close" || end == "destroy") QVERIFY(!lives());
    QTRY_VERIFY(!lives());
    QVERIFY(timer.elapsed() < 4000);
    if (end == "stop and start") QTRY_COMPARE(connected.size(), 2);
    QCOMPARE(failed.size(), 0);
  }
};

const AddTest<AgentClientTest> add("agent_client_test");
#include "agent_client_test.moc"
