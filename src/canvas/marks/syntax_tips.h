#pragma once

#include <array>

#include "canvas/document/canvas_boxes.h"

class CanvasScene;
class QGraphicsSceneHelpEvent;
class QLineF;
class QPainter;
struct DocumentChange;

// What a check of the code has to say about one line.
struct SyntaxTip {
  int line_number = 0;  // in the file, from 1
  bool is_error = false;
  QString text;
  QString code = {};  // by which its check knows it, such as E0602

  bool operator==(const SyntaxTip&) const = default;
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

    bool operator==(const Found&) const = default;
  };
  QList<Found> found() const;
  // A line as often as something is found there.
  QList<LinePtr> tip_info_lines;
  QList<LinePtr> err_info_lines;

  // Lists all of it for the user.
  void show_tips_of_syntax() const;
  // Over a marked line, and over the name of a function or class. False elsewhere.
  bool show_tip(QGraphicsSceneHelpEvent& event) const;
  // Lines have come or gone.
  void follow(const DocumentChange& change);
  // The canvas gets another text.
  void forget_lines();

 private:
  void tell_change();
  void show_count() const;

  CanvasScene& scene_;
  // By check, in the order in which it told them. Lines that have left the file may come back.
  std::array<QList<Found>, 2> found_;
};

// One below another, as much as fits on a screen. What they quote from a file may look like HTML.
QString tool_tip_text(QStringList sentences);
// The mark of a line with a tip or an error: dashes, or a solid line.
void draw_tip_mark(QPainter& painter, const QLineF& place, double width, bool is_error);
