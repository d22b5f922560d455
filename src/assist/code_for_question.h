#pragma once

#include <QString>

class CanvasScene;

// What a question to the AI can be about: code around the current line of a canvas. Empty when
// there is none.

QString edited_code_line(const CanvasScene& scene);
// The function with its header; outside of all functions the lines of the file that stand there.
QString edited_code_function(const CanvasScene& scene);
// What stands around that function: its class with the header, or the outermost lines of the file.
QString edited_code_structure(const CanvasScene& scene);
