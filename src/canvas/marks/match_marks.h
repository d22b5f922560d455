#pragma once

#include "canvas/marks/line_lookup.h"
#include "canvas/search/scene_search.h"

class CodePainter;
class QPainter;

// The grounds of what the search has found, and of the other places of the name at the text cursor.
class MatchMarks {
 public:
  explicit MatchMarks(const CanvasScene& scene) : scene_(scene) {}

  std::span<const SceneSearch::Match> same_words_in(const CodeLine& line);
  // Those in a line; `code` tells what of it is in sight.
  void draw(QPainter& painter, CodeLine& line, const CodePainter& code);

 private:
  const CanvasScene& scene_;
  LineLookup<SceneSearch::Match> same_words_;
};
