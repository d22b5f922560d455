#include "canvas/canvas_program_window.h"

#include <QPlainTextEdit>

#include "canvas/canvas_widget.h"
#include "canvas/code_metrics.h"

CanvasProgramWindow::CanvasProgramWindow(CanvasWidget* parent)
    : QMainWindow(parent), edit_(new QPlainTextEdit) {
  edit_->setFont(code_font());
  edit_->setReadOnly(true);
  edit_->setLineWrapMode(QPlainTextEdit::NoWrap);
  setCentralWidget(edit_);
  resize(430, 800);
  move(600, 0);
}

void CanvasProgramWindow::setText(const QString& value) {
  edit_->setPlainText(value);
  show();
}
