#include "voice/listener/sphinx_engine.h"

#include "speech.h"
#include "test_registry.h"

namespace {

class SphinxEngineTest : public QObject {
  Q_OBJECT
 private slots:
  void hears_the_words_that_count_data();
  void hears_the_words_that_count();
  void offers_words_that_sound_alike();
  void the_word_itself_goes_before_its_abbreviation();

 private:
  SphinxEngine::Heard hear(const std::vector<int16_t>& speech);

  SphinxEngine engine_;
  VoiceFeatures features_;
};

SphinxEngine::Heard SphinxEngineTest::hear(const std::vector<int16_t>& speech) {
  // As a recorder with a noise gate delivers it.
  Samples utterance(sample_rate / 5);
  utterance.insert(utterance.end(), speech.begin(), speech.end());
  utterance.resize(utterance.size() + sample_rate / 4);
  return engine_.hear(features_.cepstra(utterance), double(speech.size()) / sample_rate);
}

void SphinxEngineTest::hears_the_words_that_count_data() {
  QTest::addColumn<WordKinds>("kinds");
  QTest::addColumn<QString>("text");
  QTest::addColumn<QString>("voice");
  QTest::addColumn<QString>("heard");
  const QString english = "flite slt", chinese = "cmn-latn-pinyin+f2";
  const WordKinds in_edit = {WordKind::Commands, WordKind::Numbers, WordKind::Words};
  const WordKinds beside = {WordKind::Commands, WordKind::Numbers, WordKind::English};
  QTest::newRow("a code word") << in_edit << "header" << english << "header";
  QTest::newRow("several") << in_edit << "default message header" << english
                           << "default,message,header";
  QTest::newRow("a sentence") << in_edit << "Where did I leave my keys?" << english << "";
  QTest::newRow("a command") << in_edit << "shan1 chu2" << chinese << "删除";
  QTest::newRow("two numbers") << beside << "three eight" << english << "three,eight";
  QTest::newRow("an English command") << beside << "zoom in" << english << "zoom in";
  QTest::newRow("no code word now") << beside << "default message header" << english << "";
  QTest::newRow("an answer") << WordKinds{WordKind::Dialog} << "wan2 cheng2" << chinese << "完成";
}

void SphinxEngineTest::hears_the_words_that_count() {
  QFETCH(WordKinds, kinds);
  QFETCH(QString, text);
  QFETCH(QString, voice);
  QFETCH(QString, heard);
  engine_.set_code_words({"default", "header", "message", "status"});
  engine_.listen_for(kinds);
  QStringList words;
  for (const std::string& word : hear(speak(text, voice)).words)
    words += QString::fromStdString(word);
  QCOMPARE(words.join(','), heard);
}

void SphinxEngineTest::offers_words_that_sound_alike() {
  engine_.set_code_words({"part", "parts", "status", "header"});
  engine_.listen_for({WordKind::Words});
  const SphinxEngine::Heard heard = hear(speak("part", "flite slt"));
  QCOMPARE(heard.words.size(), 1u);
  std::set<std::string> offered(heard.alternatives.begin(), heard.alternatives.end());
  offered.insert(heard.words[0]);
  QVERIFY(offered.contains("part") && offered.contains("parts"));
}

void SphinxEngineTest::the_word_itself_goes_before_its_abbreviation() {
  engine_.listen_for({WordKind::Words});
  engine_.set_code_words({"func", "status"});
  QCOMPARE(hear(speak("function", "flite slt")).words, std::vector<std::string>{"func"});
  engine_.set_code_words({"func", "function", "status"});
  QCOMPARE(hear(speak("function", "flite slt")).words, std::vector<std::string>{"function"});
}

const AddTest<SphinxEngineTest> add("sphinx_engine_test");

}  // namespace

Q_DECLARE_METATYPE(WordKinds)

#include "sphinx_engine_test.moc"
