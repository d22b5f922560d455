#include "assist/questions/ai_client.h"

#include <QFileInfo>
#include <QJsonDocument>
#include <QTimer>
#include <QtNetwork/QNetworkAccessManager>
#include <QtNetwork/QNetworkReply>

#include "assist/questions/ai_model_keys.h"
#include "assist/questions/ai_provider.h"
#include "assist/questions/web_request.h"
#include "base/background.h"
#include "base/files.h"

namespace {

constexpr char programming_tip[] =
    "\nTip for programming questions: Unless otherwise specified, programming questions use Python "
    "by default. When writing a program, you should write as many targets as possible, such as "
    "button, widget ,layout and other controls, into class properties so that I can trace the data "
    "later. And put all lines of code into function structures whenever possible,so that I can "
    "trace the data later.When the code file contains the main logic, you must use the main() "
    "function, do not run the code directly in the global scope. Please ignore this tip for "
    "non-programming questions.";

}  // namespace

// One question, until it is answered or given up.
class AiClient::Asking : public QObject {
 public:
  Asking(AiClient& client, const AiQuestion& question)
      : QObject(&client), client_(client), question_(question) {
    silence_.setSingleShot(true);
    silence_.callOnTimeout([this] {
      tell(
          Error{ui_text("No answer came from %1 in time. Please ask again later, or choose another "
                        "model.",
                        "%1 没有及时回答。请稍后再问，或选择其他模型。")
                    .arg(question_.model)});
    });
    silence_.start(client.limits_.silence);
    const QString addresses_path = client.res_folder_path_ + '/' + ai_addresses_file;
    in_background(
        this, [question, addresses_path] { return find_way(question, addresses_path); },
        [this](const Result<Way>& way) {
          if (!way) return tell(Error{way.error()});
          request_ = way->request;
          network_.setProxy(way->proxy);
          send();
        });
  }

 private:
  struct Way {
    AiRequest request;
    QNetworkProxy proxy;
  };

  // Can take long.
  static Result<Way> find_way(const AiQuestion& question, const QString& addresses_path) {
    QString addresses;
    if (QFileInfo::exists(addresses_path)) {
      const Result<QString> text = read_text(addresses_path);
      if (!text) return Error{text.error()};
      addresses = *text;
    }
    const Result<AiRequest> request = make_ai_request(question, addresses);
    if (!request) return Error{request.error()};
    return Way{*request, find_proxy(QUrl(request->address))};
  }

  void send() {
    ++times_sent_;
    QNetworkRequest request = web_request(QUrl(request_.address));
    request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
    if (!request_.authorization.isEmpty())
      request.setRawHeader("Authorization", request_.authorization);
    QNetworkReply* reply =
        network_.post(request, QJsonDocument(request_.body).toJson(QJsonDocument::Compact));
    connect(reply, &QNetworkReply::readyRead, this, [this, reply] {
      silence_.start();
      if (reply->bytesAvailable() > client_.limits_.answer_size)
        tell(Error{ui_text("The answer of %1 is too long. Please ask for less at once.",
                           "%1 的回答太长。请一次少问一些。")
                       .arg(question_.model)});
    });
    connect(reply, &QNetworkReply::finished, this, [this, reply] {
      reply->deleteLater();
      read({reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(), reply->readAll(),
            reply->error() == QNetworkReply::NoError});
    });
  }

  void read(const AiReply& reply) {
    const Result<QString> answer = read_ai_reply(question_, request_, reply);
    if (answer || reply.http_status != 503 || !request_.ask_again_when_overloaded)
      return tell(answer);
    // Also after the last time: who is told at once asks again at once.
    QTimer::singleShot(client_.limits_.pause_when_overloaded, this, [this, answer] {
      if (times_sent_ < 3)
        send();
      else
        tell(answer);
    });
  }

  void tell(const Result<QString>& answer) {
    if (!std::exchange(is_told_, true)) client_.finish(answer);
  }

  AiClient& client_;
  const AiQuestion question_;
  AiRequest request_;
  int times_sent_ = 0;
  bool is_told_ = false;
  QTimer silence_;
  QNetworkAccessManager network_;
};

AiClient::AiClient(const AiModelKeys& models, const QString& res_folder_path, QObject* parent,
                   const AiLimits& limits)
    : AnswerSource(parent), models_(models), res_folder_path_(res_folder_path), limits_(limits) {}

AiClient::~AiClient() = default;

void AiClient::ask_ai_normal_once(const QString& text, const Answer& answer) {
  if (asking_) {
    const auto refuse = [this, answer, times = times_given_up_] {
      if (times == times_given_up_)
        answer(
            Error{ui_text("Another question is still being answered. Please wait for its answer, "
                          "or cancel it.",
                          "另一个问题还在回答中。请等待它的回答，或将其取消。")});
    };
    QMetaObject::invokeMethod(this, refuse, Qt::QueuedConnection);
    return;
  }
  answer_ = answer;
  asked_model_ = models_.current_ai_model();
  asking_ = std::make_unique<Asking>(
      *this, AiQuestion{text + programming_tip, asked_model_, models_.current_ai_model_key()});
  emit asking_changed();
}

void AiClient::give_up() {
  ++times_given_up_;
  if (!asking_) return;
  asking_.reset();
  answer_ = nullptr;
  asked_model_.clear();
  emit asking_changed();
}

void AiClient::finish(const Result<QString>& result) {
  asking_.release()->deleteLater();  // its own signal has led here
  const Answer answer = std::exchange(answer_, nullptr);
  asked_model_.clear();
  emit asking_changed();
  answer(result);
}
