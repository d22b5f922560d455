#include "canvas/highlighted_text.h"

void HighlightedText::mark(const Cursor&, const Cursor&) {}
void HighlightedText::clear() {}
QString HighlightedText::text() const { return {}; }
std::optional<HighlightedText::Cursor> HighlightedText::take_out() { return {}; }
