#pragma once

#include "canvas/document/canvas_boxes.h"

class CanvasScene;

// What spoken words do on a canvas.

// "shiqu" is to pick up. "del", "copy", "cut", "indent" and "dedent" act on the line, "search" and
// "replace" on the text `picked`; "paste" needs neither.
void copy_shiqu(CanvasScene& scene, const QString& word, const QString& picked,
                const LinePtr& line);
