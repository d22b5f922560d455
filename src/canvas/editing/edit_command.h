#pragma once

#include <QPointer>
#include <QUndoCommand>

#include "canvas/editing/undo_state.h"

class CanvasScene;

// An edit on a canvas. It is made already when the command is pushed.
class CanvasEditCommand : public QUndoCommand {
 public:
  CanvasEditCommand(CanvasScene* scene, const UndoState& before, const UndoState& after);

  void undo() override;
  void redo() override;
  int id() const override { return 0; }
  // Only what happens when a line is left becomes a part of the step before.
  bool mergeWith(const QUndoCommand* other) override;
  // Houses open and close only when the line is left in which somebody has typed.
  void add_arrangement(const LineEdit& edit) const;

 private:
  void apply(const UndoState& state);

  const QPointer<CanvasScene> scene_;
  const int load_number_;
  mutable UndoState before_;  // the stack gives its steps as constants only
  mutable UndoState after_;
  std::unique_ptr<CanvasEditCommand> second_part_;
  bool just_pushed_ = true;
};

class CanvasResizeCommand : public QUndoCommand {
 public:
  CanvasResizeCommand(CanvasScene* scene, const QSize& old_size, const QSize& new_size);

  void undo() override { resize(old_size_); }
  void redo() override { resize(new_size_); }

 private:
  void resize(const QSize& size);

  const QPointer<CanvasScene> scene_;
  const QSize old_size_;
  const QSize new_size_;
};
