#pragma once

#include <QPlainTextEdit>
#include <memory>

#include "canvas/canvas_widget.h"

// Editors in a window of their own, painted for the first time. Those that stay must never be
// deleted: the application is gone before static objects are.

// With a path the canvas writes there what is typed, with `words` it offers them, and
// it asks the `agent` for suggestions.
std::unique_ptr<CanvasWidget> open_canvas(const QString& text, const QString& path = {},
                                          WordHelpers* words = nullptr,
                                          SuggestionSource* agent = nullptr);
std::unique_ptr<QPlainTextEdit> open_text_edit(const QString& text);

// Both take the same keys.
struct TypedEditor {
  // With the text cursor at the end of a line, counted from 1.
  TypedEditor(CanvasWidget& canvas, int line_number);
  TypedEditor(QPlainTextEdit& edit, int line_number);

  // Windows take the keyboard from each other.
  void take_focus();
  void press(int key, Qt::KeyboardModifiers modifiers = {});
  // Until it is painted.
  void press_and_wait(int key, Qt::KeyboardModifiers modifiers = {});

  QWidget& widget;
  QWidget& viewport;
};
