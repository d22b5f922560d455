#pragma once

#include <span>

#include "canvas/document/column_moves.h"
#include "canvas/document/document_change.h"
#include "canvas/document/file_lines.h"
#include "canvas/document/house_grid.h"
#include "canvas/document/line_edit.h"
#include "canvas/document/line_endings.h"
#include "canvas/document/token_follower.h"

// A Python file as lines in houses. After every settle() the houses are those that the text gives,
// and every line that survives an edit is the same object as before. A talk with an AI has the same
// lines, but only the outermost house.
class CanvasDocument {
 public:
  using Reading = TokenFollower::Reading;

  explicit CanvasDocument(const QString& text = {}, Reading reading = Reading::Python)
      : reading_(reading) {
    create_canvas_scene_content_from_py(text);
  }

  Reading reading() const { return reading_; }

  // Replaces everything but the name.
  void create_canvas_scene_content_from_py(const QString& text);
  // As it belongs into the file, with its byte-order mark and line ends.
  QString text() const;
  // The part with the lines from `first` to `end` - 1, counted from 0.
  QString text(int first, int end) const;
  bool has_byte_order_mark() const { return line_endings_.has_byte_order_mark(); }
  // What the name line of the whole canvas shows.
  void set_name(const QString& name);

  const std::shared_ptr<CanvasGrid>& canvas_whole_grid() const { return grid_->grid(); }
  const HousePtr& structure_house() const { return structure_house_; }
  // The lines of the file, line 1 first; headers are there with their ordinary lines.
  const QList<LinePtr>& item_line_list_as_codelineno() const { return lines_.list(); }
  // Line 0 is the canvas's name line.
  LinePtr get_item_line_by_lineno_in_pyfile(int number) const;
  BoxPtr get_item_by_rectcategory(const QList<int>& address) const;
  // How many lines the file has above a place in a column; -1 when the column has left the file.
  int lines_above(const ColumnPtr& column, int index) const;
  // With name lines, each header is followed by its own.
  QList<LinePtr> get_all_item_lines_from_canvas_scene(bool with_name_lines) const;
  // All but the structure house, in the order of the file.
  QList<HousePtr> get_all_flow_house_from_canvas_scene() const;

  // Edits. They mark what they touch; settle() after the last of them brings all up to date. Of a
  // header either line may be changed.
  void set_text(const LinePtr& line, QString text);
  void set_indent(const LinePtr& line, int indent);
  void set_white_space(const LinePtr& line, const QString& white_space);
  // Whether the lines of a house come and go with its header.
  enum class HouseLines { Go, Stay };
  // New lines or some that were taken out, one below another. A header brings its house along.
  // What is in the file already is passed over; false when nothing is left, or the column has left
  // the file.
  bool insert_lines(const ColumnPtr& column, int index, const QList<LinePtr>& lines);
  bool insert_line(const ColumnPtr& column, int index, const LinePtr& line) {
    return insert_lines(column, index, {line});
  }
  // The same by the places in the file, from the top down. `others` are lines of a house that are
  // not in the blocks.
  bool insert_lines(const QList<FileLines::Block>& blocks, HouseLines others = HouseLines::Go);
  bool insert_line(int at, const LinePtr& line) { return insert_lines({{at, {line}}}); }
  // New lines behind a line and the house that it may open, or at the top of the column. They are
  // indented like the column, by what they have beyond `left_indent`. None when the column has left
  // the file or does not hold `after`.
  QList<LinePtr> create_item_lines_in_column(const QString& text, const ColumnPtr& column,
                                             const LinePtr& after, int left_indent = 0);
  void take_line(const LinePtr& line, HouseLines house_lines = HouseLines::Go);
  // A house whose lines are all among them goes as a whole, and comes back as it was.
  void take_lines(const QList<LinePtr>& lines);
  // The byte-order mark and the line ends of a text that has the same lines.
  void take_line_ends(const QString& text);

  // How the user divides and places the houses. None of this changes the text.
  // The line and those below it go into a column of their own.
  void begin_column(const LinePtr& line);
  // Into the one left of it.
  void join_column(const ColumnPtr& column);
  void place_by_hand(const HouseGrid::PlacedHouses& houses);
  void place_as_usual();
  void shift_column(const ColumnPtr& column, double shift);
  // Whether the user has ever done any of this.
  bool is_arranged() const { return is_arranged_; }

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
  struct Arrival {
    ColumnPtr column;
    FileLines::Block block;
  };
  bool insert(const QList<Arrival>& arrivals, HouseLines others = HouseLines::Go);
  static void leave_old_column(const LinePtr& line);
  static QList<LinePtr> come_with_house(const House& house, std::span<const LinePtr> next,
                                        QSet<LinePtr>& waiting, HouseLines others);
  // With all that their houses hold.
  void take_whole(const QList<LinePtr>& lines);
  bool uses_tabs_at(int at);
  void lines_moved(int first, int removed, int added);
  void move_lines(const ColumnPtr& from, int first, const ColumnPtr& to);
  void release_house_lines(const LinePtr& header, ColumnMoves& moves);
  void change_source(const LinePtr& line, const QString& source, int text_start);
  void mark_changed(const LinePtr& line);

  void copy_headers_from_name_lines();
  void end_typing();
  void follow_tokens();
  void sort_houses();
  void tidy_houses();
  void tidy(const HousePtr& house);
  static void drop_placeholder(House& house);
  void indent_placeholder(const House& house, bool use_tabs = false);
  void copy_name_lines_from_headers();
  DocumentChange take_change();

  const Reading reading_;
  FileLines lines_;
  LineEndings line_endings_;
  HousePtr structure_house_;
  std::optional<HouseGrid> grid_;
  TokenFollower tokens_;
  EditTracker edits_;

  bool is_arranged_ = false;

  // What the next settle() has to look at.
  DocumentChange change_;
  QList<LinePtr> changed_name_lines_;
  QList<LinePtr> typed_lines_;  // that may begin with blanks of the text, not of the indentation
  LineRange to_tokenize_;
  LineRange to_sort_;
  bool same_statements_ = true;  // none has gone, or become a part of another one
  // What uses_tabs_at() has found last.
  struct Tabs {
    int place = 0;
    bool uses_tabs = false;
  };
  Tabs tabs_;
};
