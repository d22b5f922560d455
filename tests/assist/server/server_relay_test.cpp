#include "assist/server/server_relay.h"

#include <QLabel>
#include <QPushButton>

#include "assist/played_store.h"
#include "assist/questions/answer_wait.h"
#include "base/fernet.h"
#include "test_registry.h"

namespace {

using std::chrono_literals::operator""ms;

const QString late = "Err: Timeout waiting for reply of agent. Server overloaded. [Wait, Cancel]";
const QString lost =
    "Download data from server failed, may be caused by network disconnection. [try again, cancel]";

// A user and his programs, who ask over a store on this computer, and all that becomes of it.
struct Askers {
  explicit Askers(int looks = 1'000'000)
      : relay(std::make_unique<ServerRelay>(
            settings,
            [this](const UiText& question, const UiText& yes, const UiText& no,
                   const std::function<void(bool)>& answer, const QObject*) {
              log += question.english + " [" + yes.english + ", " + no.english + ']';
              decide = answer;
            },
            RelayLimits{1ms, looks})) {
    relay->set_up(store.config());
    QObject::connect(relay.get(), &ServerRelay::message_sent, [this] { log += "sent"; });
    QObject::connect(relay.get(), &ServerRelay::told,
                     [this](const UiText& text) { log += text.english; });
    QObject::connect(relay.get(), &ServerRelay::abandoned, [this](const AgentRequest& request) {
      log += request.question + " is abandoned";
    });
    QObject::connect(relay.get(), &ServerRelay::answered,
                     [this](const Json& answer, const AgentRequest& request) {
                       log += request.question + ": " + json_text(answer, {.ascii_only = false});
                     });
  }

  void ask(const QString& question) {
    relay->send_dict_info_to_fuwuqi({.content = {{"query", question}}, .question = question});
  }
  void ask_for_program(const QString& question, const QString& query,
                       const QObject* program = nullptr) {
    relay->send_dict_info_to_fuwuqi({.content = {{"query", query}},
                                     .question = question,
                                     .program = [](const QString&, const UiText&) {},
                                     .asker = program});
  }
  // That is what happens next, and nothing else has. A call that the store's going has cut off may
  // only fail by its silence.
  void expect(const QStringList& events) {
    QTRY_COMPARE_WITH_TIMEOUT(log, events, 20'000);
    log.clear();
  }
  void ask_and_send(const QString& question) {
    ask(question);
    expect({"sent"});
  }
  // In the time that the relay would need to look for an answer.
  void let_time_pass() {
    ObjectStore other(store.config().store);
    for (int i = 0; i < 5; ++i) {
      bool is_done = false;
      other.get_object("other", [&](ObjectStore::Outcome, const QByteArray&) { is_done = true; });
      QTRY_VERIFY(is_done);
    }
  }
  qsizetype looks() { return store.calls("GET").size(); }

  PlayedStore store;
  UserSettings settings;
  QStringList log;
  std::function<void(bool)> decide;  // what was asked last
  std::unique_ptr<ServerRelay> relay;
};

}  // namespace

class ServerRelayTest : public QObject {
  Q_OBJECT
 private slots:
  void a_question_brings_its_answer() {
    Askers askers;
    askers.settings = {.language = Language::Chinese, .auto_hide_notes = false};
    askers.store.answer(R"({"answer_type": "", "message": "好"})");
    askers.ask("问");
    QVERIFY(askers.relay->is_asking());
    askers.expect({"sent", R"(问: {"answer_type": "", "message": "好"})"});
    QVERIFY(!askers.relay->is_asking());
    QCOMPARE(askers.store.questions(),
             QByteArrayList({R"({"query": "问", "vibe_coding": 1, "person_interval": 0, )"
                             R"("language": 1, "id": "tester"})"}));
  }

