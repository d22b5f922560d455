#include "voice/listener/listener.h"

#include "speech.h"
#include "test_registry.h"

namespace {

class ListenerTest : public QObject {
  Q_OBJECT
 private slots:
  void hears_the_words_that_count_now();
};

QStringList heard_by(Listener& listener, const std::vector<int16_t>& speech) {
  Samples utterance = silence(0.2);
  utterance.insert(utterance.end(), speech.begin(), speech.end());
  const Samples rest = silence(0.25);
  utterance.insert(utterance.end(), rest.begin(), rest.end());
  QStringList lines;
  for (const std::string& line : listener.hear(utterance, double(speech.size()) / kSampleRate))
    lines += QString::fromStdString(line).section('\t', 0, 0);
  return lines;
}

void ListenerTest::hears_the_words_that_count_now() {
  Listener listener({});
  listener.obey("words message headers status default");
  listener.obey("listen commands numbers words");
  QCOMPARE(heard_by(listener, speak("headers")), QStringList("headers"));
  QCOMPARE(heard_by(listener, speak("shan1 chu2", "cmn-latn-pinyin+m3", 130)), QStringList("删除"));
}

const AddTest<ListenerTest> add("listener_test");

}  // namespace

#include "listener_test.moc"
