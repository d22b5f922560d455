#pragma once

#include "canvas/document/canvas_boxes.h"

struct FoundLine;

// The voice input as the canvases see it. It belongs to the main window; without it nobody listens.
class VoiceInput {
 public:
  virtual ~VoiceInput() = default;

  // Whether it listens.
  virtual bool vosk_ready() const { return false; }
  // Whether spoken commands are for code, or will be when the present stage is over.
  virtual bool edits_code() const { return true; }

  // What shows the numbers by which it is chosen now. No number means two things.
  enum class Numbered { Nothing, Lines, LinesAndPlaces, Folders };
  virtual Numbered numbered() const { return Numbered::Nothing; }
  // The lines that numbers choose, by label: those of the canvas that has told them last.
  virtual void set_voice_choose_lines_list(const QList<LinePtr>& /*lines*/) {}
  virtual QList<LinePtr> voice_choose_lines_list() const { return {}; }

  // The user has clicked into a text: words go there again.
  virtual void backto_daima() {}

  // Takes marked text or the current line into the voice field, as its whole text or, without
  // `clean`, at its cursor.
  virtual void chuli_bianji_command(bool /*clean*/ = true) {}
  // Puts other text there, which can go behind the function with this header.
  virtual void keep_text(const QString& /*text*/, const FoundLine& /*header*/) {}
  // The line that is edited in the field ("bianji" is to edit); none when there is none any more.
  virtual LinePtr bianji_line() const { return nullptr; }
};