  void only_whole_answers_of_the_agent_count_data() {
    QTest::addColumn<QByteArray>("token");
    QTest::addColumn<QString>("heard");
    const QByteArray key = PlayedStore().config().storage_cipher_key;
    const auto encrypted = [&](const QByteArray& text) { return *encrypt_fernet(text, key); };
    const QString fault = "Decode data from server failed:";
    const QString damaged = fault + "The encrypted text is damaged or was made with another key.";
    const QString last = R"(Why?: {"last": 1})";

    QTest::newRow("blanks around it") << encrypted(" \n{\"a\": 1}\r\n ") << R"(Why?: {"a": 1})";
    QTest::newRow("nothing yet") << encrypted("{}") << last;
    QTest::newRow("blanks") << encrypted(" \n") << last;
    QTest::newRow("another key") << *encrypt_fernet("{\"a\": 1}", QByteArray(32, 'k').toBase64())
                                 << damaged;
    QTest::newRow("cut in half") << encrypted("{\"a\": 1}").first(60) << damaged;
    QTest::newRow("not encrypted") << QByteArray("{\"a\": 1}") << damaged;
    QTest::newRow("no UTF-8") << encrypted("{\"a\": \"\xff\"}")
                              << fault + "The JSON text is no UTF-8.";
    QTest::newRow("no JSON") << encrypted("{\"a\": ")
                             << fault + "The JSON text is not valid at line 1, column 7.";
    QTest::newRow("no object") << encrypted("[1]") << fault + "The answer is no JSON object.";
  }
  void only_whole_answers_of_the_agent_count() {
    QFETCH(QByteArray, token);
    QFETCH(QString, heard);
    Askers askers;
    askers.ask_and_send("Why?");
    askers.store.answer_unencrypted(token);
    QTRY_COMPARE(askers.store.calls("DELETE").size(), 2);  // the first was for older answers
    askers.store.say(R"({"last": 1})");
    askers.expect(heard.startsWith("Why?") ? QStringList(heard)
                                           : QStringList({heard, "Why? is abandoned"}));
    QVERIFY(!askers.relay->is_asking());
  }

  void a_store_that_fails_loses_no_answer_data() {
    QTest::addColumn<QByteArray>("behaviour");
    QTest::newRow("away") << QByteArray("away");
    QTest::newRow("cuts the answer in half") << QByteArray("breaking GET");
  }
  void a_store_that_fails_loses_no_answer() {
    QFETCH(QByteArray, behaviour);
    Askers askers;
    askers.ask_and_send("Why?");
    askers.store.be(behaviour);
    askers.store.answer(R"({"a": 1})");
    askers.expect({lost});
    askers.decide(true);
    askers.expect({lost});
    askers.store.be("well");
    askers.decide(true);
    askers.expect({R"(Why?: {"a": 1})"});

    askers.ask_and_send("And?");
    askers.store.be("away");
    askers.expect({lost});
    askers.decide(false);
    askers.expect({"And? is abandoned"});
  }

  void a_refused_look_ends_the_wait() {
    Askers askers;
    askers.ask_and_send("Why?");
    askers.store.be("refusing GET");
    askers.expect({"Download data from server failed: AccessKey permissions are insufficient",
                   "Why? is abandoned"});
  }

  void a_question_that_is_not_sent_can_be_sent_again_data() {
    QTest::addColumn<QByteArray>("behaviour");
    QTest::addColumn<QString>("asked");
    QTest::newRow("away") << QByteArray("away")
                          << "Upload data to server failed. [try again, cancel]";
    QTest::newRow("refusing") << QByteArray("refusing")
                              << "Upload data to server failed: AccessKey permissions are "
                                 "insufficient [try again, cancel]";
  }
  void a_question_that_is_not_sent_can_be_sent_again() {
    QFETCH(QByteArray, behaviour);
    QFETCH(QString, asked);
    Askers askers;
    askers.store.be(behaviour);
    askers.ask("Why?");
    askers.expect({asked});
    askers.decide(false);
    askers.expect({QString(asked).replace(" [", "\nCancel again, and nothing will be sent. [")});
    askers.decide(false);
    askers.expect({"Why? is abandoned"});

    askers.ask("And?");
    askers.expect({asked});
    askers.store.be("well");
    askers.decide(true);
    askers.expect({"sent"});
    QCOMPARE(askers.store.questions().size(), 1);
  }

  void an_answer_that_cannot_be_deleted_is_given_once() {
    Askers askers;
    askers.ask_and_send("Why?");
    askers.store.be("refusing DELETE");
    askers.store.answer(R"({"a": 1, "wait_for_new_code": 1})");
    askers.expect({R"(Why?: {"a": 1, "wait_for_new_code": 1})"});
    askers.let_time_pass();
    askers.ask("And?");
    askers.expect({"Why? is abandoned", "sent"});
    askers.let_time_pass();
    askers.store.answer(R"({"b": 1})");
    askers.expect({R"(And?: {"b": 1})"});

    askers.ask_and_send("Where?");
    askers.relay->give_up();
    askers.expect({"Where? is abandoned"});
    askers.store.say(R"({"too late": 1})");
    askers.ask_and_send("When?");
    askers.let_time_pass();
    askers.store.answer(R"({"c": 1})");
    askers.expect({R"(When?: {"c": 1})"});
  }

