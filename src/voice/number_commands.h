#pragma once

struct VoiceParts;

// Does what a spoken number ("shuzi") stands for in the present stage, or tells why it can't.
void jiexi_shuzi_command(const VoiceParts& voice, int value);

// "必" and a number: takes that many pieces of the current line, from the cursor on, into the voice
// field. The cursor goes behind them.
bool chuli_shiqu_command(const VoiceParts& voice, int value);

// "第" and a number: 0 and 1 delete as many characters as the next number says, before and behind
// the cursor; while a text is searched they replace it here and everywhere. 3 inserts.
bool jiexi_setter_commands(const VoiceParts& voice, int number);
