#pragma once

#include <QString>

class VoiceEditTarget;

// Puts a picked word at the text cursor. In the voice field a keyword brings the rest of its
// statement, such as the colon of "if", and the cursor goes where dictation continues.
void jieshou_text_from_button_press(VoiceEditTarget& target, const QString& text);
