#include "browser/cdp_client.h"

#include <QTimer>
#include <QUrl>
#include <QtNetwork/QNetworkAccessManager>
#include <QtNetwork/QNetworkProxy>
#include <QtNetwork/QNetworkReply>
#include <QtWebSockets/QWebSocket>
#include <algorithm>

#include "base/background.h"
#include "base/files.h"

namespace {

using std::chrono_literals::operator""s;

// Also for a browser that is opening a hundred tabs.
constexpr auto longest_silence = 5s;

// Null stands for an answer that will never come.
Result<Json> result_of(const Json& reply) {
  if (reply.is_null())
    return Error{ui_text("The page or the browser has been closed.", "网页或浏览器已关闭。")};
  const Json problem = reply["error"];
  if (!problem.is_null())
    return Error{ui_text("The browser could not do it: %1", "浏览器无法完成此操作：%1")
                     .arg(problem["message"].to_string())};
  const Json exception = reply["result"]["exceptionDetails"];
  if (!exception.is_null())
    return Error{
        ui_text("A script in the page has failed: %1", "网页中的脚本出错：%1")
            .arg(exception["exception"]["description"].to_string(exception["text"].to_string()))};
  return reply["result"];
}

// Whether a page that we knew has made way for another, in which nothing has been called yet.
bool is_of_earlier_page(const Json& reply) {
  const QString problem = reply["error"]["message"].to_string();
  return problem == "Cannot find context with specified id" ||
         problem == "Could not find object with given id";
}

}  // namespace

// From the first question at the port until one side hangs up.
class CdpClient::Connection : public QObject {
 public:
  // Gets the browser's whole message.
  using Reply = std::function<void(const Json&)>;

  explicit Connection(CdpClient& client);
  ~Connection() override { socket_.disconnect(this); }  // or it would still tell of its end

  void wait_for_browser(const std::function<void(Found)>& done) { waiting_.append(done); }
  bool is_ready() const { return is_ready_; }
  QList<Tab> tabs() const;
  void ask(const QString& method, const JsonObject& parameters, const QString& session,
           const Reply& reply);
  void ask_tab(const QString& tab_id, const QString& method, const JsonObject& parameters,
               const Reply& reply);
  // The parameters name a function and its arguments.
  void call(const QString& tab_id, const JsonObject& parameters, const Reply& reply);
  void flush() { socket_.flush(); }

 private:
  struct Page {
    Tab tab;
    QString context;  // each private window has one of its own
    QString session;
    QString world;  // the `globalThis` in which our functions run
  };
  struct Question {
    QString session;
    Reply reply;
  };

  void fetch(const QString& path, const std::function<void(const Json&)>& read);
  void open_socket(const Json& version);
  void find_tabs();
  void end(Found found);
  void take_message(const QString& message);
  void take(const Json& message);
  void take_event(const QString& event, const Json& parameters);
  void forget_session(const QString& session);
  void make_world(const QString& tab_id, const Reply& made);
  Page* find_page(const QString& tab_id);

  CdpClient& client_;
  QNetworkAccessManager network_;
  QWebSocket socket_;
  QTimer silence_;
  QList<std::function<void(Found)>> waiting_;
  bool is_ready_ = false;
  QStringList earlier_tabs_;  // those that were open before us, the oldest first
  QString own_context_;
  QList<Page> pages_;
  QHash<qint64, Question> questions_;
  qint64 last_question_ = 0;
};

CdpClient::Connection::Connection(CdpClient& client) : QObject(&client), client_(client) {
  network_.setProxy(QNetworkProxy::NoProxy);
  socket_.setProxy(QNetworkProxy::NoProxy);
  socket_.setOutgoingFrameSize(QWebSocket::maxOutgoingFrameSize());  // Chromium wants it whole
  connect(&socket_, &QWebSocket::connected, this, &Connection::find_tabs);
  connect(&socket_, &QWebSocket::textMessageReceived, this, &Connection::take_message);
  connect(&socket_, &QWebSocket::stateChanged, this, [this](QAbstractSocket::SocketState state) {
    if (state == QAbstractSocket::UnconnectedState) end(Found::OtherProgram);
  });
  silence_.setSingleShot(true);
  silence_.callOnTimeout(this, [this] { end(Found::OtherProgram); });
  silence_.start(longest_silence);
  fetch("/json/version", [this](const Json& version) {
    fetch("/json/list", [this, version](const Json& pages) {
      for (const Json& page : pages) earlier_tabs_.prepend(page["id"].to_string());
      open_socket(version);
    });
  });
}

