#pragma once

#include "canvas/document/canvas_boxes.h"

class CanvasScene;

// What spoken words do on a canvas.

// "shiqu" is to pick up. With the line go "del", "copy", "cut", "indent" and "dedent", with the text
// `picked` go "search" and "replace"; "paste" needs neither.
void copy_shiqu(CanvasScene& scene, const QString& word, const QString& picked,
                const LinePtr& line);
