#pragma once

#include "canvas/marks/line_lookup.h"
#include "canvas/search/scene_compare.h"

class CodePainter;
class QPainter;

// Shows where the canvas differs from the text that it is compared with, and of the difference on
// show the new lines as well.
class ComparedLines {
 public:
  explicit ComparedLines(const CanvasScene& scene) : scene_(scene) {}

  // Whether a difference takes the line away.
  bool goes_out(const CodeLine& line);
  void draw(QPainter& painter, const QRectF& exposed);

 private:
  using Difference = SceneCompare::Difference;

  void draw_places(QPainter& painter, const QRectF& exposed);
  void draw_new_lines(QPainter& painter, CodePainter& code, const Difference& difference);
  LexerState state_in(const Difference& difference, qsizetype index);

  const CanvasScene& scene_;
  LineLookup<LinePtr> old_lines_;
  LineLookup<Difference> differences_;
  QStringList new_lines_;     // that were painted last
  QList<LexerState> states_;  // behind the line above each of them, as far as they were in sight
};
