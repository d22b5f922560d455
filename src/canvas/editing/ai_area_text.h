#pragma once

#include <QString>

class CanvasScene;

// What happens to the text of the AI area as a whole.

// Below what is there, and brings the first new line into sight, or the last question among them.
void add_lines_for_ai_scene(CanvasScene& scene, const QString& text);
// In place of what is there, which no undo step brings back. Nothing is in edit afterwards.
void replace_ai_lines(CanvasScene& scene, const QString& text);
inline void clear_all_ai_lines(CanvasScene& scene) { replace_ai_lines(scene, {}); }
// Indented with blanks; looks as before when it is added again.
QString ai_area_text(const CanvasScene& scene);
// The same, to be gone on with in a new line.
QString get_question_with_code(const CanvasScene& scene);
// Begins the next question when an answer stands at the end.
QString lead_to_question(const CanvasScene& scene);
// How many letters a line of prose can have there.
int readable_columns(const CanvasScene& scene);
