#pragma once

#include <QHash>
#include <optional>

#include "canvas/document/canvas_boxes.h"

class CanvasScene;

// Where the marked lines stand among all lines of a file, as it is or as a program knows it. Counts
// from 1, and passes over what has left the canvas.
QList<int> linenos_of(const QList<LinePtr>& marked, const QList<LinePtr>& lines);

// The lines after which a traced run reads values, and the lines that ran.
class TracedLines {
 public:
  explicit TracedLines(CanvasScene& scene) : scene_(scene) {}

  QList<LinePtr> trace_stop_lines;
  QHash<LinePtr, QString> executed_lines;  // with what they held then

  void add_trace_stop_line();
  void remove_trace_stop_line();
  QList<int> trace_linenos() const;

  void set_executed_linenos(const QList<int>& linenos);
  // The canvas has another text than the program that runs.
  void forget_lines();

 private:
  CanvasScene& scene_;
  // As they were when the run began; none before the first one.
  std::optional<QList<std::pair<LinePtr, QString>>> lines_of_run_;
};
