#pragma once

#include <QString>

class CanvasScene;

// What spoken words do on a canvas.

// "shiqu" is to pick up. "del", "copy", "cut", "paste", "dedent", "indent", "search" and "ask_ai"
// act on what is marked.
void copy_shiqu(CanvasScene& scene, const QString& word);
