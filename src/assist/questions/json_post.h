#pragma once

#include <chrono>
#include <functional>

#include "base/ordered_json.h"

struct JsonPost {
  JsonObject dicta;
  QString client_id;  // tells the service who posts
  QString url;
  std::chrono::milliseconds silence = std::chrono::seconds(10);
};

// Posts JSON to a web service. `done` gets "status" and, with "success", the "response"; with
// "error" a "message". Nobody is called when the owner has gone.
void send_data(QObject* owner, const JsonPost& post,
               const std::function<void(const JsonObject& result)>& done);
