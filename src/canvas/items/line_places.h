#pragma once

#include <QRectF>

#include "canvas/document/canvas_boxes.h"

// The left edge of a character in the scene, also where pictures stand for parts of the text. An
// index behind the end, or below 0, means the end.
double x_in_line(const CodeLine& line, int index);
// Around these characters of a line, as high as its row less a margin above and below.
QRectF box_of(const CodeLine& line, int start, int end, double margin);

// In which lines below it are shown: under a name those of its house.
const LineColumn& column_shown_below(const CodeLine& line);
// Where code without indentation would begin there, in the scene.
double left_of_code_below(const CodeLine& line);

// Whether a line that was noted some time ago still stands on the canvas. The lines of a function
// that was taken out keep their column.
bool is_on_canvas(const LinePtr& line);
// The line, or when its house was opened or closed meanwhile the other line of the same header.
// None when both are gone.
LinePtr present_line(const LinePtr& line);
// The name of the file can't be.
bool can_be_edited(const LinePtr& line);
// For those who keep a line that they have found.
LinePtr shared(CodeLine& line);
