#pragma once

#include <QHash>
#include <QSet>
#include <array>
#include <optional>

#include "base/result.h"

// How well words are understood when they are said in English, in Chinese or another way.
struct VoiceScores {
  using Texts = QSet<QString>;

  struct Word {
    Texts low_second_texts;
    Texts low_double_voices;
    Texts high_second_texts;
    Texts high_double_voices;
    Texts single_words;  // English and Chinese ones of records with a high score

    bool operator==(const Word&) const = default;
  };
  QHash<QString, Word> words;

  // From records with a high score, each with the words that belong to it.
  QHash<QString, Texts> second_texts;  // other than the word; they belong to themselves, too
  QHash<QString, Texts> double_voices;
  QHash<QString, Texts> last_english_words;
  QHash<QString, Texts> last_chinese_words;

  // By word: English, Chinese and double-voice texts of records with a low score.
  QHash<QString, std::array<Texts, 3>> low_scores;

  bool operator==(const VoiceScores&) const = default;
};

// The user's own key, from a file in the settings folder that only he can read.
QByteArray voice_score_key(const QString& res_path);

// Lines that were coded with another key are left out. A missing file is created empty.
Result<VoiceScores> load_voice_scores(
    const QString& voice_score_file_path, const QByteArray& key,
    const QHash<qint64, QString>& en_word_to_index_reverse,
    const QHash<qint64, QString>& cn_word_to_index_reverse,
    const QHash<qint64, QString>& double_voice_word_to_index_reverse);
