#pragma once

#include <QString>
#include <utility>

class VoiceEditTarget;

// What spoken commands do at the text cursor of any line that takes words.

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
