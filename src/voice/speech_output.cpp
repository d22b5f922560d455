#include "voice/speech_output.h"

SpeechOutput::SpeechOutput() = default;
SpeechOutput::~SpeechOutput() = default;

void SpeechOutput::say_word(const QString&) {}
