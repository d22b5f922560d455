#pragma once

#include <QString>

class VoiceEditTarget;

// Puts a picked word at the text cursor, as one step for undo. In the voice field a keyword begins
// a statement, on a line of its own, and brings the rest of it, such as the colon of "if". The
// cursor goes where dictation continues.
void jieshou_text_from_button_press(VoiceEditTarget& target, const QString& text);

// Behind a text that was just put in, such as "()": where dictation continues.
void go_into_gap(VoiceEditTarget& target, const QString& text);
