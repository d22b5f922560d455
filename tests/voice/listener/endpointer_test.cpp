#include "voice/listener/endpointer.h"

#include <random>

#include "speech.h"
#include "test_registry.h"

namespace {

class EndpointerTest : public QObject {
  Q_OBJECT
 private slots:
  void cuts_out_voices_only_data();
  void cuts_out_voices_only();
};

// The colour of a breath: noise without its highest tones.
std::vector<int16_t> breath(double seconds) {
  std::mt19937 random(1);
  std::normal_distribution<double> noise(0, 2000);
  std::vector<int16_t> sound(size_t(seconds * sample_rate));
  double last = 0;
  for (int16_t& sample : sound) sample = int16_t(last = 0.7 * last + 0.3 * noise(random));
  return sound;
}

void EndpointerTest::cuts_out_voices_only_data() {
  QTest::addColumn<std::vector<int16_t>>("sound");
  QTest::addColumn<int>("utterances");
  QTest::addColumn<int>("voices");
  QTest::newRow("silence") << silence(1) << 0 << 0;
  QTest::newRow("a click") << breath(0.03) << 0 << 0;
  QTest::newRow("a breath") << breath(0.5) << 1 << 0;
  QTest::newRow("a word") << speak("header") << 1 << 1;
  QTest::newRow("a very short word") << speak("if", "flite kal16") << 1 << 1;
  std::vector<int16_t> words = speak("header");
  const std::vector<int16_t> pause = silence(0.4), second = speak("status");
  words.insert(words.end(), pause.begin(), pause.end());
  words.insert(words.end(), second.begin(), second.end());
  QTest::newRow("two words") << words << 2 << 2;
}

void EndpointerTest::cuts_out_voices_only() {
  QFETCH(std::vector<int16_t>, sound);
  QFETCH(int, utterances);
  QFETCH(int, voices);
  Samples recorded = silence(0.5);
  const Samples rest = silence(0.5);
  recorded.insert(recorded.end(), sound.begin(), sound.end());
  recorded.insert(recorded.end(), rest.begin(), rest.end());
  Endpointer endpointer;
  int cut = 0, with_voice = 0;
  for (size_t i = 0; i + frame_samples <= recorded.size(); i += frame_samples) {
    if (!endpointer.accept(&recorded[i])) continue;
    ++cut;
    with_voice += has_voice(endpointer.take());
  }
  QCOMPARE(cut, utterances);
  QCOMPARE(with_voice, voices);
}

const AddTest<EndpointerTest> add("endpointer_test");

}  // namespace

#include "endpointer_test.moc"
