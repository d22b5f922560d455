#pragma once

#include "base/ui_text.h"

struct VoiceParts;

// Command words are Chinese; who speaks another language teaches the recogniser his own words for
// them. Some also have an English word, for when nothing is in edit that could take it as text, or
// one for when letters are spelled. These give the command word, or nothing.
bool is_command_word(const QString& heard);
QString english_command(const QString& heard);
QString command_for_letters(const QString& heard);
// What the user reads for a command word.
UiText command_name(const QString& word);
QStringList all_command_words();

// The answer to a word that can't do anything in the present state.
UiText has_no_effect(const UiText& word);

// Does what a single word asks for ("duli" is to stand alone), or says why it can't. That it has
// done so is said when the user does not read it in the voice's pane.
void jiexi_duli_commands(const VoiceParts& voice, const QString& word);
