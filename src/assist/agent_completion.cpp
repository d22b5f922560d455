#include "assist/agent_completion.h"

void AgentCompletion::switch_on() {}
void AgentCompletion::switch_off() {}
void AgentCompletion::close(QDeadlineTimer) {}
void AgentCompletion::send_message_to_super(const CompletionRequest&) {}
