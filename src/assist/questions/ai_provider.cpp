#include "assist/questions/ai_provider.h"

#include <QJsonArray>
#include <QJsonDocument>

#include "assist/questions/web_request.h"
#include "base/python_text.h"

const char ai_addresses_file[] = "ai_addresses.txt";

namespace {

QJsonObject chat_message(const QString& role, const QString& content) {
  return {{"role", role}, {"content", content}};
}

QString chat_answer(const QJsonObject& reply) {
  return reply["choices"][0]["message"]["content"].toString();
}

AiRequest request_generate_content(const QString& base, const AiQuestion& question) {
  const QJsonObject part{{"text", question.text}};
  const QJsonObject content{{"parts", QJsonArray{part}}};
  const auto read_answer = [](const QJsonObject& reply) {
    QString text;
    for (const QJsonValue& each : reply["candidates"][0]["content"]["parts"].toArray())
      text += each["text"].toString();
    return text;
  };
  return {.address = base + "/v1beta/models/" + QUrl::toPercentEncoding(question.model) +
                     ":generateContent?key=" + QUrl::toPercentEncoding(question.key),
          .body = {{"contents", QJsonArray{content}}},
          .read_answer = read_answer,
          .ask_again_when_overloaded = true};
}

AiRequest request_chat_completion_test(const QString& base, const AiQuestion& question) {
  const auto read_answer = [](const QJsonObject& reply) {
    const QJsonValue usage = reply["usage"];
    const bool is_complete =
        usage["prompt_tokens"].isDouble() && usage["completion_tokens"].isDouble();
    return is_complete ? chat_answer(reply) : QString();
  };
  return {.address = base + "/v1/chat/completions",
          .body = {{"messages", QJsonArray{chat_message("system", "You are a test assistant."),
                                           chat_message("user", question.text)}},
                   {"model", question.model},
                   {"stream", false},
                   {"temperature", 0}},
          .read_answer = read_answer,
          .authorization = "Bearer " + question.key.toUtf8()};
}

AiRequest ask_compatible_chat_once(const QString& base, const AiQuestion& question) {
  return {.address = base + "/compatible-mode/v1/chat/completions",
          .body = {{"messages", QJsonArray{chat_message("user", question.text)}},
                   {"model", question.model}},
          .read_answer = &chat_answer,
          .authorization = "Bearer " + question.key.toUtf8()};
}

AiRequest ask_moonshot_chat(const QString& base, const AiQuestion& question) {
  return {.address = base + "/v1/chat/completions",
          .body = {{"messages", QJsonArray{chat_message("user", question.text)}},
                   {"model", question.model},
                   {"temperature", 0.3}},
          .read_answer = &chat_answer,
          .authorization = "Bearer " + question.key.toUtf8()};
}

constexpr struct {
  const char* models;  // how their names begin
  const char* address;
  AiRequest (*request)(const QString& base, const AiQuestion& question);
} ai_providers[] = {
    {"gemini", "https://generativelanguage.googleapis.com", &request_generate_content},
    {"grok", "https://api.x.ai", &request_chat_completion_test},
    {"kimi", "https://api.moonshot.cn", &ask_moonshot_chat},
    {"moonshot", "https://api.moonshot.cn", &ask_moonshot_chat},
    {"qwen", "https://dashscope.aliyuncs.com", &ask_compatible_chat_once},
};

struct AiFailure {
  QList<int> http_statuses;
  QList<QByteArray> words;  // each tells it as well, whatever the status
  UiText text;
};

// The first that fits holds.
const QList<AiFailure>& ai_failures() {
  static const QList<AiFailure> failures = {
      {{402},
       {"exceeded_current_quota_error", "Arrearage", "FreeTierOnly"},
       ui_text(
           "Your account with the provider of %1 has no credit left. Please top it up there, or "
           "choose another model.",
           "您在 %1 服务商处的账户余额不足。请先充值，或选择其他模型。")},
      {{401, 403},
       {"API_KEY_INVALID", "Incorrect API key"},
       ui_text("The provider does not accept your key for %1. Please choose the model again in the "
               "menu “AI Model” and enter a valid key.",
               "服务商不接受 %1 的密钥。请在“AI 模型”菜单中重新选择该模型并输入有效的密钥。")},
      {{404, 410},
       {"model_not_found", "Model not found"},
       ui_text("The provider does not know the model %1 any more, or your account can't use it. "
               "Please choose another one in the menu “AI Model”.",
               "服务商已不提供模型 %1，或您的账户无权使用。请在“AI 模型”菜单中选择其他模型。")},
      {{429, 500},
       {},
       ui_text("%1 can't answer at the moment. Please ask again in a few minutes, or choose "
               "another model.",
               "%1 暂时无法回答。请过几分钟再问，或选择其他模型。")},
  };
  return failures;
}

UiText failure_text(const AiReply& reply) {
  const int status = std::min(reply.http_status, 500);  // above it, the provider has trouble, too
  for (const AiFailure& failure : ai_failures()) {
    const auto is_said = [&reply](const QByteArray& word) { return reply.body.contains(word); };
    if (failure.http_statuses.contains(status) ||
        std::any_of(failure.words.begin(), failure.words.end(), is_said))
      return failure.text;
  }
  return ui_text("%1 could not answer this question. Please change it, or choose another model.",
                 "%1 无法回答这个问题。请修改问题，或选择其他模型。");
}

QString provider_message(const QJsonObject& reply, const QString& key) {
  const QJsonValue error = reply["error"];
  QString message = error.toString(error["message"].toString(reply["message"].toString()));
  for (const QString& secret : {key, QString(QUrl::toPercentEncoding(key))})
    message.replace(secret, "***", Qt::CaseInsensitive);
  message = message.simplified();
  const QString start = first_characters(message, 300);
  return start == message ? message : start + "…";
}

}  // namespace

