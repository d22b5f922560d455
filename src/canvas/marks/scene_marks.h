#pragma once

#include "canvas/editing/highlighted_text.h"
#include "canvas/marks/compared_lines.h"
#include "canvas/marks/line_labels.h"
#include "canvas/marks/line_lookup.h"
#include "canvas/marks/match_marks.h"
#include "canvas/marks/place_labels.h"

class CodePainter;

// What stands on the lines of a canvas beside their text: the current and the selected lines,
// matches, breakpoints, cursors and the like, line numbers, and the labels by which lines are
// chosen with the voice.
class SceneMarks {
 public:
  explicit SceneMarks(CanvasScene& scene)
      : scene_(scene), labels_(scene), places_(scene), matches_(scene), compared_(scene) {}

  // `lines` are those in sight. First whole rows, then what lies under the text and beside it; the
  // caller draws `code`, which gets the numbers.
  void draw_rows(QPainter& painter, const QList<CodeLine*>& lines);
  void draw_under(QPainter& painter, CodePainter& code, const QList<CodeLine*>& lines);
  // Is another number whenever an edit or a move of the text cursor has changed what is painted in
  // the row of a line. Other marks are for CanvasScene::update().
  size_t look_of(const CodeLine& line);
  // The user was led there, or the debugged program waits there.
  bool is_shown(const CodeLine& line) const;
  // What lies over the text, items included.
  void draw_over(QPainter& painter, const QRectF& exposed);

  // After every scroll, zoom and layout: the lines in sight get the labels, from the top.
  void renew_labels();
  // After edits and moves of the text cursor. Costs nothing while no numbers are shown.
  void follow_labels();

 private:
  LinePtr current_line() const;
  bool has_number(const CodeLine& line, bool is_current) const;
  bool is_selected(const CodeLine& line);
  void draw_row(QPainter& painter, const CodeLine& line, bool is_current);
  void draw_selection_edge(QPainter& painter, const CodeLine& line);
  void draw_grounds(QPainter& painter, CodeLine& line, const CodePainter& code);
  void draw_highlighted(QPainter& painter, const QRectF& exposed);
  void draw_executed(QPainter& painter, CodeLine& line);
  // False when the place is free for the number.
  bool draw_symbols(QPainter& painter, const CodeLine& line);

  CanvasScene& scene_;
  LineLabels labels_;
  PlaceLabels places_;
  LineLookup<LinePtr> selected_;
  LineLookup<LinePtr> breakpoints_;
  LineLookup<LinePtr> trace_stops_;
  MatchMarks matches_;
  ComparedLines compared_;
  LineLookup<HighlightedText::Range> highlighted_;
};
