#include "canvas/canvas_widget.h"

#include <QShortcut>
#include <QVBoxLayout>

#include "canvas/canvas_data_window.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"

CanvasWidget::CanvasWidget(CanvasHost& main_window, QWidget* parent, bool folder_canvas_scene)
    : QWidget(parent),
      undo_action_menu(new QAction("Undo 21", this)),
      redo_action_menu(new QAction("Redo 22", this)),
      host_(main_window) {
  canvas_view_ = new CanvasView(this, this);
  json_window_ = new CanvasJsonWindow(this);
  canvas_scene_ = new CanvasScene(this, canvas_view_, folder_canvas_scene);
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(10, 0, 10, 0);
  layout->addWidget(canvas_view_);

  const auto add = [this](QAction* action, const char* keys, auto changed, auto step) {
    action->setShortcut(QKeySequence(keys));
    action->setShortcutContext(Qt::WidgetWithChildrenShortcut);  // other canvases have the same
    action->setEnabled(false);
    addAction(action);
    connect(&undo_stack, changed, action, &QAction::setEnabled);
    connect(action, &QAction::triggered, this, [this, step] { (canvas_scene_->undo().*step)(); });
  };
  add(undo_action_menu, "Ctrl+Z", &QUndoStack::canUndoChanged, &SceneUndo::undo);
  add(redo_action_menu, "Ctrl+Shift+Z", &QUndoStack::canRedoChanged, &SceneUndo::redo);

  const auto* pictures = new QShortcut(QKeySequence("Ctrl+G"), this);
  connect(pictures, &QShortcut::activated, this,
          [this] { canvas_scene_->All_instead_line_use_pic_item(); });
}

// The line in edit records what was typed when it loses the focus, for which the undo stack has to
// be there still.
CanvasWidget::~CanvasWidget() {
  canvas_scene_->edit().leave();
  delete canvas_view_;
}
