#pragma once

#include <QString>

class CanvasScene;

// What a question to the AI can be about: code around the current line of a canvas. Empty when
// there is none.

QString edited_code_line(const CanvasScene& scene);
// The function or class with its header; outside of them the whole file.
QString edited_code_function(const CanvasScene& scene);
// What stands around that: a function or class with its header, or the whole file.
QString edited_code_structure(const CanvasScene& scene);
