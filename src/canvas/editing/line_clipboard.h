#pragma once

#include "canvas/document/line_block.h"
#include "canvas/editing/line_cursor.h"

class CanvasScene;

// Takes lines and marked text out of the file, to the clipboard and from there into the line in
// edit. Other programs read the clipboard, too, so it holds plain text; whole lines are known by a
// format of their own.
class LineClipboard {
 public:
  explicit LineClipboard(CanvasScene& scene) : scene_(scene) {}

  // What is marked, else the selected lines, else the current one. Whole lines bring their
  // indentation and their line ends. Empty when there is nothing, and the clipboard stays.
  QString copy_words_flag_fun();
  // The same, a header with all of its house.
  QString copy_with_content_of_house();
  QString copy_content_of_house();
  void add_text_to_clipboard(const QString& text);
  void cut_itemss();
  void delete_act();

  // Replaces what is marked. Whole lines go above the line in edit, wherever the cursor is in it,
  // and back to their place where they were just cut.
  void paste_into_edit(const QString& text);
  // Takes back what the last paste did to the document, within an edit that is recorded.
  void take_back_paste();

 private:
  using Cursor = LineCursor;
  // A text that goes into a line.
  struct Paste {
    LinePtr line;  // of the file
    QString before;
    QString behind;
    QStringList lines;
  };
  // Where lines were cut. The cursor can't stand there when a block ended with them.
  struct Gap {
    QString text;
    LinePtr above;
    LinePtr below;
    std::optional<Cursor> cursor;
  };

  QString copy(Functions functions);
  QList<LinePtr> chosen_lines(Functions functions) const;
  bool is_marked() const;
  std::optional<Cursor> take_out_marked();
  void delete_marked();
  void delete_lines(const QList<LinePtr>& lines);
  void end_selection();
  bool is_at_gap(const QString& text) const;
  void fill_gap();

  void paste_text(const QString& text);
  LinePtr paste(Paste& paste);
  void paste_into_placeholder(const Paste& paste);
  void paste_above(const Paste& paste);
  void paste_below(Paste& paste);

  CanvasScene& scene_;
  QList<LinesState::Content> before_paste_;  // of the line in edit
  Gap gap_;
};
