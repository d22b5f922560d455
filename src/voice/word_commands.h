#pragma once

#include "voice/voice_parts.h"

// Command words are Chinese; who speaks another language teaches the recogniser his own words for
// them. Some also have an English word, for when nothing is in edit that could take it as text, or
// one for when letters are spelled. These give the command word, or nothing.
bool is_command_word(const QString& heard);
QString english_command(const QString& heard);
QString command_for_letters(const QString& heard);
// What the user reads for a command word.
UiText command_name(const QString& word);

// Does what a single word asks for ("duli" is to stand alone), and says so or why it can't.
void jiexi_duli_commands(const VoiceParts& voice, const QString& word);
void tell_no_effect(const VoiceParts& voice, const QString& word);
