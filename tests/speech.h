#pragma once

#include <QString>
#include <cstdint>
#include <vector>

// Speech as a microphone delivers it: 16 kHz, one channel, as loud as everybody else's and without
// silence around it. `voice` is one of espeak-ng, such as "en-us+m3", or "flite awb". Chinese is
// given in pinyin, "shan1 chu2", to voices such as "cmn-latn-pinyin+f4".
std::vector<int16_t> speak(const QString& text, const QString& voice = "en-us+m3", int speed = 140);

std::vector<int16_t> silence(double seconds);
