#pragma once

#include <QColor>

#include "canvas/document/line_edit.h"
#include "canvas/editing/line_cursor.h"
#include "canvas/items/line_pictures.h"

// Where the text cursor goes; without a place, to what changes.
struct UndoCursors {
  std::optional<LineCursor> undone = {};
  std::optional<LineCursor> redone = {};
};

// How a canvas is to be after an undo, or after a redo.
struct UndoState : LinesState {
  enum class Kind {
    replace_content_of_lines,
    change_items_all_scope,
    add_items,  // pictures
    drag_items,
    tab_indent,
    item,        // the colour of a line
    leave_line,  // blanks that nobody needs go with the step before
  };
  UndoState(Kind the_kind, const LinesState& lines = {}) : LinesState(lines), kind(the_kind) {}

  Kind kind;

  // Of the file as it is before the state is applied, the characters from `py_start` to `py_end`
  // give way to `py_text`. RecordedText fills this in when the step is on the stack already.
  struct TextPart {
    qsizetype py_start = 0;
    qsizetype py_end = 0;
    QString py_text;
  };
  std::shared_ptr<TextPart> text_part = std::make_shared<TextPart>();

  // All pictures of the lines that got or lost some. Copies, since a line can lose its pictures at
  // any time.
  QHash<LinePtr, std::shared_ptr<const PicturePlaces>> pictures;

  LinePtr colored_line;
  QColor color;  // none: that of its tokens

  std::optional<LineCursor> cursor;  // see UndoCursors
};
