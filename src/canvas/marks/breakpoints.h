#pragma once

#include <optional>

#include "canvas/document/canvas_boxes.h"

class CanvasScene;
struct DocumentChange;

// The lines at which a debugged program stops, and the one at which it waits.
class Breakpoints {
 public:
  explicit Breakpoints(CanvasScene& scene) : scene_(scene) {}

  QList<LinePtr> breakpoint_lines;
  LinePtr pause_line;  // at which the debugged program waits

  // At the current line.
  void set_breakpoint();
  void cancel_breakpoint();
  void clear_all_breakpoints();
  // The canvas gets another text.
  void forget_lines();

  // A program begins with the lines as they are now. It knows them by these numbers whatever is
  // edited meanwhile.
  void begin_run();
  // The file is opened while a program may know it already.
  void join_run();
  // As the program counts them, ascending.
  QList<int> breakpoint_linenos() const;
  // To the lines at which the program really stops, in the order of breakpoint_linenos(). They stay
  // when the file is no longer the one that runs.
  void move_breakpoints(const QList<int>& stop_linenos);
  // Marks the line at which the program waits; 0 takes the mark away. None when the canvas has lost
  // the line.
  LinePtr show_pause(int lineno);

  // A line takes its breakpoint along when it leaves the canvas, and brings it back.
  void follow(const DocumentChange& change);

 private:
  const QList<LinePtr>& lines_of_program() const;
  void tell_change();

  CanvasScene& scene_;
  std::optional<QList<LinePtr>> lines_of_run_;
};
