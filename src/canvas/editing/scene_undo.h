#pragma once

#include <functional>

#include "canvas/editing/line_cursor.h"
#include "canvas/editing/recorded_text.h"

class CanvasScene;
class QUndoStack;

// Makes undo steps of what happens to the lines, and brings back how they were. Every recorded edit
// also sends the text on its way to the file.
class SceneUndo {
 public:
  using Kind = UndoState::Kind;

  explicit SceneUndo(CanvasScene& scene) : scene_(scene) {}

  bool inundo = false;  // nothing is recorded

  // Makes one step of an edit. What was typed before becomes a step of its own first; afterwards
  // the canvas is settled and laid out. Within another recorded edit it is a part of that one.
  // `edit` changes the document and does not settle it. Gives what it has done to the lines.
  LineEdit record(Kind kind, const std::function<void()>& edit);
  // The same right after record_typing(). `edit` can still fill in the cursors.
  LineEdit record_more(Kind kind, const std::function<void()>& edit,
                       const UndoCursors& cursors = {});
  // Takes that back by a step of its own, when nothing else has changed since.
  void take_back(const LineEdit& edit);
  // Of what was typed. The line stays in edit, and the houses wait until it is left.
  void record_typing();

  // Within a recorded edit, before a line gets or loses pictures.
  void old_line_stored(const LinePtr& line);

  // Changes the colour of a line, which is a step that leaves the file alone.
  void set_color(const LinePtr& line, const QColor& color);

  // A new text was loaded. No earlier step fits it.
  void begin_with(const QString& text);
  // The text of the file after the last step.
  const QString& recorded_text() { return recorded_text_.text(); }

  // With what was typed since the line was entered as a step of its own.
  void undo();
  void redo();

  // For steps that need more than record() knows. The text is added here, whatever it is now.
  void push_undo_command(const UndoState& old_state, const UndoState& new_state);
  // Called by the steps.
  void restore_state(const UndoState& state);

 private:
  // Where a restored state is shown.
  struct Place {
    LinePtr line;
    std::optional<int> number = {};  // in the file, for when the line is gone
    int index = -1;
  };

  void go(bool (QUndoStack::*can)() const, void (QUndoStack::*step)());
  // False when nothing has changed that a step could take back.
  bool push_edit(Kind kind, const LineEdit& edit, const UndoCursors& cursors = {});
  void push(const UndoState& old_state, const UndoState& new_state);
  bool take_pictures(UndoState& old_state, UndoState& new_state);
  static Place place_of(const UndoState& state, const std::optional<LineCursor>& cursor);
  void bring_back_lines(const UndoState& state);
  void check_text();
  void show(Place place, const std::optional<LineCursor>& cursor);

  CanvasScene& scene_;
  RecordedText recorded_text_;
  decltype(UndoState::pictures) old_pictures_;  // of lines that change
  bool is_recording_ = false;
  // While a step is undone or redone: where the user was, and what is shown afterwards.
  std::optional<LineCursor> cursor_;
  Place place_;
};
