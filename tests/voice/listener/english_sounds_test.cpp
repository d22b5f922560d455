#include "voice/listener/english_sounds.h"

#include "test_registry.h"

namespace {

class EnglishSoundsTest : public QObject {
  Q_OBJECT
 private slots:
  void words_of_programs_sound_as_people_say_them_data();
  void words_of_programs_sound_as_people_say_them();
};

std::string dictionary(const std::string& word) {
  static const std::map<std::string, std::string> words = {
      {"attribute", "AE T R AH B Y UW T"}, {"block", "B L AA K"}, {"get", "G EH T"},
      {"length", "L EH NG K TH"},          {"size", "S AY Z"},    {"write", "R AY T"}};
  const auto found = words.find(word);
  return found == words.end() ? "" : found->second;
}

void EnglishSoundsTest::words_of_programs_sound_as_people_say_them_data() {
  QTest::addColumn<QString>("word");
  QTest::addColumn<QString>("sounds");
  QTest::newRow("an abbreviation in full") << "len"
                                           << "L EH NG K TH";
  QTest::newRow("a short word spelled") << "fd"
                                        << "EH F D IY";
  QTest::newRow("letters without a vowel") << "smtp"
                                           << "EH S EH M T IY P IY";
  QTest::newRow("words run together") << "blocksize"
                                      << "B L AA K S AY Z";
  QTest::newRow("with an abbreviation") << "getattr"
                                        << "G EH T AE T R AH B Y UW T";
  QTest::newRow("a letter and a word") << "pwrite"
                                       << "P IY R AY T";
}

void EnglishSoundsTest::words_of_programs_sound_as_people_say_them() {
  QFETCH(QString, word);
  QFETCH(QString, sounds);
  const std::string name = word.toStdString();
  const std::vector<std::string> all = english_sounds({name}, dictionary)[name];
  QVERIFY2(std::ranges::count(all, sounds.toStdString()) == 1, all.empty() ? "" : all[0].c_str());
}

const AddTest<EnglishSoundsTest> add("english_sounds_test");

}  // namespace

#include "english_sounds_test.moc"
