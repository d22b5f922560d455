#pragma once

#include <QDeadlineTimer>

class CanvasHost;

// What the canvases hold is on its way to the disk, for a program that is to run with it.
class CanvasWriting {
 public:
  explicit CanvasWriting(CanvasHost& host);

  // A disk that takes too long has the program run as it was saved last.
  bool is_over() const;

 private:
  CanvasHost& host_;
  QDeadlineTimer patience_;
};
