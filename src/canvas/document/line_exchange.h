#pragma once

#include <QStringList>

class CanvasDocument;

// Lines of a file that go, from `first` to `end` - 1 as counted from 0, and those that come for
// them.
struct LineExchange {
  int first = 0;
  int end = 0;
  QStringList lines;
};

// From the top down. What both have in common stays as it is, and a line that only holds something
// else remains the same line. The caller settles the document.
void exchange_lines(CanvasDocument& document, const QList<LineExchange>& exchanges);

// Brings the document to another text in the same way.
void take_text(CanvasDocument& document, const QString& text);