void CdpClient::Connection::fetch(const QString& path,
                                  const std::function<void(const Json&)>& read) {
  QNetworkRequest request(QUrl("http://127.0.0.1:" + QString::number(client_.port_) + path));
  request.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                       QNetworkRequest::ManualRedirectPolicy);
  QNetworkReply* reply = network_.get(request);
  reply->setReadBufferSize(10'000'000);  // who sends more is no browser, and silent from then on
  connect(reply, &QNetworkReply::finished, this, [this, reply, read] {
    reply->deleteLater();
    if (reply->error() == QNetworkReply::ConnectionRefusedError) return end(Found::Nobody);
    const Result<Json> answer = parse_json(reply->readAll());
    if (reply->error() != QNetworkReply::NoError || !answer) return end(Found::OtherProgram);
    read(*answer);
  });
}

void CdpClient::Connection::open_socket(const Json& version) {
  // Whoever answers must not send us elsewhere.
  const QString path = QUrl(version["webSocketDebuggerUrl"].to_string()).path();
  if (!path.startsWith("/devtools/browser")) return end(Found::OtherProgram);
  silence_.start();
  socket_.open(QUrl("ws://127.0.0.1:" + QString::number(client_.port_) + path));
}

void CdpClient::Connection::find_tabs() {
  silence_.start();
  ask("Target.getBrowserContexts", {}, {}, [this](const Json& reply) {
    own_context_ = reply["result"]["defaultBrowserContextId"].to_string();
  });
  ask("Target.setDiscoverTargets", {{"discover", true}}, {}, [](const Json&) {});
  // A service worker to which somebody is attached never ends.
  const JsonObject attach{{"autoAttach", true},
                          {"waitForDebuggerOnStart", false},
                          {"flatten", true},
                          {"filter", JsonArray{JsonObject{{"type", "page"}}}}};
  ask("Target.setAutoAttach", attach, {}, [this](const Json& reply) {
    if (!result_of(reply)) return end(Found::OtherProgram);
    std::ranges::stable_sort(pages_, {}, [this](const Page& page) {
      return size_t(earlier_tabs_.indexOf(page.tab.id));  // new ones are last
    });
    silence_.stop();
    is_ready_ = true;
    for (const auto& done : std::exchange(waiting_, {}))
      client_.later([done] { done(Found::Browser); });
  });
}

void CdpClient::Connection::end(Found found) {
  if (client_.connection_.get() != this) return;  // it has ended
  client_.connection_.release()->deleteLater();   // a signal of the socket may have led here
  silence_.stop();
  socket_.abort();
  for (const auto& done : std::exchange(waiting_, {}))
    client_.later([done, found] { done(found); });
  for (const Question& question : std::exchange(questions_, {})) question.reply({});
  if (is_ready_) client_.later([&client = client_] { emit client.disconnected(); });
}

QList<CdpClient::Tab> CdpClient::Connection::tabs() const {
  QList<Tab> tabs;
  for (const Page& page : pages_)
    if ((own_context_.isEmpty() || page.context == own_context_) &&
        !page.tab.url.startsWith("devtools:"))  // the tools for a page count as another one
      tabs.append(page.tab);
  return tabs;
}

void CdpClient::Connection::ask(const QString& method, const JsonObject& parameters,
                                const QString& session, const Reply& reply) {
  questions_.insert(++last_question_, {session, reply});
  JsonObject message{{"id", last_question_}, {"method", method}, {"params", parameters}};
  if (!session.isEmpty()) message.set("sessionId", session);
  socket_.sendTextMessage(json_text(message, {.compact = true, .ascii_only = false}));
}

void CdpClient::Connection::ask_tab(const QString& tab_id, const QString& method,
                                    const JsonObject& parameters, const Reply& reply) {
  const Page* page = find_page(tab_id);
  page ? ask(method, parameters, page->session, reply) : reply({});
}

