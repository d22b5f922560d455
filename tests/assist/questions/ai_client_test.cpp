#include "assist/questions/ai_client.h"

#include "assist/played_provider.h"
#include "assist/questions/ai_chat.h"
#include "assist/questions/ai_model_keys.h"
#include "test_registry.h"

namespace {

using std::chrono_literals::operator""ms;
using Replies = QByteArrayList;

const QString key = "sk-Secret+7";

// With ' for ".
QByteArray reply(int status, QByteArray body) {
  return PlayedProvider::reply(status, body.replace('\'', '"'));
}
QByteArray chat_reply(const QByteArray& text) {
  return reply(200, "{'choices': [{'message': {'content': '" + text +
                        "'}}], 'usage': {'prompt_tokens': 1, 'completion_tokens': 1}}");
}
QByteArray gemini_reply(const QByteArray& text) {
  return reply(200, "{'candidates': [{'content': {'parts': [{'text': '" + text + "'}]}}]}");
}
QByteArray error_reply(int status, const QByteArray& type, const QByteArray& message) {
  return reply(status, "{'error': {'type': '" + type + "', 'message': '" + message + "'}}");
}
const QByteArray overloaded = error_reply(503, "UNAVAILABLE", "The model is overloaded.");

// A user who has chosen a model, and what the client has answered.
struct Asker {
  explicit Asker(const QString& model, const QString& address, const AiLimits& limits = {})
      : client(models, folder.path(), nullptr, limits) {
    if (!model.isEmpty()) models.change_ai_model(model, key);
    QFile file(folder.filePath("ai_addresses.txt"));
    if (file.open(QIODevice::WriteOnly)) file.write((model + ' ' + address + '\n').toUtf8());
  }
  AiClient::Answer keep() {
    return [this](const Result<QString>& answer) {
      answers += answer ? *answer : answer.error().english;
      if (!answer) chinese = answer.error().chinese;
    };
  }
  void ask(const QString& text = "?") { client.ask_ai_normal_once(text, keep()); }

  const QTemporaryDir folder;
  AiModelKeys models;
  AiClient client;
  QStringList answers;
  QString chinese;
};

}  // namespace

class AiClientTest : public QObject {
  Q_OBJECT
 private slots:
  void each_provider_is_asked_in_its_own_format_data() {
    QTest::addColumn<QString>("model");
    QTest::addColumn<QByteArray>("start");
    QTest::addColumn<QByteArray>("authorization");
    QTest::addColumn<QByteArray>("body");  // with ' for ", and TEXT for question and tip
    QTest::addColumn<QByteArray>("given");
    const QByteArray bearer = "Bearer " + key.toUtf8();
    QTest::newRow("Gemini")
        << "gemini-2.5-pro"
        << QByteArray("POST /v1beta/models/gemini-2.5-pro:generateContent?key=sk-Secret%2B7 HTTP")
        << QByteArray() << QByteArray("{'contents':[{'parts':[{'text':'TEXT'}]}]}")
        << gemini_reply("你好 🙂");
    QTest::newRow("xAI") << "grok-4-latest" << QByteArray("POST /v1/chat/completions HTTP")
                         << bearer
                         << QByteArray(
                                "{'messages':[{'content':'You are a test assistant.',"
                                "'role':'system'},{'content':'TEXT','role':'user'}],"
                                "'model':'grok-4-latest','stream':false,'temperature':0}")
                         << chat_reply("你好 🙂");
    QTest::newRow("DashScope")
        << "qwen-plus" << QByteArray("POST /compatible-mode/v1/chat/completions HTTP") << bearer
        << QByteArray("{'messages':[{'content':'TEXT','role':'user'}],'model':'qwen-plus'}")
        << chat_reply("你好 🙂");
    for (const char* model : {"kimi-latest", "moonshot-v1-8k"})
      QTest::newRow(model) << model << QByteArray("POST /v1/chat/completions HTTP") << bearer
                           << QByteArray(
                                  "{'messages':[{'content':'TEXT','role':'user'}],"
                                  "'model':'") +
                                  model + "','temperature':0.3}"
                           << chat_reply("你好 🙂");
  }
  void each_provider_is_asked_in_its_own_format() {
    QFETCH(QString, model);
    QFETCH(QByteArray, start);
    QFETCH(QByteArray, authorization);
    QFETCH(QByteArray, given);
    const PlayedProvider provider({given});
    Asker asker(model, provider.address());
    asker.ask("Was heißt \"猫\"?");
    QCOMPARE(asker.client.asked_name().english, model);
    QTRY_COMPARE(asker.answers, QStringList("你好 🙂"));
    QVERIFY(!asker.client.is_asking());

    QCOMPARE(provider.requests().size(), 1);
    const QByteArray& request = provider.requests()[0];
    QCOMPARE(request.left(start.size()), start);
    const QByteArray headers = request.toLower();  // some versions of Qt write them so
    QVERIFY(headers.contains("\r\ncontent-type: application/json\r\n"));
    QCOMPARE(headers.contains("\r\nauthorization: "), !authorization.isEmpty());
    QVERIFY(request.contains(authorization));
    QByteArray body = request.mid(request.indexOf("\r\n\r\n") + 4);
    const qsizetype text = body.indexOf("Was heißt \\\"猫\\\"?\\nTip for programming questions: ");
    const QByteArray end = "for non-programming questions.";
    QVERIFY(text > 0);
    body.replace(text, body.indexOf(end) + end.size() - text, "TEXT");
    QTEST(body.replace('"', '\''), "body");
  }