Result<AiRequest> make_ai_request(const AiQuestion& question, const QString& addresses) {
  const QString& model = question.model;
  if (model.isEmpty())
    return Error{ui_text("Please fill in ai_model_key through the menu bar first.",
                         "请先在“AI 模型”菜单中选择模型并输入密钥。")};
  const auto provider = std::ranges::find_if(
      ai_providers, [&model](const auto& each) { return model.startsWith(each.models); });
  if (provider == std::end(ai_providers))
    return Error{ui_text("No provider is known for the model “%1”. Please choose another one in "
                         "the menu “AI Model”.",
                         "没有已知的服务商提供模型“%1”。请在“AI 模型”菜单中选择其他模型。")
                     .arg(model)};
  if (question.key.isEmpty())
    return Error{ui_text("%1 has no key yet. Please choose it in the menu “AI Model” and enter "
                         "your key.",
                         "%1 还没有密钥。请在“AI 模型”菜单中选择它并输入密钥。")
                     .arg(model)};

  QString base = provider->address;
  for (const QString& line : split_lines(addresses))
    if (const QStringList words = split_words(line);
        words.size() == 2 && model.startsWith(words[0]))
      base = words[1];
  while (base.endsWith('/')) base.chop(1);
  if (!is_safe_address(QUrl(base)))
    return Error{ui_text("The address for %1 in the file %2 has to begin with https:// (http:// is "
                         "only for this computer). Please correct it.",
                         "文件 %2 中 %1 的地址必须以 https:// 开头（http:// 仅限本机）。请更正。")
                     .arg(model, ai_addresses_file)};
  return provider->request(base, question);
}

Result<QString> read_ai_reply(const AiQuestion& question, const AiRequest& request,
                              const AiReply& reply) {
  const int status = reply.http_status;
  if (status == 0)
    return Error{ui_text("AI connection error! Check Netword!", "AI 连接错误！请检查网络！")};
  const bool is_good = status >= 200 && status < 300;
  if (is_good && !reply.is_whole)
    return Error{ui_text("The connection broke off in the middle of the answer. Please ask again.",
                         "回答过程中连接中断。请重新提问。")};
  const QJsonObject content = QJsonDocument::fromJson(reply.body).object();
  if (const QString text = request.read_answer(content); !is_blank(text)) return text;

  const bool is_page = content.isEmpty() && reply.body.trimmed().startsWith('<');
  if ((status < 500 && is_page) || (status >= 300 && status < 400))
    return Error{
        ui_text("A web page answered in place of %1. Please check whether your network asks "
                "you to log in, and the address in the file %2 if you have one there.",
                "回答的不是 %1，而是一个网页。请检查网络是否需要登录；如果文件 %2 "
                "中填有地址，也请检查。")
            .arg(question.model, ai_addresses_file)};
  const QString message = provider_message(content, question.key);
  if (status == 403 && content.contains("code") && content["error"].isString())
    return Error{ui_text("API error: %1\nPurchase credits at https://console.x.ai/team/default",
                         "API 错误：%1\n请在此购买额度：https://console.x.ai/team/default")
                     .arg(message)};
  if (is_good && message.isEmpty())
    return Error{ui_text("%1 gave an empty answer. Please ask again, or in other words.",
                         "%1 的回答是空的。请重新提问，或换一种说法。")
                     .arg(question.model)};
  const UiText text = failure_text(reply).arg(question.model);
  if (message.isEmpty()) return Error{text};
  return Error{
      {text.english + " The provider says: " + message, text.chinese + "服务商的说明：" + message}};
}
