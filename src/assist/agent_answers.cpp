#include "assist/agent_answers.h"

AgentAnswers::AgentAnswers(ServerRelay& relay, CanvasHost& host, AgentWindow& window,
                           const Records& records, const QString& scraper_folder)
    : relay_(relay),
      host_(host),
      window_(window),
      records_(records),
      scraper_folder_(scraper_folder) {
  connect(&relay_, &ServerRelay::answered, this, &AgentAnswers::receive_from_https);
}

void AgentAnswers::ask_for_function(const FunctionQuestion&, const FunctionAnswer&) {}
void AgentAnswers::receive_from_https(const Json&, const AgentRequest&) {}