  void a_failure_says_what_to_do_data() {
    QTest::addColumn<QString>("model");
    QTest::addColumn<QByteArray>("given");
    QTest::addColumn<QStringList>("parts");  // of the sentence
    const auto add = [](const char* name, const char* model, const QByteArray& given,
                        const QStringList& parts) {
      QTest::newRow(name) << QString(model) << given << parts;
    };
    const QString wrong_key = "The provider does not accept your key for ";
    const QString no_credit = "Your account with the provider of ";
    const QString unknown = "The provider does not know the model ";
    const QString busy = " can't answer at the moment.";
    const QString page = "A web page answered in place of ";
    const QString empty = " gave an empty answer.";
    const QString broken = "The connection broke off in the middle of the answer.";

    add("no model", "", {}, {"Please fill in ai_model_key through the menu bar first."});
    add("no provider", "others", {}, {"No provider is known for the model “others”."});
    add("wrong key", "qwen-plus", error_reply(401, "invalid_api_key", "No."), {wrong_key, "No."});
    for (const char* way : {"Bearer", "Basic realm=\"x\""})
      add(way, "qwen-plus",
          PlayedProvider::reply(401, "{\"message\": \"No.\"}",
                                QByteArray("WWW-Authenticate: ") + way + "\r\n"),
          {wrong_key, "No."});
    add("Gemini, wrong key", "gemini-2.5-pro",
        reply(400,
              "{'error': {'message': 'API key not valid.', 'status': 'INVALID_ARGUMENT',"
              " 'details': [{'reason': 'API_KEY_INVALID'}]}}"),
        {wrong_key});
    add("xAI, wrong key", "grok-4-latest",
        reply(400, "{'code': 'invalid', 'error': 'Incorrect API key provided: SK-SECRET+7.'}"),
        {wrong_key, "The provider says: Incorrect API key provided: ***."});
    add("forbidden", "gemini-2.5-pro", error_reply(403, "x", "<b>key=sk-Secret%2B7</b> is out."),
        {wrong_key, "The provider says: <b>key=***</b> is out."});
    add("no credit", "qwen-plus", error_reply(402, "x", "Pay."), {no_credit});
    add("DashScope, no credit", "qwen-plus", error_reply(400, "Arrearage", "No."), {no_credit});
    add("Moonshot, no credit", "kimi-latest",
        error_reply(429, "exceeded_current_quota_error", "Check your balance."), {no_credit});
    add("xAI, no credit", "grok-4-latest",
        reply(403, "{'code': 'no permission', 'error': 'Your team has no credits.'}"),
        {"API error: Your team has no credits.\nPurchase credits at https://console.x.ai/team/"});
    add("unknown model", "gemini-2.5-pro", error_reply(404, "NOT_FOUND", "No."), {unknown});
    add("too many questions", "kimi-latest", error_reply(429, "rate_limit", "No."), {busy});
    add("provider in trouble", "qwen-plus", reply(502, "<html>Bad Gateway</html>"), {busy});
    add("too long a question", "qwen-plus",
        error_reply(400, "x", "Too  long:\\n" + QByteArray("é").repeated(1000)),
        {"qwen-plus could not answer this question.", "Too long: é", "é…"});
    add("log-in page", "qwen-plus", reply(200, "\n<!DOCTYPE html><p>Welcome"), {page});
    add("nothing in it", "qwen-plus", chat_reply(""), {empty});
    add("no text", "gemini-2.5-pro", reply(200, "{'candidates': [{'index': 0}]}"), {empty});
    add("xAI, no usage", "grok-4-latest",
        reply(200, "{'choices': [{'message': {'content': 'x'}}]}"), {empty});
    add("broken off within a letter", "gemini-2.5-pro", gemini_reply("你好").chopped(8), {broken});
    add("broken off at once", "qwen-plus", reply(200, "{").chopped(1), {broken});
  }
  void a_failure_says_what_to_do() {
    QFETCH(QString, model);
    QFETCH(QByteArray, given);
    QFETCH(QStringList, parts);
    const PlayedProvider provider({given});
    Asker asker(model, provider.address());
    asker.ask();
    QVERIFY(asker.answers.isEmpty());
    QTRY_COMPARE(asker.answers.size(), 1);
    for (const QString& part : parts)
      QVERIFY2(asker.answers[0].contains(part), qPrintable(asker.answers[0]));
    for (const QString& text : {asker.answers[0], asker.chinese}) {
      QVERIFY(!text.contains("%1") && !text.contains("secret", Qt::CaseInsensitive));
      QVERIFY(text.size() < 600);
    }
    QVERIFY(asker.chinese.contains(QRegularExpression("\\p{Han}")));
  }

