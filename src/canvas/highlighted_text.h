#pragma once

#include "canvas/scene_state.h"

class CanvasScene;

// Text that the user has marked across lines, in the order in which the canvas shows them.
class HighlightedText {
 public:
  using Cursor = SceneEdit::Cursor;
  struct Range {
    LinePtr line;
    int start = 0;
    int end = 0;

    bool operator==(const Range&) const = default;
  };

  explicit HighlightedText(CanvasScene& scene) : scene_(scene) {}

  const QList<Range>& ranges() const { return ranges_; }
  bool is_empty() const { return ranges_.isEmpty(); }
  // From where it was begun to where it reaches now, in either direction. Lines that were selected
  // as a whole are no longer.
  void mark(const Cursor& from, const Cursor& to);
  void clear();
  // Lines are joined with "\n"; those marked from their beginning bring their indentation.
  QString text() const;
  // Takes the text out of the document; the caller records the edit. Gives the place where it was.
  std::optional<Cursor> take_out();

 private:
  CanvasScene& scene_;
  QList<Range> ranges_;
};