void CdpClient::Connection::take_message(const QString& message) {
  if (message.size() < 100'000 || !message.startsWith("{\"id\":"))
    return take(parse_json(message).value_or({}));
  // An answer as long as a page. Whoever waits for it doesn't mind what comes in between.
  in_background(
      this, [message] { return parse_json(message).value_or({}); },
      [this](const Json& answer) { take(answer); }, computing_threads());
}

void CdpClient::Connection::take(const Json& message) {
  const auto question = questions_.constFind(message["id"].to_integer());
  if (question == questions_.cend())
    return take_event(message["method"].to_string(), message["params"]);
  const Reply reply = question->reply;
  questions_.erase(question);
  reply(message);
}

void CdpClient::Connection::take_event(const QString& event, const Json& parameters) {
  const Json target = parameters["targetInfo"];
  const Tab tab{target["targetId"].to_string(), target["url"].to_string()};
  if (event == "Target.attachedToTarget")
    pages_.append(
        {tab, target["browserContextId"].to_string(), parameters["sessionId"].to_string(), {}});
  if (event == "Target.targetInfoChanged")
    if (Page* page = find_page(tab.id)) page->tab = tab;
  if (event == "Target.detachedFromTarget") forget_session(parameters["sessionId"].to_string());
}

void CdpClient::Connection::forget_session(const QString& session) {
  pages_.removeIf([&session](const Page& page) { return page.session == session; });
  // The browser answers no question to a tab that is closed under an alert.
  QList<Reply> unanswered;
  for (auto question = questions_.begin(); question != questions_.end();) {
    const bool is_lost = question->session == session;
    if (is_lost) unanswered.append(question->reply);
    question = is_lost ? questions_.erase(question) : std::next(question);
  }
  for (const Reply& reply : unanswered) reply({});
}

void CdpClient::Connection::call(const QString& tab_id, const JsonObject& parameters,
                                 const Reply& reply) {
  const auto call_in_world = [this, tab_id, parameters](const Reply& answered) {
    const Page* page = find_page(tab_id);
    JsonObject whole = parameters;
    if (page) whole.set("objectId", page->world);
    ask_tab(tab_id, "Runtime.callFunctionOn", whole, answered);
  };
  const auto call_in_new_world = [this, tab_id, reply, call_in_world] {
    make_world(tab_id, [reply, call_in_world](const Json& made) {
      result_of(made) ? call_in_world(reply) : reply(made);
    });
  };
  const Page* page = find_page(tab_id);
  if (!page || page->world.isEmpty()) return call_in_new_world();
  call_in_world([reply, call_in_new_world](const Json& answer) {
    is_of_earlier_page(answer) ? call_in_new_world() : reply(answer);
  });
}

// The number of a context is soon given to another one, perhaps to that of the next page's scripts;
// an object is known by a name that no other ever gets.
void CdpClient::Connection::make_world(const QString& tab_id, const Reply& made) {
  const JsonObject world{{"frameId", tab_id}, {"worldName", "dromble"}};
  ask_tab(tab_id, "Page.createIsolatedWorld", world, [this, tab_id, made](const Json& context) {
    if (!result_of(context)) return made(context);
    const JsonObject question{{"contextId", context["result"]["executionContextId"]},
                              {"expression", "globalThis"}};
    ask_tab(tab_id, "Runtime.evaluate", question, [this, tab_id, made](const Json& global) {
      if (Page* page = find_page(tab_id))
        page->world = global["result"]["result"]["objectId"].to_string();
      made(global);
    });
  });
}

CdpClient::Connection::Page* CdpClient::Connection::find_page(const QString& tab_id) {
  const auto page =
      std::ranges::find(pages_, tab_id, [](const Page& other) { return other.tab.id; });
  return page == pages_.end() ? nullptr : &*page;
}

CdpClient::CdpClient(int port) : port_(port) {}
CdpClient::~CdpClient() = default;

void CdpClient::later(const std::function<void()>& call) {
  QMetaObject::invokeMethod(this, call, Qt::QueuedConnection);
}

void CdpClient::connect_to_browser(const std::function<void(Found)>& done) {
  if (is_connected()) return later([done] { done(Found::Browser); });
  if (!connection_) connection_ = std::make_unique<Connection>(*this);
  connection_->wait_for_browser(done);
}

bool CdpClient::is_connected() const { return connection_ && connection_->is_ready(); }

QList<CdpClient::Tab> CdpClient::tabs() const {
  return is_connected() ? connection_->tabs() : QList<Tab>();
}

void CdpClient::call_function(const QString& tab_id, const QString& function, const Json& argument,
                              const Answer& answer) {
  const auto read = [this, answer](const Json& reply) {
    const Result<Json> result = result_of(reply);
    later([answer, result] { answer(result ? (*result)["result"]["value"] : result); });
  };
  if (!is_connected()) return read({});
  connection_->call(tab_id,
                    {{"functionDeclaration", function},
                     {"arguments", JsonArray{JsonObject{{"value", argument}}}},
                     {"returnByValue", true}},
                    read);
}

void CdpClient::open_tab(const Answer& answer) {
  const auto read = [this, answer](const Json& reply) {
    const Result<Json> result = result_of(reply);
    later([answer, result] { answer(result ? (*result)["targetId"] : result); });
  };
  if (!is_connected()) return read({});
  connection_->ask("Target.createTarget", {{"url", "about:blank"}}, {}, read);
}

void CdpClient::bring_to_front(const QString& tab_id, const Answer& answer) {
  const auto read = [this, answer](const Json& reply) {
    later([answer, result = result_of(reply)] { answer(result); });
  };
  if (!is_connected()) return read({});
  connection_->ask("Target.activateTarget", {{"targetId", tab_id}}, {}, read);
}

void CdpClient::print_to_pdf(const QString& tab_id, const QString& file_path,
                             const std::function<void(const Result<>&)>& done) {
  const auto write = [this, file_path, done](const Json& reply) {
    in_background(
        this,
        [file_path, result = result_of(reply)]() -> Result<> {
          if (!result) return Error{result.error()};
          return write_file(file_path,
                            QByteArray::fromBase64((*result)["data"].to_string().toLatin1()));
        },
        done);
  };
  if (!is_connected()) return write({});
  connection_->ask_tab(tab_id, "Page.printToPDF", {}, write);
}

void CdpClient::flush() {
  if (connection_) connection_->flush();
}
