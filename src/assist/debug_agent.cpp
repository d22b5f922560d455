#include "assist/debug_agent.h"

DebugAgent::DebugAgent(ServerRelay& relay, CanvasHost& host, AgentWindow& window,
                       DebugAgentWindow& dialogs, const DebugRecords& records)
    : relay_(relay), host_(host), window_(window), dialogs_(dialogs), records_(records) {}

void DebugAgent::debug_agent() {}
void DebugAgent::try_ask_ai_for_other_possibilities() {}
void DebugAgent::upload_debug_result() {}
void DebugAgent::take_ended_run() {}
void DebugAgent::watch_new_code(const QString&) {}
void DebugAgent::process_fuwuqi_info(const Json&, const AgentRequest&) {}