  void a_late_answer_is_deleted_before_the_next_question() {
    Askers askers;
    askers.ask_and_send("Why?");
    askers.relay->give_up();
    askers.expect({"Why? is abandoned"});
    askers.store.say(R"({"too late": 1})");
    askers.store.be("busy DELETE");
    askers.ask("And?");
    askers.expect({"Upload data to server failed. [try again, cancel]"});
    askers.store.be("well");
    askers.decide(true);
    askers.expect({"sent"});
    askers.store.answer(R"({"a": 1})");
    askers.expect({R"(And?: {"a": 1})"});
  }

  void who_waits_long_is_asked_whether_to_wait_on() {
    Askers askers(3);
    askers.settings.vibe_coding = false;
    askers.ask("Why?");
    askers.expect({"sent", late});
    QCOMPARE(askers.looks(), 3);
    askers.decide(true);
    askers.expect({late});
    QCOMPARE(askers.looks(), 6);
    askers.decide(false);
    askers.expect({"Why? is abandoned"});
    QVERIFY(!askers.relay->is_asking());

    askers.settings.vibe_coding = true;
    askers.ask_and_send("And?");
    QTRY_VERIFY(askers.looks() > 12);
    QCOMPARE(askers.log, QStringList());
    askers.settings.vibe_coding = false;
    askers.expect({late});
  }

  void programs_wait_for_the_user() {
    Askers askers;
    askers.ask_for_program("items", "find_skulo");
    askers.expect({"sent"});
    askers.ask_for_program("page", "detail_page_analyze");
    askers.ask_and_send("Why?");
    askers.store.say(R"({"answer_type": "html_snippet_analyze"})");  // nobody has asked for it
    QTRY_COMPARE(askers.store.calls("DELETE").size(), 3);
    askers.store.answer(R"({"answer_type": "new_code"})");
    askers.expect({R"(Why?: {"answer_type": "new_code"})", "sent"});

    askers.ask_and_send("And?");
    askers.store.say(R"({"answer_type": "find_skulo"})");  // the agent was nearly done with it
    askers.expect({R"(items: {"answer_type": "find_skulo"})"});
    askers.store.answer(R"({"a": 1})");
    askers.expect({R"(And?: {"a": 1})", "sent"});
    askers.store.answer(R"({"err info": "no"})");
    askers.expect({R"(page: {"err info": "no"})"});
    QVERIFY(!askers.relay->is_asking());

    QStringList queries;
    for (const QByteArray& question : askers.store.questions())
      queries += (*parse_json(question))["query"].to_string();
    QCOMPARE(queries,
             QStringList({"find_skulo", "Why?", "find_skulo", "And?", "detail_page_analyze"}));
  }

  void a_program_that_is_to_wait_on_stays_in_line() {
    Askers askers;
    askers.ask_for_program("items", "find_skulo");
    askers.expect({"sent"});
    askers.ask_and_send("Why?");
    askers.store.say(R"({"answer_type": "find_skulo", "wait_for_new_code": 1})");
    askers.expect({R"(items: {"answer_type": "find_skulo", "wait_for_new_code": 1})"});
    askers.store.answer(R"({"a": 1})");
    askers.expect({R"(Why?: {"a": 1})", "sent"});
    askers.store.answer(R"({"answer_type": "find_skulo"})");
    askers.expect({R"(items: {"answer_type": "find_skulo"})"});
  }

  void the_questions_of_a_program_go_with_it() {
    Askers askers;
    auto program = std::make_unique<QObject>();
    askers.ask_for_program("items", "find_skulo", program.get());
    askers.expect({"sent"});
    askers.ask_for_program("page", "detail_page_analyze", program.get());
    askers.ask_for_program("other", "html_snippet_analyze");
    program.reset();
    askers.expect({"sent"});
    askers.store.answer(R"({"a": 1})");
    askers.expect({R"(other: {"a": 1})"});
    QTRY_VERIFY(!askers.relay->is_asking());
  }

