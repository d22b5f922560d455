#pragma once

#include <map>

#include "canvas/items/canvas_item.h"

// How pictures stand in the text of a line: each for its name, which is an identifier of Python,
// with pieces of code before, between and behind them, so that one can type everywhere.

bool is_picture_name(const QString& name);
// Whether a name beside this character would be a part of a longer one.
bool continues_name(QChar character);
// The next place at which a name is a word of its own, or -1.
qsizetype find_name(QStringView text, QStringView name, qsizetype from = 0);

// The items that show a text in which pictures stand for their names: those of `old_items` whose
// names are still in it, in their order, and code for everything between them. Items that show the
// text already stay as they are, so that a letter typed beside a picture does not remove it.
std::vector<CanvasItemPtr> items_for_text(const QString& text,
                                          std::vector<CanvasItemPtr> old_items);

// By where their names begin in the text of the line.
using PicturePlaces = std::map<qsizetype, CanvasItemPtr>;
// Leaves the code.
PicturePlaces take_pictures(std::vector<CanvasItemPtr>& items);
// The items of a text with those of the pictures whose names stand there. Items for code are used
// again.
std::vector<CanvasItemPtr> items_with_pictures(const QString& text, PicturePlaces pictures,
                                               std::vector<CanvasItemPtr> old_code = {});
