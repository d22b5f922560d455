#include "video/speech_service.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QStandardPaths>
#include <QThread>

#include "base/python_text.h"
#include "video/media_tool.h"

namespace {

// How espeak-ng gives a speaker a character of his own.
struct SpeakerSound {
  QString variant;  // f: female, m: male
  int pitch;        // 0 to 99
  int speed;        // in words per minute
};

SpeakerSound sound_of(const QString& voice) {
  static const QHash<QString, SpeakerSound> sounds{
      {"zh-CN-XiaoxiaoNeural", {"f3", 65, 185}},   // lively, young
      {"zh-CN-XiaohanNeural", {"f4", 55, 160}},    // gentle, young
      {"zh-CN-XiaoyiNeural", {"f2", 65, 175}},     // young
      {"zh-CN-XiaoyouNeural", {"f2", 95, 175}},    // a girl
      {"zh-CN-XiaoruiNeural", {"f1", 30, 140}},    // old
      {"zh-CN-YunjianNeural", {"m1", 35, 155}},    // solemn
      {"zh-CN-YunxiNeural", {"m3", 70, 190}},      // energetic
      {"zh-CN-YunyangNeural", {"m4", 45, 165}},    // steady
      {"zh-CN-YunxiaNeural", {"f5", 75, 175}},     // a boy, whose voice hasn't broken
      {"en-US-AriaNeural", {"f4", 80, 185}},       // lively, young
      {"en-US-JennyNeural", {"f2", 45, 170}},      // standard
      {"en-US-ElizabethNeural", {"f4", 35, 160}},  // mature
      {"en-US-GuyNeural", {"m2", 75, 190}},        // energetic
      {"en-US-EricNeural", {"m6", 30, 145}},       // old
      {"en-US-AndrewNeural", {"m5", 65, 175}},     // young, friendly
  };
  return sounds.value(voice, {"f2", 50, 175});
}

bool is_chinese(const QString& text) {
  static const QRegularExpression chinese("\\p{Han}");
  return text.contains(chinese);
}

// Of a piece that is_chinese() as a whole or not at all.
QString language_of(const QString& piece, const QString& voice) {
  static const QRegularExpression letter("\\p{L}");
  const QString own_language = voice.left(2);
  // With its plain name for Chinese, espeak-ng says "ni three" for 你.
  if (is_chinese(piece) || (own_language == "zh" && !piece.contains(letter)))
    return "cmn-latn-pinyin";
  return own_language == "en" || own_language == "zh" ? "en-us" : own_language;
}

// A Chinese voice reads "while" as if it were Pinyin, and an English one says "Chinese letter" for
// each character. So each piece gets the voice that can speak it.
QString with_languages(const QString& text, const QString& voice) {
  static const QRegularExpression pieces("\\P{L}*\\p{Han}[\\p{Han}\\P{L}]*|\\P{Han}+");
  QString marked;
  for (const QRegularExpressionMatch& match : pieces.globalMatch(text)) {
    const QString piece = match.captured();
    marked += QString("<voice name=\"%1\">%2</voice>")
                  .arg(language_of(piece, voice).toHtmlEscaped(), piece.toHtmlEscaped());
  }
  return marked;
}

Result<> record_with_espeak(const QString& text, const QString& voice, const QString& recording,
                            const StopFlag& is_stopped) {
  const SpeakerSound sound = sound_of(voice);
  QStringList arguments{"--stdin", "-m", "-w", recording};
  arguments += {"-p", QString::number(sound.pitch), "-s", QString::number(sound.speed)};
  // From here every language of the text takes the speaker's character. Newer versions find no
  // voice in the markup that names it.
  arguments += {"-v", "en+" + sound.variant};
  const Result<QByteArray> spoken =
      run_tool("espeak-ng", arguments, is_stopped, with_languages(text, voice).toUtf8());
  return spoken ? Result<>() : Error{spoken.error()};
}

// Which voices a Mac has differs. Without a name, the one speaks that the user has chosen.
Result<> record_with_say(const QString& text, const QString& voice, const QString& recording,
                         const StopFlag& is_stopped) {
  const SpeakerSound sound = sound_of(voice);
  const QString name = is_chinese(text)                ? "Tingting"
                       : sound.variant.startsWith('m') ? "Daniel"
                                                       : "Samantha";
  const QStringList arguments{"-r", QString::number(sound.speed), "-o", recording, "-f", "-"};
  if (run_tool("say", QStringList{"-v", name} + arguments, is_stopped, text.toUtf8())) return {};
  const Result<QByteArray> spoken = run_tool("say", arguments, is_stopped, text.toUtf8());
  return spoken ? Result<>() : Error{spoken.error()};
}

UiText missing_program() {
  return ui_text("%1 is missing. Please install it: it speaks the dialogue.",
                 "找不到 %1。请先安装它，对话由它朗读。")
      .arg(local_speech_program());
}

void wait_unless_stopped(std::chrono::milliseconds wait, const StopFlag& is_stopped) {
  const QDeadlineTimer end(wait);
  while (!end.hasExpired() && !is_stopped) QThread::msleep(10);
}

}  // namespace

QString local_speech_program() {
#ifdef Q_OS_MACOS
  return "say";
#else
  return "espeak-ng";
#endif
}

Result<> speak_locally(const QString& text, const QString& voice, const QString& output_path,
                       const StopFlag& is_stopped) {
  if (QStandardPaths::findExecutable(local_speech_program()).isEmpty())
    return Error{missing_program()};
  const QString recording = output_path + ".aiff";  // say goes by the ending, espeak-ng doesn't
  const auto remove_recording = qScopeGuard([&recording] { QFile::remove(recording); });
  QFile::remove(recording);
  // Both programs take what stands between double brackets for a command.
  const QString plain_text = QString(text).replace('[', ' ').replace(']', ' ');
  const auto record = local_speech_program() == "say" ? record_with_say : record_with_espeak;
  if (Result<> recorded = record(plain_text, voice, recording, is_stopped); !recorded)
    return recorded;

  // For a text without words there is no recording, or one that is hardly more than its header.
  constexpr int smallest_recording = 1000;
  QStringList arguments{"-i", recording};
  if (QFileInfo(recording).size() < smallest_recording)
    arguments = {"-f", "lavfi", "-t", "0.1", "-i", silence};
  arguments += {"-ar", "44100", "-ac", "2", output_path};
  return run_ffmpeg(arguments, is_stopped);
}

Result<> synthesize_speech(const SpeechService& service, const DialogueEntry& entry,
                           const QString& voice, const QString& output_path,
                           const StopFlag& is_stopped, std::chrono::milliseconds wait) {
  for (int attempts_left = 2;; --attempts_left) {
    Result<> spoken = service(entry.text, voice, output_path, is_stopped);
    if (spoken || attempts_left == 0 || spoken.error() == missing_program()) return spoken;
    wait_unless_stopped(wait, is_stopped);
    if (is_stopped) return spoken;
  }
}

double spoken_duration(const QString& audio_path, const QString& text, const StopFlag& is_stopped) {
  return probe_duration(audio_path, is_stopped).value_or(character_count(text) / 10.0);
}
