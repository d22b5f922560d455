#include "voice/words/voice_scores.h"

#include <QFile>
#include <QRegularExpression>

#include "base/fernet.h"
#include "base/files.h"
#include "base/python_text.h"
#include "base/score_records.h"

namespace {

constexpr int highest_low_score = 127;

enum Field { WordField, English, Chinese, SecondText, DoubleVoice, Score, FieldCount };

// The text of a Fernet token whose characters are written in hex.
std::optional<QString> unscramble_hex_text(const QString& hex_text, const QByteArray& key) {
  if (hex_text.isEmpty()) return hex_text;
  return decrypt_text(QByteArray::fromHex(hex_text.toLatin1()), key);
}

void add_record(VoiceScores& scores, const QStringList& fields) {
  const QString& word = fields[WordField];
  const QString& second_text = fields[SecondText];
  const QString& double_voice = fields[DoubleVoice];
  VoiceScores::Word& entry = scores.words[word];
  if (fields[Score].toInt() <= highest_low_score) {
    if (!second_text.isEmpty()) entry.low_second_texts += second_text;
    if (!double_voice.isEmpty()) entry.low_double_voices += double_voice;
    auto& [english, chinese, double_voices] = scores.low_scores[word];
    english += fields[English];
    chinese += fields[Chinese];
    double_voices += double_voice;
    return;
  }
  if (!second_text.isEmpty()) entry.high_second_texts += second_text;
  if (!second_text.isEmpty() && second_text != word)
    scores.second_texts[second_text] += {second_text, word};
  if (!double_voice.isEmpty()) {
    entry.high_double_voices += double_voice;
    scores.double_voices[double_voice] += word;
  }
  for (const auto& [field, last_words] : {std::pair(English, &scores.last_english_words),
                                          std::pair(Chinese, &scores.last_chinese_words)}) {
    const QStringList words = split_words(fields[field]);
    if (!words.isEmpty()) (*last_words)[words.last()] += word;
    entry.single_words += VoiceScores::Texts(words.begin(), words.end());
  }
}

}  // namespace

QByteArray voice_score_key(const QString& res_path) {
  const QString path = res_path + "/voice_score_key.txt";
  make_private(path);  // the user has made it
  return read_file(path).value_or({}).trimmed();
}

Result<VoiceScores> load_voice_scores(
    const QString& voice_score_file_path, const QByteArray& key,
    const QHash<qint64, QString>& en_word_to_index_reverse,
    const QHash<qint64, QString>& cn_word_to_index_reverse,
    const QHash<qint64, QString>& double_voice_word_to_index_reverse) {
  static const QRegularExpression digits("\\A[0-9]{1,9}\\z");
  QFile(voice_score_file_path).open(QIODevice::NewOnly);
  const Result<QString> text = read_text(voice_score_file_path);
  if (!text) return Error{text.error()};
  VoiceScores scores;
  for (QString line : text->split('\n')) {
    if (!line.contains(',')) line = decrypt_text(strip(line).toUtf8(), key).value_or(QString());
    QStringList fields = strip(line).split(',');
    if (fields.size() < FieldCount || !digits.match(fields[Score]).hasMatch()) continue;
    if (fields[Score] != "1" && fields[Score] != "121") {
      const std::optional<QString> word = unscramble_hex_text(fields[WordField], key);
      const std::optional<QString> second_text = unscramble_hex_text(fields[SecondText], key);
      if (!word || !second_text) continue;
      fields[WordField] = *word;
      fields[SecondText] = *second_text;
      for (const auto& [field, words] :
           {std::pair(English, &en_word_to_index_reverse),
            std::pair(Chinese, &cn_word_to_index_reverse),
            std::pair(DoubleVoice, &double_voice_word_to_index_reverse)}) {
        const Result<QString> decoded = indices_to_words_text(fields[field], *words);
        if (!decoded) return Error{decoded.error()};
        fields[field] = *decoded;
      }
    }
    add_record(scores, fields);
  }
  return scores;
}
