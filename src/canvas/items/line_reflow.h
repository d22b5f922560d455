#pragma once

#include <array>

#include "canvas/document/canvas_boxes.h"

// How the items of a line lie in it. Lines whose items have not been made yet are left alone.

// Puts the items side by side, from the line's left edge. The line's top follows its highest item,
// and items above the old top move down. Gives which of the line's x, y, w and h are others now
// (width and height always count as such); -1 for each without items.
std::array<int, 4> reflow_line_items(const LinePtr& itemitself);
// The same with a new row below an item that reaches past the right limit.
void place_line_items_in_rows(const CodeLine& line);
// Gives the line the size of its items; false without any.
bool fit_item_row_box(CodeLine& itemitself);
