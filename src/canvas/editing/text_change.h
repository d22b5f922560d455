#pragma once

class CanvasScene;
class QString;

// Brings a canvas to another text by one undo step for the lines that differ. Text cursor and view
// stay where they are, and nothing gets the focus.
void change_text(CanvasScene& scene, const QString& text);
