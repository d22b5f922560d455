#include "canvas/canvas_program_window.h"

#include <QPlainTextEdit>

#include "canvas/canvas_widget.h"
#include "canvas/code_metrics.h"

CanvasProgramWindow::CanvasProgramWindow(CanvasWidget* parent)
    : CanvasWindow(parent, new QPlainTextEdit),
      edit_(static_cast<QPlainTextEdit*>(centralWidget())) {
  edit_->setFont(code_font());
  edit_->setReadOnly(true);
  edit_->setLineWrapMode(QPlainTextEdit::NoWrap);
}

void CanvasProgramWindow::setText(const QString& value) {
  edit_->setPlainText(value);
  show();
}
