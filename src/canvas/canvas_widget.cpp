#include "canvas/canvas_widget.h"

#include <QShortcut>
#include <QVBoxLayout>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"

CanvasWidget::CanvasWidget(CanvasHost& main_window, QWidget* parent, bool folder_canvas_scene)
    : QWidget(parent), host_(main_window) {
  canvas_view_ = new CanvasView(this, this);
  canvas_scene_ = new CanvasScene(this, canvas_view_, folder_canvas_scene);
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(10, 0, 10, 0);
  layout->addWidget(canvas_view_);

  const auto* pictures = new QShortcut(QKeySequence("Ctrl+G"), this);
  connect(pictures, &QShortcut::activated, this,
          [this] { canvas_scene_->All_instead_line_use_pic_item(); });
}
