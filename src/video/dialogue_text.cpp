/*
 * Sorts the lines of a typed text into dialogue entries and lines without a speaker.
 */
#include "video/dialogue_text.h"

#include "base/python_text.h"

TypedDialogue read_dialogue(const QString& text) {
  TypedDialogue dialogue;
  for (const QString& line : split_lines(text)) {
    // Only the first colon splits: "Ann: at 10:30" gives "Ann" and "at 10:30".
    const qsizetype colon = line.indexOf(':');
    if (colon >= 0) {
      dialogue.entries += {strip(line.first(colon)), strip(line.sliced(colon + 1))};
    } else if (!is_blank(line)) {
      dialogue.lines_without_speaker += strip(line);
      dialogue.has_wide_colons |= line.contains(u'：');
    }
  }
  return dialogue;
}
