#include "assist/agent_client.h"

std::optional<QString> find_sm_agent_binary() { return std::nullopt; }

CompletionAgentClient::~CompletionAgentClient() = default;
void CompletionAgentClient::start_binary() {}
void CompletionAgentClient::stop_binary() {}
void CompletionAgentClient::close(QDeadlineTimer) {}
void CompletionAgentClient::send(const Request&) {}
