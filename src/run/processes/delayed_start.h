#pragma once

#include <QTimer>
#include <functional>
#include <optional>

#include "run/processes/canvas_writing.h"

// Has a program begin when the canvases' files are written and earlier programs have ended.
class DelayedStart {
 public:
  // The earlier programs are children of `owner`.
  DelayedStart(CanvasHost& host, const QObject& owner);

  // Takes the place of a start that still waits.
  void begin(const std::function<void()>& start);
  void cancel() { timer_.stop(); }

 private:
  void go_on();

  CanvasHost& host_;
  const QObject& owner_;
  std::function<void()> start_;
  std::optional<CanvasWriting> writing_;
  QTimer timer_;
};