  void a_model_without_key_is_not_asked() {
    const PlayedProvider provider({chat_reply("x")});
    Asker asker("", provider.address());
    QFile file(asker.folder.filePath("ai_model_words.txt"));
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write("using qwen-plus") > 0);
    file.close();
    asker.models.load(asker.folder.path());
    asker.ask();
    QTRY_COMPARE(asker.answers.size(), 1);
    QVERIFY(asker.answers[0].startsWith("qwen-plus has no key yet."));
  }

  void the_key_goes_only_where_it_belongs_data() {
    QTest::addColumn<QString>("address");
    QTest::addColumn<QString>("sentence");
    const QString bad = "The address for qwen-plus in the file ai_addresses.txt has to begin with ";
    QTest::newRow("in the clear") << "http://example.org" << bad;
    QTest::newRow("a name in front") << "http://localhost@example.org" << bad;
    QTest::newRow("another scheme") << "ftp://localhost" << bad;
    QTest::newRow("no scheme") << "localhost:8080" << bad;
    QTest::newRow("nobody there") << "http://127.0.0.1:1/"
                                  << "AI connection error! Check Netword!";
  }
  void the_key_goes_only_where_it_belongs() {
    QFETCH(QString, address);
    Asker asker("qwen-plus", address);
    asker.ask();
    QTRY_COMPARE(asker.answers.size(), 1);
    QFETCH(QString, sentence);
    QVERIFY2(asker.answers[0].startsWith(sentence), qPrintable(asker.answers[0]));
  }

  void a_redirect_leads_to_no_other_server() {
    const PlayedProvider other({chat_reply("caught")});
    const PlayedProvider provider({PlayedProvider::reply(
        307, {}, "Location: " + other.address().toUtf8() + "/v1/chat/completions\r\n")});
    Asker asker("kimi-latest", provider.address());
    asker.ask();
    QTRY_COMPARE(asker.answers.size(), 1);
    QVERIFY(asker.answers[0].startsWith("A web page answered in place of kimi-latest."));
    QVERIFY(other.requests().isEmpty());
  }

  void a_proxy_of_the_system_is_used() {
    const PlayedProvider proxy({PlayedProvider::reply(403, {})});
    qputenv("https_proxy", proxy.address().toUtf8());
    const auto forget = qScopeGuard([] { qunsetenv("https_proxy"); });
    Asker asker("gemini-2.5-pro", "https://ai.invalid");
    asker.ask();
    QTRY_COMPARE(asker.answers, QStringList("AI connection error! Check Netword!"));
    QVERIFY(proxy.requests().value(0).startsWith("CONNECT ai.invalid:443 "));
    QVERIFY(!proxy.requests().join().contains("Secret"));
  }

  void an_overloaded_provider_is_asked_three_times_data() {
    QTest::addColumn<QString>("model");
    QTest::addColumn<Replies>("replies");
    QTest::addColumn<int>("times");
    QTest::addColumn<QString>("answer");
    QTest::newRow("in vain") << "gemini-2.5-pro" << Replies{overloaded} << 3
                             << "gemini-2.5-pro can't answer at the moment.";
    QTest::newRow("the last one helps")
        << "gemini-2.5-pro" << Replies{overloaded, overloaded, gemini_reply("Yes")} << 3 << "Yes";
    QTest::newRow("others only once")
        << "qwen-plus" << Replies{overloaded} << 1 << "qwen-plus can't answer at the moment.";
  }
  void an_overloaded_provider_is_asked_three_times() {
    QFETCH(QString, model);
    QFETCH(Replies, replies);
    QFETCH(QString, answer);
    const PlayedProvider provider(replies);
    Asker asker(model, provider.address(), {.pause_when_overloaded = 1ms});
    asker.ask();
    QTRY_COMPARE(asker.answers.size(), 1);
    QVERIFY(asker.answers[0].startsWith(answer));
    QTEST(int(provider.requests().size()), "times");
  }

  void nobody_waits_for_ever() {
    const PlayedProvider provider({PlayedProvider::silence()});
    Asker asker("qwen-plus", provider.address(), {.silence = 50ms});
    asker.ask();
    QTRY_COMPARE(asker.answers.size(), 1);
    QVERIFY(asker.answers[0].startsWith("No answer came from qwen-plus in time."));
  }

  void an_answer_without_end_is_refused() {
    const PlayedProvider provider({chat_reply(QByteArray(100'000, 'x'))});
    Asker asker("qwen-plus", provider.address(), {.answer_size = 1000});
    asker.ask();
    QTRY_COMPARE(asker.answers.size(), 1);
    QVERIFY(asker.answers[0].startsWith("The answer of qwen-plus is too long."));
  }

  void one_question_at_a_time() {
    const PlayedProvider provider({PlayedProvider::silence(), chat_reply("Yes")});
    Asker asker("qwen-plus", provider.address());
    const QSignalSpy changed(&asker.client, &AiClient::asking_changed);
    asker.ask("first");
    asker.ask("second");
    QVERIFY(asker.answers.isEmpty());
    QTRY_COMPARE(asker.answers.size(), 1);
    QVERIFY(asker.answers[0].startsWith("Another question is still being answered."));
    QTRY_COMPARE(provider.requests().size(), 1);
    QCOMPARE(changed.size(), 1);

    asker.ask("third");
    asker.client.give_up();
    QVERIFY(!asker.client.is_asking());
    asker.ask("fourth");
    QTRY_COMPARE(asker.answers.size(), 2);
    QCOMPARE(asker.answers[1], "Yes");
    QCOMPARE(changed.size(), 4);
    QVERIFY(provider.requests()[1].contains("\"fourth\\n"));
  }

  void the_client_can_go_during_a_question() {
    const PlayedProvider provider({PlayedProvider::silence()});
    auto asker = std::make_unique<Asker>("qwen-plus", provider.address());
    asker->ask();
    QTRY_COMPARE(provider.requests().size(), 1);
    QElapsedTimer timer;
    timer.start();
    asker.reset();
    QVERIFY(timer.elapsed() < 4000);
  }

  void a_chat_goes_on_only_when_asked_to() {
    const PlayedProvider provider(
        {chat_reply("Tom"), overloaded, chat_reply("Four"), chat_reply("Hi")});
    Asker asker("qwen-plus", provider.address());
    AiChat chat(asker.client);
    const auto sent = [&](const QString& text, bool jixu) {
      const qsizetype count = asker.answers.size();
      chat.chat(text, jixu, asker.keep());
      if (!QTest::qWaitFor([&] { return asker.answers.size() > count; })) return QString();
      const QString request = provider.requests().last();
      const qsizetype start = request.indexOf("\"content\":\"") + 11;
      return request.mid(start, request.indexOf("\\nTip for") - start);
    };
    QCOMPARE(sent("Name a cat.", false), "Name a cat.");
    const QString start = "Question: Name a cat.\\n\\nAnswer: Tom\\n\\n";
    QCOMPARE(sent("Its age?", true), start + "Question: Its age?");
    QCOMPARE(sent("How old?", true), start + "Question: How old?");
    QCOMPARE(sent("Sure?", true),
             start + "Question: How old?\\n\\nAnswer: Four\\n\\nQuestion: Sure?");
    QCOMPARE(sent("Hello", false), "Hello");
  }
};

const AddTest<AiClientTest> add("ai_client_test");
#include "ai_client_test.moc"
