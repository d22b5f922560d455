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
};

struct SceneEdit {
  int show_completions_flag = 1;    // 0: no words are offered, 2: also without a current line
  QString middle_add_punc;          // while not empty, insertions offer no words
  bool old_completer = false;       // the toolkit's popup opens as well
  QPointer<SceneView> canvas_view;  // that had the focus last

  QString super_completion;  // pending suggestion
};

struct SceneSelection {
  QString add_completion_content;  // not empty while a suggestion is pasted
};

struct SceneState : SceneFile, ScenePlaces, SceneEdit, SceneSelection {};