  void a_further_answer_can_follow_data() {
    QTest::addColumn<QByteArray>("first");
    QTest::addColumn<bool>("is_wanted");  // by who hears the first
    QTest::newRow("announced") << QByteArray(R"({"wait_for_new_code": 1})") << false;
    QTest::newRow("wanted") << QByteArray(R"({"a": 1})") << true;
    QTest::newRow("both") << QByteArray(R"({"wait_for_new_code": 1})") << true;
  }
  void a_further_answer_can_follow() {
    QFETCH(QByteArray, first);
    QFETCH(bool, is_wanted);
    Askers askers;
    connect(askers.relay.get(), &ServerRelay::answered, this,
            [&](const Json&, const AgentRequest& request) {
              if (std::exchange(is_wanted, false)) askers.relay->start_receive_type(request);
            });
    askers.ask_and_send("Why?");
    askers.ask_for_program("items", "find_skulo");
    askers.store.answer(first);
    askers.expect({"Why?: " + first});
    askers.store.say(R"({"answer_type": "new_code"})");
    askers.expect({R"(Why?: {"answer_type": "new_code"})", "sent"});
  }

  void no_answer_comes_while_the_user_is_asked() {
    Askers askers;
    askers.ask_and_send("Why?");
    askers.relay->ask_user(ui_text("Run?", ""), ui_text("Run", ""), ui_text("Cancel", ""),
                           [&](bool runs) { askers.log += runs ? "runs" : "does not run"; });
    askers.store.answer(R"({"a": 1})");
    askers.let_time_pass();
    askers.expect({"Run? [Run, Cancel]"});
    askers.decide(true);
    askers.expect({"runs", R"(Why?: {"a": 1})"});
  }

  void who_gives_up_hears_no_more() {
    Askers askers;
    const AnswerWait strip(*askers.relay, Language::English);
    askers.ask_and_send("Why?");
    askers.ask_for_program("items", "find_skulo");
    askers.ask_for_program("page", "detail_page_analyze");
    askers.store.be("away");
    askers.expect({lost});
    QTRY_COMPARE(strip.findChild<QLabel*>()->text(), "Your decision is awaited.");
    strip.findChild<QPushButton*>()->click();
    askers.expect({"Why? is abandoned", "items is abandoned", "page is abandoned"});
    QTRY_VERIFY(!strip.isVisible());
    askers.store.be("well");
    askers.store.answer(R"({"a": 1})");
    askers.decide(true);
    askers.let_time_pass();
    QCOMPARE(askers.log, QStringList());
  }

  void it_can_go_at_any_time_data() {
    QTest::addColumn<QByteArray>("behaviour");
    QTest::newRow("when the answer comes") << QByteArray("well");
    QTest::newRow("in the middle of a download") << QByteArray("silent GET");
    QTest::newRow("while the user is asked") << QByteArray("away");
  }
  void it_can_go_at_any_time() {
    QFETCH(QByteArray, behaviour);
    Askers askers;
    connect(askers.relay.get(), &ServerRelay::answered, this, [&] { askers.relay.reset(); });
    askers.ask_and_send("Why?");
    askers.store.be(behaviour);
    askers.store.answer(R"({"a": 1})");
    if (behaviour == "well") {
      QTRY_VERIFY(!askers.relay);
    } else if (behaviour == "away") {
      askers.expect({lost});
    } else {
      QTRY_VERIFY(askers.store.calls("GET").contains("0 for_client/tester/tester.txt"));
    }
    askers.relay.reset();
    if (askers.decide) askers.decide(false);
    askers.store.be("well");
    askers.let_time_pass();
  }

  void the_usage_report_is_waited_for_but_not_for_ever() {
    Askers askers;
    const qint64 time = QDateTime::currentSecsSinceEpoch();
    askers.relay->send_use_time_info("use 75", QDeadlineTimer(60'000));
    const QString call = askers.store.calls("PUT").last();
    static const QRegularExpression report("^200 ui/tester use 75 (\\d+)\\.txt$");
    QVERIFY(report.match(call).captured(1).toLongLong() >= time);

    askers.store.be("silent");
    askers.relay->send_use_time_info("use 76", QDeadlineTimer(1));
  }
};

const AddTest<ServerRelayTest> add("server_relay_test");

#include "server_relay_test.moc"
