#pragma once

#include "canvas/document/canvas_boxes.h"

class CanvasScene;
class QGraphicsSceneHelpEvent;

// What a check of the code has to say about one line.
struct SyntaxTip {
  int line_number = 0;  // in the file, from 1
  bool is_error = false;
  QString text;
  QString code = {};  // by which its check knows it, such as E0602
};

// All that checks have found in a canvas. It stays with its lines when others come or go, until the
// same check has looked again.
class SyntaxTips {
 public:
  explicit SyntaxTips(CanvasScene& scene) : scene_(scene) {}

  enum class Check { Parser, Pylint };
  // In place of what this check has found before.
  void set_tips(Check check, const QList<SyntaxTip>& tips);

  // Of lines that are still there, in the order of the file.
  struct Found {
    LinePtr line;
    SyntaxTip tip;  // with the present number of the line
  };
  QList<Found> found() const;
  QList<LinePtr> tip_info_lines;
  QList<LinePtr> err_info_lines;

  // Lists all of it for the user.
  void show_tips_of_syntax() const;
  // Over a marked line. False elsewhere.
  bool show_tip(QGraphicsSceneHelpEvent& event) const;
  // The canvas gets another text.
  void forget_lines();

 private:
  CanvasScene& scene_;
};
