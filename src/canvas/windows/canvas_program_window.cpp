#include "canvas/windows/canvas_program_window.h"

#include <QPushButton>
#include <QStatusBar>
#include <QTextEdit>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"

CanvasProgramWindow::CanvasProgramWindow(CanvasWidget* parent)
    : CanvasProgramWindow(parent,
                          parent->main_window().make_text_pane(
                              ui_text("Code", "代码").in(parent->main_window().state.language))) {}

CanvasProgramWindow::CanvasProgramWindow(CanvasWidget* parent, QTextEdit* edit)
    : CanvasWindow(parent, edit->window()), widget_(parent), edit_(edit) {
  edit_->setReadOnly(true);
  edit_->setLineWrapMode(QTextEdit::NoWrap);
  const UiText rebuild = ui_text("Rebuild canvas from text", "按文本重建画布");
  auto* button = new QPushButton(rebuild.in(parent->main_window().state.language));
  connect(button, &QPushButton::clicked, this,
          &CanvasProgramWindow::create_canvas_scene_content_from_py);
  statusBar()->addPermanentWidget(button);
}

void CanvasProgramWindow::setText(const QString& value) {
  text_ = value;
  edit_->setPlainText(value);
  show();
}

void CanvasProgramWindow::create_canvas_scene_content_from_py() {
  CanvasScene& scene = *widget_->canvas_scene();
  scene.undo().record_typing();
  CanvasHost& host = widget_->main_window();
  if (!text_) return;
  if (scene.document().text() == *text_)
    return host.show_message(
        this, ui_text("The canvas has this text already.", "画布与此文本一致，无需重建。"));
  host.ask(
      ui_text("Replace the canvas by this text? What was changed since it was shown will be lost.",
              "要用此文本替换画布吗？显示此文本之后的更改将会丢失。"),
      ui_text("Replace", "替换"), ui_text("Cancel", "取消"),
      [guard = QPointer(this)](bool replaces) {
        if (guard && replaces) guard->renew_canvas();
      });
}

void CanvasProgramWindow::renew_canvas() {
  CanvasScene& scene = *widget_->canvas_scene();
  scene.create_canvas_scene_content_from_py(*text_);
  scene.saving().canvas_scene_to_py_complete(false);
}
