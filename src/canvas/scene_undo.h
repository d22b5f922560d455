#pragma once

#include <functional>

#include "canvas/undo_state.h"

class CanvasScene;

// Makes undo steps of what happens to the lines, and brings back how they were. Every recorded edit
// also sends the text on its way to the file.
class SceneUndo {
 public:
  using Kind = UndoState::Kind;

  explicit SceneUndo(CanvasScene& scene) : scene_(scene) {}

  // Makes one step of an edit. What was typed before becomes a step of its own first; afterwards
  // the canvas is settled and laid out. Within another recorded edit it is a part of that one.
  // `edit` changes the document and does not settle it.
  void record(Kind kind, const std::function<void()>& edit);
  // Of what was typed. The line stays in edit, and the houses wait until it is left.
  void record_typing();
  // The text that was loaded.
  void begin_with(const QString& text) { recorded_text_ = text; }

  // With what was typed since the line was entered as a step of its own.
  void undo();
  void redo();

  void push_undo_command(UndoState old_state, UndoState new_state);
  // Called by the steps.
  void restore_state(const UndoState& state);

 private:
  struct Place {
    LinePtr line;
    int index = -1;
  };

  void push_edit(Kind kind);
  void bring_back_lines(const UndoState& state);
  void check_text(const QString& expected);
  void show(const Place& place, bool was_in_edit, const UndoState& state);

  CanvasScene& scene_;
  QString recorded_text_;
  bool is_recording_ = false;
};
