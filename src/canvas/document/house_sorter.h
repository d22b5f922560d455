#pragma once

#include "canvas/document/column_moves.h"
#include "canvas/document/document_change.h"

// Puts the lines of a file into the houses that its text gives. Works forward from the first line
// that changed, and stops as soon as a line stands where it belongs with the same houses around it.
// The order of the lines never changes, neither in the file nor within the houses.
class HouseSorter {
 public:
  HouseSorter(const QList<LinePtr>& lines, HousePtr structure_house, DocumentChange& change)
      : lines_(lines), structure_house_(std::move(structure_house)), change_(change) {}

  // `same_statements` when none has begun, ended or gone but within the changed lines.
  void sort(LineRange changed, bool same_statements);
  // Houses that need a place on the grid, in the order of the file.
  const QList<HousePtr>& homeless() const { return homeless_; }

 private:
  struct OpenHouse {
    HousePtr house;
    bool has_moved = false;          // it or a house around it, or it is new
    bool reaches_elsewhere = false;  // it may end at another line than before
    int last_line = -1;              // the last one put into it
  };

  bool put_into_statement(LineRange changed);
  void put_lines(LineRange changed);
  int statement_before(int line) const;
  int end_of_statement(int line) const;
  void enter_houses_around(int line);
  void leave_houses(int column);
  void put(int line, bool is_header = false);
  ColumnPtr next_column(const OpenHouse& open, const LinePtr& line) const;
  void put_statement(int first, int end);
  void open_house(const LinePtr& header, bool moved);

  const QList<LinePtr>& lines_;
  HousePtr structure_house_;
  DocumentChange& change_;
  ColumnMoves moves_;
  QList<HousePtr> homeless_;
  std::vector<OpenHouse> open_;
  std::vector<int> waiting_;  // blank and comment lines whose house the next code decides
};
