#include "canvas/items/line_reflow.h"

#include <cmath>

#include "canvas/items/line_items.h"

namespace {

constexpr int right_limit = 1000;

const std::vector<CanvasItemPtr>& made_items(const CodeLine& line) {
  static const std::vector<CanvasItemPtr> none;
  const LineRecord* record = find_record(line);
  return record ? record->items : none;
}

}  // namespace

std::array<int, 4> reflow_line_items(const LinePtr& itemitself) {
  if (!itemitself || made_items(*itemitself).empty()) return {-1, -1, -1, -1};
  Box& line = *itemitself;
  const std::vector<CanvasItemPtr>& items = made_items(*itemitself);
  double left = line.x;
  double top = INFINITY;
  for (const CanvasItemPtr& item : items) {
    item->moveBy(left - item->x_with_offset(), 0);
    left = item->right() + line.xdis;
    top = std::min(top, std::nearbyint(item->graphics().y()));
  }
  if (line.y == top) return {0, 0, 1, 1};
  if (line.y > top)
    for (const CanvasItemPtr& item : items) item->moveBy(0, line.y - top);
  line.y = top;
  return {0, 1, 1, 1};
}

void place_line_items_in_rows(const CodeLine& line) {
  const std::vector<CanvasItemPtr>& items = made_items(line);
  for (size_t i = 1; i < items.size(); ++i) {
    const CanvasItem& previous = *items[i - 1];
    if (previous.right() > right_limit)
      items[i]->setPos(items[0]->right(), previous.bottom());
    else
      items[i]->setPos(previous.right(), previous.graphics().y());
  }
}

bool fit_item_row_box(CodeLine& line) {
  Box& itemitself = line;
  const std::vector<CanvasItemPtr>& items = made_items(line);
  if (items.empty()) return false;
  double bottom = -INFINITY;
  for (const CanvasItemPtr& item : items)
    bottom = std::max(bottom, item->graphics().y() + item->h());
  itemitself.w = items.back()->right() - itemitself.x;
  itemitself.h = bottom - itemitself.y;
  return true;
}
