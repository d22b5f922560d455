#include "voice/voice_commit.h"

Result<> VoiceCommit::chuli_bianji_command(bool) { return {}; }
Result<> VoiceCommit::chuli_tihuan_command() { return {}; }
Result<> VoiceCommit::insert_beside(const LinePtr&, int) { return {}; }
Result<> VoiceCommit::voice_fangzhi_hang(const LinePtr&, int) { return {}; }
LinePtr VoiceCommit::bianji_line() const { return nullptr; }
