#include "voice/recogniser/speech_output.h"

#include <QStandardPaths>

#include "base/word_text.h"

SpeechOutput::SpeechOutput(std::chrono::milliseconds patience) {
  speaker_.setStandardInputFile(QProcess::nullDevice());  // it reads that when the text is empty
  patience_.setSingleShot(true);
  patience_.setInterval(patience);
  echo_.setSingleShot(true);
  echo_.setInterval(200);
  // However it ends, and also when it can't start. Only afterwards the process can start again.
  connect(&speaker_, &QProcess::stateChanged, this, &SpeechOutput::say_next, Qt::QueuedConnection);
  connect(&patience_, &QTimer::timeout, &speaker_, &QProcess::kill);
  connect(&echo_, &QTimer::timeout, this, [this] { set_speaks(false); });
}

SpeechOutput::~SpeechOutput() {
  speaker_.kill();
  speaker_.waitForFinished();
}

void SpeechOutput::say_word(const QString& text) {
  waiting_ += text;
  say_next();
}

void SpeechOutput::say_next() {
  if (speaker_.state() != QProcess::NotRunning) return;
  patience_.stop();
  if (waiting_.isEmpty()) return echo_.start();
  echo_.stop();
  const QString text = waiting_.takeFirst();
  QStringList arguments = {"--", text};
  QString program = QStandardPaths::findExecutable("say");
  if (program.isEmpty()) {
    program = "espeak-ng";
    // The voice "cmn" reads 删除 as "shan one chu two".
    if (contains_cjk_ideograph(text)) arguments = QStringList{"-v", "cmn-latn-pinyin"} + arguments;
  }
  speaker_.start(program, arguments);
  patience_.start();
  set_speaks(true);
}

void SpeechOutput::set_speaks(bool speaks) {
  if (std::exchange(speaks_, speaks) != speaks) emit changed();
}
