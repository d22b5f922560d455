#pragma once

#include <QGlyphRun>
#include <QVarLengthArray>

#include "canvas/drawing/code_metrics.h"

struct ColorSpan {
  QRgb color;
  int start;
  int end;

  bool operator==(const ColorSpan&) const = default;
};
using ColorSpans = QVarLengthArray<ColorSpan, 32>;

struct ColorGlyphs {
  QRgb color;
  QGlyphRun glyphs;  // placed from the upper left corner of the text
};

// The letters of a text that is not plain. The results are kept for the next repaints, because
// finding them takes much longer than drawing them.
QList<ColorGlyphs> shape_text(QStringView text, const ColorSpans& spans, CodeFont font);
