#pragma once

#include <QPainter>
#include <QRawFont>

// The toolkit keeps pictures of small letters only and fills the outlines of larger ones at every
// repaint, which takes a hundred times as long.
bool needs_letter_pictures(const QRawFont& font, double device_scale);

// Draws letters from kept pictures. `places` are on their ground line, in device pixels, and the
// painter has to count in these, too.
void draw_letter_pictures(QPainter& painter, const QRawFont& font, double device_scale, QRgb color,
                          const QList<quint32>& glyphs, const QList<QPointF>& places);
