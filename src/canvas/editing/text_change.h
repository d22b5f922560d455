#pragma once

#include <QList>

class CanvasScene;
class QString;
struct LineExchange;

// Brings a canvas to another text by one undo step for the lines that differ. Text cursor and view
// stay where they are, and nothing gets the focus.
void change_text(CanvasScene& scene, const QString& text);
// The same for lines that are known already, from the top down.
void exchange_lines(CanvasScene& scene, const QList<LineExchange>& exchanges);
