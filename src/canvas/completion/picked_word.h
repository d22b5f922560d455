#pragma once

#include <QStringList>

class VoiceEditTarget;

// Statements that a line can begin with.
inline const QStringList statement_templates{
    "if :",  "elif :", "else :",   "for :", "while :", "return ", "self.",   "print(\"\",)",
    "break", "try :",  "except :", "def :", "class :", "pass",    "continue"};
// They stand behind heard words, but are none that a text could get.
inline const QStringList word_commands{"Add.", "Del.", "Del.."};

// Puts an offered word in for the fragment before the cursor, as one step for undo. With `no_del`
// it replaces nothing.
void put_in_word(VoiceEditTarget& target, const QString& word, bool no_del = false);
