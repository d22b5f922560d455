#pragma once

class CanvasScene;
class QString;

// Puts code of the completion agent in at the text cursor, as one undo step. Further lines go below
// with the indentation that they have. On the head of a function with a body they go to the
// beginning of that, and what can't stand there goes to the voice input.
void insert_suggestion(CanvasScene& scene, const QString& text);
