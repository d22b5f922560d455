#include "voice/utterance_router.h"

Utterance understand(const QString& heard, bool letter_mode_on) {
  // What recognisers tell about their own work: the end of a phrase, a correction.
  const bool is_marker =
      heard.startsWith("@*") || heard == "@revert" || heard == recogniser_is_ready;
  if (heard.isEmpty() || is_marker) return {};
  if (letter_mode_on) return {Utterance::Letters, heard};
  return {Utterance::Text, heard == "none" ? "None" : heard};
}
