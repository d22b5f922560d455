#pragma once

struct VoiceParts;

// False when the user was not there.
bool leave_stage(const VoiceParts& voice);  // back to the code
bool leave_fixed_cursor(const VoiceParts& voice);
bool chuli_houtui_command(const VoiceParts& voice);  // a step back in the voice field

// Two words that lead out of whatever the user is in the middle of, one thing at a time. False when
// there was nothing.
bool chuli_tuichu_command(const VoiceParts& voice);  // "退出": to leave
bool chuli_tui_command(const VoiceParts& voice);     // "退": to step back
