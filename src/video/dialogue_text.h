#pragma once

#include "video/render_job.h"

// A dialogue as somebody has typed it, one entry for each line "Speaker: Text".
struct TypedDialogue {
  QList<DialogueEntry> entries;
  QStringList lines_without_speaker;  // these are in no entry; empty lines don't count
  bool has_wide_colons = false;       // as Chinese keyboards write them; such lines have no speaker
};

TypedDialogue read_dialogue(const QString& text);
