#pragma once

#include <QRectF>

#include "canvas/drawing/canvas_colors.h"

class CodePainter;
class QPainter;
class SceneView;

// A number by which a line, file or folder is chosen with the voice. It stands in a thin frame
// behind the text, or at the right edge of the view when that place is out of sight.
struct FramedNumber {
  // The text ends there, in a line with this top and height.
  FramedNumber(int label, double text_end, double top, double height, const SceneView& view);

  // The caller draws `code`, which gets the letters.
  void draw(QPainter& painter, CodePainter& code, QRgb color = muted_text_color,
            QRgb frame_color = edge_color) const;

  bool operator==(const FramedNumber&) const = default;

  int number;
  QRectF room;
  bool lies_over_text;
};
