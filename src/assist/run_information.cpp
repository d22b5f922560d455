#include "assist/run_information.h"

#include "base/python_text.h"

bool is_read_at_once(const DebugAgentState& agent) {
  return character_count(agent.source_code_info.text) <= most_characters_at_once;
}

JsonObject run_information(const DebugRecords&, Language) { return {}; }
