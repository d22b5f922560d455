#pragma once

#include <QTimer>

#include "canvas/document/line_block.h"
#include "canvas/editing/line_cursor.h"

class CanvasScene;
class QKeyEvent;

// Text that the user has marked across lines, in the order in which the canvas shows them. Within
// one line it is the line's own selection.
class HighlightedText {
 public:
  using Cursor = LineCursor;
  struct Range {
    LinePtr line;
    int start = 0;
    int end = 0;

    bool operator==(const Range&) const = default;
  };

  explicit HighlightedText(CanvasScene& scene);

  const QList<Range>& ranges() const { return ranges_; }
  bool is_empty() const { return ranges_.isEmpty(); }
  // What the text cursor has marked in the line in edit.
  std::optional<Range> selection_in_line() const;
  // Whichever of the two there is.
  QList<Range> all_ranges() const;
  // In either.
  bool contains(const Cursor& place) const;

  // From where it was begun to where it reaches now, in either direction. The text cursor goes
  // along; lines that were selected as a whole are no longer.
  void select(Cursor from, const Cursor& to);
  // The same across lines only, and the text cursor stays.
  void mark(const Cursor& from, const Cursor& to);
  // Where that was begun, else the text cursor.
  std::optional<Cursor> anchor() const;
  void clear();

  // What is marked in either way, in the order of the file. Across lines, a header that is marked
  // whole brings its house, and a line that is marked from its beginning its indentation.
  QString text() const;
  // Where text was taken out, and what another one finds there.
  struct Gap {
    Cursor cursor;
    LexerState state;
    std::optional<BlockPlace> place;  // none in a string
  };
  // Takes the same out of the document, as any text editor would; the caller records the edit.
  std::optional<Gap> take_out();

  // Keys that mark text, and those that end what the mouse or the keyboard has begun. True when
  // nobody else shall see the key.
  bool key(QKeyEvent* event);
  // Has the main window told when the text marked here or in the line in edit has changed. For
  // after everything that can change it.
  void look_for_change();

 private:
  QList<Range> ranges_in_file() const;
  QList<LinePtr> lines_in_file(const QList<Range>& ranges) const;
  bool mark_by_key(const QKeyEvent& event);
  bool end_by_key();
  void tell_change();

  CanvasScene& scene_;
  QList<Range> ranges_;
  Cursor from_;
  QList<Range> told_;  // of the last change that the main window knows
  QTimer change_timer_;
};

// The room that marked text takes on the screen, as far as it is in sight: that marked across lines
// or in the line in edit.
std::optional<QRect> marked_room_on_screen(const CanvasScene& scene);
