#pragma once

#include <QObject>
#include <QProcess>
#include <QStringList>
#include <QTimer>

// Speaks to the user. Nobody waits for it, and a machine that can't speak stays silent.
class SpeechOutput : public QObject {
  Q_OBJECT
 public:
  // A speaker that takes longer over a text hangs, and is ended.
  explicit SpeechOutput(std::chrono::milliseconds patience = std::chrono::seconds(30));
  ~SpeechOutput() override;

  void say_word(const QString& text);
  // Until the room is quiet again. The program would hear itself.
  bool speaks() const { return speaks_; }

 signals:
  void changed();  // it has begun or ended to speak

 private:
  void say_next();
  void set_speaks(bool speaks);

  bool speaks_ = false;
  QStringList waiting_;
  QProcess speaker_;
  QTimer patience_;
  QTimer echo_;
};
