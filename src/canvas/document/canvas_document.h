#pragma once

#include "canvas/document/document_change.h"
#include "canvas/document/house_grid.h"
#include "canvas/document/line_edit.h"
#include "canvas/document/token_follower.h"

// A Python file as lines in houses. After every settle() the houses are those that the text gives,
// and every line that survives an edit is the same object as before.
class CanvasDocument {
 public:
  explicit CanvasDocument(const QString& text = {}) { create_canvas_scene_content_from_py(text); }

  // Replaces everything but the name.
  void create_canvas_scene_content_from_py(const QString& text);
  void create_empty_canvas_scene_content() { create_canvas_scene_content_from_py({}); }
  void clear() {
    create_empty_canvas_scene_content();
    set_name({});
  }
  // As it belongs into the file, with its byte-order mark and line ends.
  QString text() const;
  // The part with the lines from `first` to `end` - 1, counted from 0.
  QString text(int first, int end) const;
  // What the name line of the whole canvas shows.
  void set_name(const QString& name);

  const std::shared_ptr<CanvasGrid>& canvas_whole_grid() const { return grid_->grid(); }
  const HousePtr& structure_house() const { return structure_house_; }
  // The lines of the file, line 1 first; headers are there with their ordinary lines.
  const QList<LinePtr>& item_line_list_as_codelineno() const { return lines_; }
  // Line 0 is the canvas's name line.
  LinePtr get_item_line_by_lineno_in_pyfile(int number) const;
  BoxPtr get_item_by_rectcategory(const QList<int>& address) const;
  // With name lines, each header is followed by its own.
  QList<LinePtr> get_all_item_lines_from_canvas_scene(bool with_name_lines) const;
  // All but the structure house, in the order of the file.
  QList<HousePtr> get_all_flow_house_from_canvas_scene() const;

  // Edits. They mark what they touch; settle() after the last of them brings all up to date. Of a
  // header either line may be changed.
  void set_text(const LinePtr& line, QString text);
  void set_indent(const LinePtr& line, int indent);
  void set_white_space(const LinePtr& line, const QString& white_space);
  // A new line or one that was taken out. A header brings its house along. False when the
  // column has left the file or the line is already in it.
  bool insert_line(const ColumnPtr& column, int index, const LinePtr& line);
  // The same by the place in the file, from 0.
  bool insert_line(int at, const LinePtr& line);
  // New lines behind a line and the house that it may open, or at the top of the column. They are
  // indented like the column, by what they have beyond `left_indent`. None when the column has left
  // the file or does not hold `after`.
  QList<LinePtr> create_item_lines_in_column(const QString& text, const ColumnPtr& column,
                                             const LinePtr& after, int left_indent = 0);
  enum class HouseLines { Go, Stay };
  // What happens to the lines of the house when the line is a header.
  void take_line(const LinePtr& line, HouseLines house_lines = HouseLines::Go);
  // Brings the lines to those of another text. What both have in common stays as it is, and a line
  // that only holds something else remains the same line.
  void take_text(const QString& text);
  // The byte-order mark and the line ends of a text that has the same lines.
  void take_line_ends(const QString& text);

  // How the user divides and places the houses. None of this changes the text.
  // The line and those below it go into a column of their own.
  void begin_column(const LinePtr& line);
  // Into the one left of it.
  void join_column(const ColumnPtr& column);
  void place_by_hand(const HouseGrid::PlacedHouses& houses);

  // Has the column of a line, a column or all columns of a house laid out again.
  void changed_add_item(const BoxPtr& box);

  // While somebody types in a line the houses can wait, so that it stays where it is until it is
  // left.
  enum class Houses { Sort, Keep };
  DocumentChange settle(Houses houses = Houses::Sort);

  // What has happened to the lines since the last call, for undo. The document must be settled, and
  // not in between.
  LineEdit take_edit() { return edits_.take(*this); }
  // The whole line as it was then.
  QString recorded_source(const LinePtr& line) const { return edits_.recorded_source(line); }

 private:
  int index_of(const CodeLine& line) const;
  int place_in_file(const ColumnPtr& column, int index) const;
  bool uses_tabs_above(int at) const;
  void splice(int at, int removed, const QList<LinePtr>& added);
  void move_lines(const ColumnPtr& from, int first, const ColumnPtr& to);
  void release_house_lines(const LinePtr& header);
  void change_source(const LinePtr& line, const QString& source, int text_start);
  void mark_changed(const LinePtr& line);

  void copy_headers_from_name_lines();
  void end_typing();
  void renumber();
  void follow_tokens();
  void sort_houses();
  void tidy_houses();
  void tidy(const HousePtr& house);
  void indent_placeholder(const House& house, bool use_tabs = false);
  void copy_name_lines_from_headers();
  DocumentChange take_change();
  LineEnd line_end_at(int index) const;

  QList<LinePtr> lines_;
  HousePtr structure_house_;
  std::optional<HouseGrid> grid_;
  TokenFollower tokens_;
  EditTracker edits_;

  bool has_byte_order_mark_ = false;
  bool ends_with_line_end_ = true;
  LineEnd line_end_ = LineEnd::Lf;  // of new lines

  // What the next settle() has to look at.
  DocumentChange change_;
  QList<LinePtr> changed_name_lines_;
  QList<LinePtr> typed_lines_;  // that may begin with blanks of the text, not of the indentation
  LineRange to_tokenize_;
  LineRange to_sort_;
  int first_misnumbered_ = INT_MAX;
  int lines_grown_ = 0;  // by how many since the lines were numbered
};
