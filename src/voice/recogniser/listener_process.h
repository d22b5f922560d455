#pragma once

#include <QProcess>
#include <QTimer>

#include "base/ui_text.h"

// The program that listens to the microphone. It ends with this object at the latest.
class ListenerProcess : public QObject {
  Q_OBJECT
 public:
  // One that takes longer until it listens hangs.
  ListenerProcess(const QStringList& arguments, QObject* parent,
                  std::chrono::milliseconds patience = std::chrono::seconds(20));
  ~ListenerProcess() override;

  void tell(const QString& order);
  // Has it end without waiting. Nothing is told any more, and the object deletes itself.
  void leave();

 signals:
  void printed(const QByteArray& line);
  // In a sentence for the user.
  void complained(const UiText& sentence);
  // By itself; it has told why, unless it broke down.
  void ended(bool broke_down);

 private:
  void read_lines();
  void read_complaints();

  QProcess process_;
  QTimer patience_;
};
