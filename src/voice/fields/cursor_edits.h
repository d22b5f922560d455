#pragma once

#include <QString>
#include <utility>

class VoiceEditTarget;

// What spoken commands do at the text cursor of any line that takes words.

// By characters and lines; a negative count goes the other way. At the ends of the text they stop.
void input_cursor_move_left(VoiceEditTarget& target, int n = 1);
// Down from behind the last character leads to the beginning.
void input_cursor_move_up(VoiceEditTarget& target, int lines = 1);
void delete_cursor_right(VoiceEditTarget& target, int num = 1);

// Deletes the word before the cursor, or what stands between it and the last word.
void delete_value_times(VoiceEditTarget& target, int n = 1);

// To the next border of a word.
void cursor_move_left_value(VoiceEditTarget& target);
// To the next word.
void cursor_move_right_value(VoiceEditTarget& target);
void set_cursor_end_of_line(VoiceEditTarget& target);

// With `xinhang` ("new line"), text at the end goes into a line of its own.
void insert_text_after_cursor(VoiceEditTarget& target, const QString& text, bool xinhang = false);
// Changes only what differs in the line with the cursor.
void change_line(VoiceEditTarget& target, const QString& text);
void append_text(VoiceEditTarget& target, const QString& text);

// How wide the indentation is, and the text of the line.
std::pair<int, QString> get_indent_of_current_line(const VoiceEditTarget& target);
// Empty for the first line.
QString get_previous_line_text(const VoiceEditTarget& target);
// A step deeper; from a step below the line above, back to that one's indentation.
void increase_indent(VoiceEditTarget& target);

// Opens a line at the cursor with the indentation that the code before it asks for.
void new_line_for_text_edit_2(VoiceEditTarget& target);
