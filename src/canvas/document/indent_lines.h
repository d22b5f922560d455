#pragma once

#include "canvas/document/canvas_document.h"

// Indenting whole lines. The caller settles the document.

// One step of 4 to the right or left. A header takes the lines of its house and its decorators
// along, and no string changes its text.
void voice_indent(CanvasDocument& document, const QList<LinePtr>& lines);
void voice_dedent(CanvasDocument& document, const QList<LinePtr>& lines);

void set_lines_indent_and_x_from_tab(CanvasDocument& document, const QList<LinePtr>& lines,
                                     int step);

// What all lines of a text are indented by, and the text without it. ("gongyou" means "common".)
QString gongyou_space_before_lines(const QStringList& lines);
QString remove_gongyou_space_before_lines(const QString& text);
