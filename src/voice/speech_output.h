#pragma once

#include <QObject>
#include <QTimer>

class QProcess;

// Speaks to the user. Nobody waits for it, and a machine that can't speak stays silent.
class SpeechOutput : public QObject {
  Q_OBJECT
 public:
  SpeechOutput();
  ~SpeechOutput() override;

  void say_word(const QString& text);
  // Until the room is quiet again. The program would hear itself.
  bool speaks() const { return speaks_; }

 signals:
  void changed();  // it has begun or ended to speak

 private:
  bool speaks_ = false;
};
