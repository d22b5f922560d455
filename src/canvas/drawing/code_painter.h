#pragma once

#include <QPainter>
#include <QRawFont>

#include "canvas/drawing/canvas_colors.h"
#include "canvas/drawing/shaped_text.h"

// Paints much code in little time: letters are collected and drawn with one call for each colour.
// Places are the upper left corners of the texts' boxes in the scene, as in CodeLine.
class CodePainter {
 public:
  // Only what reaches into `exposed` is drawn.
  CodePainter(QPainter& painter, const QRectF& exposed);

  // Letters reach out of their lines: all lines in here have to be added.
  const QRectF& reach() const { return reach_; }
  // At this scale letters are too small to be read. Code becomes coloured bars, and small text is
  // left out.
  bool shows_bars() const { return shows_bars(scale_); }
  static bool shows_bars(double scale);  // in device pixels

  void add_code(QPointF place, QStringView text, LexerState start);
  // Small text stands on the ground line of the code beside it.
  void add_text(QPointF place, QStringView text, QRgb color, CodeFont font = CodeFont::Code);
  // Where add_text() draws a text. Small text is never under 9 device pixels, so it takes more room
  // when the canvas is zoomed out; a number that ends at `x` begins at x - text_rect(...).width().
  QRectF text_rect(QPointF place, QStringView text, CodeFont font) const;

  // Draws all that was added since the last call.
  void draw();

 private:
  // What one call draws.
  struct Letters {
    QRawFont font;
    QRgb color;
    double growth;  // of small text
    QList<quint32> glyphs = {};
    QList<QPointF> places = {};  // divided by `growth`
  };
  struct Bars {
    QRgb color;
    QList<QRect> rects = {};  // in device pixels
  };

  // The characters of a plain text that may be in sight.
  struct Columns {
    int first;
    int end;
  };

  void add(QPointF place, QStringView text, const ColorSpans& spans, CodeFont font);
  Columns columns_in_reach(QPointF place, QStringView text, CodeFont font) const;
  void add_plain(QPointF place, QStringView text, const ColorSpans& spans, CodeFont font);
  void add_shaped(QPointF place, QStringView text, const ColorSpans& spans, CodeFont font);
  void add_shaped_parts(QPointF place, QStringView text, const ColorSpans& spans, CodeFont font);
  void add_bars(QPointF place, QStringView text, const ColorSpans& spans);
  void add_bar(QPointF place, double width, QRgb color);
  Letters& letters_of(const QRawFont& font, QRgb color, double growth);
  QPointF to_pixels(QPointF place) const;

  QPainter& painter_;
  const double pixel_ratio_;
  const double scale_;  // device pixels to a unit of the scene
  const QRectF reach_;
  std::vector<Letters> letters_;
  std::vector<Bars> bars_;
};

// Makes the letters for one zoom step in and one out, so that these do not have to wait for them.
void prepare_letters(double scale, double device_pixel_ratio);
