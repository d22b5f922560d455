#include "speech.h"

#include <QProcess>
#include <QtEndian>
#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int speech_rate = 16000;

QByteArray wave_file(const QString& text, const QString& voice, int speed) {
  QProcess speaker;
  if (voice.startsWith("flite "))
    speaker.start("flite", {"-voice", voice.sliced(6), "--setf",
                            QString("duration_stretch=%1").arg(140.0 / speed), "-t", text, "-o",
                            "/dev/stdout"});
  else
    speaker.start("espeak-ng", {"-v", voice, "-s", QString::number(speed), "--stdout", "--", text});
  if (!speaker.waitForFinished() || speaker.exitCode() != 0) qFatal("no speech");
  return speaker.readAllStandardOutput();
}

// The sound between two samples, with nothing above the highest tone that the new rate can hold.
double value_at(const std::vector<int16_t>& sound, double place, double width) {
  constexpr int reach = 16;
  double value = 0;
  for (int i = int(place - reach * width); i <= place + reach * width; ++i) {
    if (i < 0 || i >= std::ssize(sound)) continue;
    const double x = std::numbers::pi * (i - place) / width;
    const double sinc = std::abs(x) < 1e-9 ? 1 : std::sin(x) / x;
    value += sound[i] * sinc * (0.5 + 0.5 * std::cos(x / reach)) / width;
  }
  return value;
}

std::vector<int16_t> with_rate(const std::vector<int16_t>& sound, int rate) {
  if (rate == speech_rate) return sound;
  const double step = double(rate) / speech_rate;
  std::vector<int16_t> result(size_t(double(sound.size()) / step));
  for (size_t i = 0; i < result.size(); ++i)
    result[i] = int16_t(
        std::clamp(value_at(sound, double(i) * step, std::max(1.0, step)), -32768.0, 32767.0));
  return result;
}

}  // namespace

std::vector<int16_t> speak(const QString& text, const QString& voice, int speed) {
  constexpr qsizetype header = 44;
  constexpr int loudest = 8000;
  const QByteArray file = wave_file(text, voice, speed);
  const int rate = qFromLittleEndian<int>(file.constData() + 24);
  std::vector<int16_t> sound((file.size() - header) / 2);
  std::memcpy(sound.data(), file.constData() + header, sound.size() * 2);
  sound = with_rate(sound, rate);

  const auto louder = [](int16_t a, int16_t b) { return std::abs(a) < std::abs(b); };
  const int peak = std::abs(*std::ranges::max_element(sound, louder));
  const auto is_heard = [peak](int16_t sample) { return std::abs(sample) > peak / 300; };
  const auto begin = std::ranges::find_if(sound, is_heard);
  const auto end = std::find_if(sound.rbegin(), sound.rend(), is_heard).base();
  std::vector<int16_t> speech(begin, end);
  for (int16_t& sample : speech) sample = int16_t(sample * loudest / peak);
  return speech;
}

std::vector<int16_t> silence(double seconds) {
  // The hum of a quiet room. Perfect silence is that of a muted microphone.
  std::vector<int16_t> room(size_t(seconds * speech_rate));
  unsigned state = 1;
  for (int16_t& sample : room) sample = int16_t((state = state * 1103515245 + 12345) >> 16) % 6;
  return room;
}
