#include "canvas/editing/edit_command.h"

#include "canvas/canvas_scene.h"
#include "canvas/editing/scene_undo.h"

CanvasEditCommand::CanvasEditCommand(CanvasScene* scene, const UndoState& before,
                                     const UndoState& after)
    : scene_(scene), load_number_(scene->load_number), before_(before), after_(after) {}

void CanvasEditCommand::undo() {
  if (second_part_) second_part_->undo();
  apply(before_);
}

void CanvasEditCommand::redo() {
  if (std::exchange(just_pushed_, false)) return;
  apply(after_);
  if (second_part_) second_part_->redo();
}

bool CanvasEditCommand::mergeWith(const QUndoCommand* other) {
  const auto& edit = static_cast<const CanvasEditCommand&>(*other);
  if (edit.after_.kind != UndoState::Kind::leave_line || !scene_) return false;
  if (second_part_) return second_part_->mergeWith(other);
  second_part_ = std::make_unique<CanvasEditCommand>(scene_, edit.before_, edit.after_);
  second_part_->just_pushed_ = false;
  return true;
}

void CanvasEditCommand::add_arrangement(const LineEdit& edit) const {
  const auto add = [](LinesState& state, const LinesState& later) {
    state.arranged.columns += later.arranged.columns;
    state.no_longer_arranged.columns += later.no_longer_arranged.columns;
    if (later.arranged.houses == later.no_longer_arranged.houses) return;
    state.arranged.houses = later.arranged.houses;
    state.no_longer_arranged.houses = later.no_longer_arranged.houses;
  };
  add(before_, edit.before);
  add(after_, edit.after);
}

void CanvasEditCommand::apply(const UndoState& state) {
  if (scene_ && scene_->load_number == load_number_)
    scene_->undo().restore_state(state);
  else
    setObsolete(true);  // closed, or read again from the file: these lines are gone
}

CanvasResizeCommand::CanvasResizeCommand(CanvasScene* scene, const QSize& old_size,
                                         const QSize& new_size)
    : QUndoCommand(QString("Resize canvas to %1x%2").arg(new_size.width()).arg(new_size.height())),
      scene_(scene),
      old_size_(old_size),
      new_size_(new_size) {}

void CanvasResizeCommand::resize(const QSize& size) {
  if (scene_)
    scene_->setSceneRect(QRect(QPoint(0, 0), size));
  else
    setObsolete(true);
}
