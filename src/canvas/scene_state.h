#pragma once

#include <QHash>
#include <QPoint>
#include <QPointer>
#include <QSet>

#include "canvas/document/canvas_boxes.h"
#include "canvas/items/canvas_item.h"

class CanvasCodeLineItem;
class SceneView;

// What the view, the items, the menus and the voice commands of a canvas share. Lines may have left
// the canvas since they were noted; items are guarded.

struct SceneFile {
  QString pyfile_path;
  int load_number = 0;  // goes up whenever the content is replaced
  bool jiegou = false;  // the lines are laid out
  bool draw_whole_grid = false;
};

struct ScenePlaces {
  LinePtr posline;  // on which menus, edits and breakpoints act
  ColumnPtr poscolumn;
  HousePtr poshouse;
  QList<QPoint> keypress_pos;  // the pointer's trail in the viewport while a letter is drawn
};

struct SceneEdit {
  // Where the key that is under way leads to, out of its item.
  enum Direction { Nowhere, Left, Right, Up, Down };
  Direction to_edit_left_or_right_up_down = Nowhere;

  bool add_space = false;           // the blank before the cursor is to be taken back
  QPointer<SceneView> canvas_view;  // that had the focus last

  struct Cursor {
    LinePtr line;
    int index = 0;

    bool operator==(const Cursor&) const = default;
  };

  QList<QPointer<CanvasCodeLineItem>> changed_content_text_items;  // from outside
  ItemProperties line_property;                                    // of the item shown last
};

struct SceneFindings {
  LinePtr matched_item_need_show;  // found

  bool in_compare_content = false;
  LinePtr compare_info_line;
  QStringList compare_lines;  // shown beside it
  QList<LinePtr> replace_aim_lines;

  QList<LinePtr> tip_info_lines;
  QList<LinePtr> err_info_lines;
  bool finding_unuse = false;
};

struct SceneState : SceneFile, ScenePlaces, SceneEdit, SceneFindings {};
