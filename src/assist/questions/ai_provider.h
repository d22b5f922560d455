#pragma once

#include <QJsonObject>

#include "base/result.h"

struct AiQuestion {
  QString text;
  QString model;
  QString key;
};

// A question in the form in which the model's provider takes it.
struct AiRequest {
  QString address;  // can hold the key, so it is shown nowhere
  QJsonObject body;
  QString (*read_answer)(const QJsonObject& reply);
  QByteArray authorization = {};
  bool ask_again_when_overloaded = false;
};

extern const char ai_addresses_file[];

// Each provider has a published address. A line in `addresses` gives another one to the models
// whose names begin with its first word: "gemini https://example.org".
Result<AiRequest> make_ai_request(const AiQuestion& question, const QString& addresses);

struct AiReply {
  int http_status = 0;  // 0 when nobody answered
  QByteArray body = {};
  bool is_whole = true;
};
// The model's text, or what the user can do. What the provider says about a failure comes along,
// without the key.
Result<QString> read_ai_reply(const AiQuestion& question, const AiRequest& request,
                              const AiReply& reply);
