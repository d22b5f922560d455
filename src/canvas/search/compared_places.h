#pragma once

#include "canvas/search/scene_compare.h"

class QRectF;

// Where a difference stands on the canvas. Its new lines have a plate of their own, right of what
// they replace; those that replace nothing begin at the lower edge of the line above.

// Empty when nothing comes.
QRectF place_of_new_lines(const SceneCompare::Difference& difference);
// Around all that belongs to it in the column where it begins.
QRectF place_of_difference(const SceneCompare::Difference& difference);
