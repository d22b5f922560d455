#pragma once

#include <QRectF>
#include <QStringList>

#include "canvas/seen_rows.h"

class CanvasScene;
class QPainter;

// Text that the canvas shows but the file does not have: what the completion agent would write at
// the cursor.

void draw_suggestion(const CanvasScene& scene, QPainter& painter, const QRectF& exposed);
QList<SuggestedPart> parts_of_suggestion(const CanvasScene& scene);
// By how much it lengthens the line.
double suggestion_width(const CanvasScene& scene, const CodeLine& line);
