#include "voice/words/voice_scores.h"

#include "base/fernet.h"
#include "base/files.h"
#include "test_registry.h"

class VoiceScoresTest : public QObject {
  Q_OBJECT
 private slots:
  void reads_what_it_has_the_key_for() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("scores.txt");
    const QString key_path = folder.filePath("voice_score_key.txt");
    const QByteArray key = QByteArray(32, 'k').toBase64();
    const auto token = [&](const QByteArray& text) {
      return encrypt_fernet(text, key).value_or({});
    };
    const auto hex = [&](const QByteArray& text) { return token(text).toHex(); };

    const QByteArray plain = "self,my self,自己,shelf,,1\n";
    VoiceScores low;
    low.words["self"].low_second_texts = {"shelf"};
    low.low_scores["self"] = {{{"my self"}, {"自己"}, {""}}};

    const QByteArray coded = hex("sis") + ",3 7 4,5," + hex("sys") + ",6,128\n" + hex("cis") +
                             ",,," + hex("sys") + ",,200\n" + hex("sys") + ",4 3,," + hex("sys") +
                             ",,200";
    VoiceScores high;
    high.words["sis"].high_double_voices = {"system"};
    high.words["sis"].single_words = {"big", "sister", "姐"};
    high.words["sys"].single_words = {"big", "sister"};
    for (const char* word : {"sis", "cis", "sys"}) high.words[word].high_second_texts = {"sys"};
    high.second_texts["sys"] = {"sys", "sis", "cis"};
    high.double_voices["system"] = {"sis"};
    high.last_english_words = {{"sister", {"sis"}}, {"big", {"sys"}}};
    high.last_chinese_words["姐"] = {"sis"};

    struct Case {
      QByteArray content;
      QByteArray key;
      std::optional<VoiceScores> expected;
    };
    const Case cases[] = {
        {"", key, VoiceScores()},
        {"\n" + plain + "self,,,,1\nself,,,,,12a\n", key, low},
        {token(plain), key + '\n', low},
        {coded, key, high},
        {plain + coded + '\n' + token(plain.toUpper()), "", low},
        {plain + hex("sis") + ",3a,,,,128", key, std::nullopt},
    };
    const auto load = [&] {
      return load_voice_scores(path, voice_score_key(folder.path()), {{3, "big"}, {4, "sister"}},
                               {{5, "姐"}}, {{6, "system"}});
    };
    QVERIFY(load() && QFile::exists(path));
    for (const auto& [content, user_key, expected] : cases) {
      QVERIFY(write_file(path, content) && write_file(key_path, user_key));
      const Result<VoiceScores> scores = load();
      QVERIFY2(expected ? scores && *scores == *expected : !scores, content);
      QCOMPARE(QFile::permissions(key_path) & (QFile::ReadGroup | QFile::ReadOther), 0);
    }
  }
};

const AddTest<VoiceScoresTest> add("voice_scores_test");
#include "voice_scores_test.moc"
