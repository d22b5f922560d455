#pragma once

#include "canvas/items/line_places.h"
#include "canvas/test_canvas.h"

inline const QString code_with_function =
    "first = 1\n"
    "def total(a, b):\n"
    "    both = a\n"
    "    return both + b\n"
    "last = total(first, 2)\n";

// What a user sees of the marks on lines, and the edits that must not mix them up.

inline bool shows(TestCanvas& canvas, const CodeLine& line, QRgb color) {
  const QRectF row = row_of(line);
  QImage image(row.size().toSize() * 2, QImage::Format_RGB32);
  QPainter painter(&image);
  canvas.scene().render(&painter, image.rect(), row);
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x)
      if (image.pixel(x, y) == color) return true;
  }
  return false;
}

inline void insert_above(TestCanvas& canvas, int number) {
  canvas.scene().undo().record(SceneUndo::Kind::change_items_all_scope, [&] {
    canvas.scene().document().insert_line(number - 1, std::make_shared<CodeLine>("new = 0"));
  });
}

inline void change(TestCanvas& canvas, int number) {
  canvas.scene().undo().record(SceneUndo::Kind::replace_content_of_lines, [&] {
    const LinePtr line = canvas.line(number);
    canvas.scene().document().set_text(line, line->text_find().toString() + "  # changed");
  });
}

inline void remove(TestCanvas& canvas, int number) {
  canvas.scene().undo().record(SceneUndo::Kind::change_items_all_scope,
                               [&] { canvas.scene().document().take_line(canvas.line(number)); });
}

inline void undo(TestCanvas& canvas) { canvas.scene().undo().undo(); }
