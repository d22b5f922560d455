#pragma once

#include "canvas/document/canvas_boxes.h"

// The voice input as the canvases see it. It belongs to the main window; without it nobody listens.
class VoiceInput {
 public:
  virtual ~VoiceInput() = default;

  // Whether it listens. Then lines show the numbers that choose them.
  virtual bool vosk_ready() const { return false; }
  // Whether spoken commands are for code, or will be when the present stage is over.
  virtual bool edits_code() const { return true; }
  // The next spoken number says at which line to paste.
  virtual void choose_paste_place() {}

  // The lines that numbers choose, by label: those of the canvas that has told them last.
  virtual void set_voice_choose_lines_list(const QList<LinePtr>& /*lines*/) {}
  virtual QList<LinePtr> voice_choose_lines_list() const { return {}; }
};
