#pragma once

class QColor;
class QPainter;

// Fills a rectangle whose numbers may have fractions, on whole pixels.
void fill_int_rect(QPainter& painter, double x, double y, double width, double height,
                   const QColor& color);

// A length on the canvas that never gets shorter on the screen.
double at_least(double length, const QPainter& painter);
