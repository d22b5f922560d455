#pragma once

#include <QIcon>

// Shows the colour that a word's mark has in the page.
QIcon highlight_swatch(const QColor& mark_color);
// From yellow to red: the higher the score, the redder. page_highlight.js does the same.
QColor keyword_mark_color(int score, int highest_score);
