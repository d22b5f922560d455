#pragma once

#include "canvas/editing/highlighted_text.h"

class CanvasScene;

// Takes lines and marked text out of the file, to the clipboard and from there into the line in
// edit. Other programs read the clipboard, too, so it holds plain text; whole lines are known by a
// format of their own.
class LineClipboard {
 public:
  explicit LineClipboard(CanvasScene& scene) : scene_(scene) {}

  // What is marked, else the selected lines, else the current one. Whole lines bring their
  // indentation and their line ends. Empty when there is nothing, and the clipboard stays.
  QString copy_words_flag_fun() { return copy(Functions::AsLines); }
  // The same, also the current line with all of the house that it may open. The line that the right
  // button has selected for its menu is no more than the current one.
  QString copy_with_content_of_house() { return copy(Functions::Whole); }
  QString copy_content_of_house();
  void add_text_to_clipboard(const QString& text);
  void cut_itemss();
  void delete_act();

  // Replaces what is marked. Whole lines go above the line in edit, wherever the cursor is in it.
  // What was just cut or deleted goes back as it was.
  void paste_into_edit(const QString& text);
  // Takes back what the last paste did to the document, within an edit that is recorded.
  void take_back_paste();
  // The text has changed since, so that it can't.
  void forget_deleted() { deleted_.reset(); }

 private:
  using Cursor = LineCursor;
  using Gap = HighlightedText::Gap;
  // What was deleted last, and where the cursor is since.
  struct Deleted {
    QString text;
    LineEdit edit;
    std::optional<Cursor> cursor;
    Cursor end;  // of the text, once it is back
  };

  QString copy(Functions functions);
  QList<LinePtr> selected_lines(Functions of_pressed_line = Functions::Whole) const;
  QList<LinePtr> chosen_lines(Functions functions) const;
  bool is_marked() const;
  void delete_marked();
  void delete_lines(const QList<LinePtr>& lines);
  void end_selection();

  Gap gap_at(const Cursor& cursor, const QString& text) const;
  LinePtr paste(const QString& text, const Gap& gap);

  CanvasScene& scene_;
  LinesState before_paste_;
  std::optional<Deleted> deleted_;
};
