#pragma once

#include <QRectF>

#include "canvas/document/canvas_document.h"
#include "canvas/layout/box_search.h"

// Writes the places and sizes of all boxes. The document and the sizes of texts decide everything;
// a layout never moves the view.
class CanvasLayout {
 public:
  explicit CanvasLayout(CanvasDocument& document) : document_(document) {}

  // After loading.
  void arr_whole_grid_only();
  // Lays out what an edit has changed, and moves what lies behind it. Pictures may have come to
  // lines with items, or gone, without a change of the text.
  void follow(const DocumentChange& change, const QList<LinePtr>& lines_with_items = {});
  // After a key press in a line. True when boxes had to grow or move; then there is room for more
  // letters, until the line is laid out again.
  bool follow_typing(const QList<LinePtr>& changed);
  // All that is written, with room around it.
  QRectF bounds() const;
  // The rows of a talk with an AI go to the right edge of its view.
  void fill_width(double width);

  // Columns and places chosen by the user. None of this changes the file.
  void recreate_column_group_from_line(const LinePtr& line);
  void combine_column_by_pressmouse(const ColumnPtr& column);
  // As the structure lines say, else before an inner header wherever the column above it is higher
  // than `height`.
  void show_as_multiple_column_groups(const HousePtr& house, double height,
                                      const QStringList& structure_list);
  void show_as_single_column_group(const HousePtr& house);
  // Puts its columns back to where the layout would have them.
  void update_item_lineY(const HousePtr& house);
  // Moves columns up or down by hand; the layout keeps it.
  void move_columns(const QList<ColumnPtr>& columns, double dy);

 private:
  bool is_talk() const;
  // Each does so only where something may have changed, and gives the box its size; the box around
  // it decides where it goes.
  void lay_out();
  void lay_out(GridRow& row);
  void lay_out(GridCell& cell);
  void lay_out(HouseStrip& strip);
  void lay_out(House& house);

  CanvasDocument& document_;
  double content_right_ = 0;  // without the room for more letters
  double view_width_ = 0;     // of a talk
};
