#include "canvas/widgets/wrapping_layout.h"

#include <algorithm>

namespace {

int height_of(const std::vector<QLayoutItem*>& row) {
  int height = 0;
  for (const QLayoutItem* item : row) height = std::max(height, item->sizeHint().height());
  return height;
}

bool can_grow(const QLayoutItem* item) { return item->expandingDirections() & Qt::Horizontal; }

}  // namespace

QLayoutItem* WrappingLayout::itemAt(int index) const {
  return index >= 0 && index < count() ? items_[index].get() : nullptr;
}

QLayoutItem* WrappingLayout::takeAt(int index) {
  if (!itemAt(index)) return nullptr;
  QLayoutItem* item = items_[index].release();
  items_.erase(items_.begin() + index);
  return item;
}

QSize WrappingLayout::sizeHint() const {
  const std::vector<Row> all = rows(QLAYOUTSIZE_MAX);
  return all.empty() ? QSize()
                     : QSize(width_of(all[0]), height_of(all[0])).grownBy(contentsMargins());
}

QSize WrappingLayout::minimumSize() const {
  QSize size;
  for (const auto& item : items_) size = size.expandedTo(item->minimumSize());
  return size.grownBy(contentsMargins());
}

int WrappingLayout::heightForWidth(int width) const {
  const QMargins margins = contentsMargins();
  int height = margins.top() + margins.bottom() - spacing();
  for (const Row& row : rows(width - margins.left() - margins.right()))
    height += height_of(row) + spacing();
  return std::max(height, 0);
}

void WrappingLayout::setGeometry(const QRect& rect) {
  QLayout::setGeometry(rect);
  QRect room = rect.marginsRemoved(contentsMargins());
  for (const Row& row : rows(room.width())) {
    room.setHeight(height_of(row));
    place(row, room);
    room.translate(0, room.height() + spacing());
  }
}

std::vector<WrappingLayout::Row> WrappingLayout::rows(int width) const {
  std::vector<Row> rows;
  int right = 0;
  for (const auto& item : items_) {
    if (item->isEmpty()) continue;
    right += spacing() + item->minimumSize().width();
    if (rows.empty() || right > width) {
      rows.emplace_back();
      right = item->minimumSize().width();
    }
    rows.back().push_back(item.get());
  }
  return rows;
}

int WrappingLayout::width_of(const Row& row) const {
  int width = -spacing();
  for (const QLayoutItem* item : row) width += item->minimumSize().width() + spacing();
  return width;
}

void WrappingLayout::place(const Row& row, QRect room) const {
  int left_over = std::max(0, room.width() - width_of(row));
  auto growing = std::ranges::count_if(row, can_grow);
  if (growing == 0 && alignment() & Qt::AlignRight) room.setLeft(room.left() + left_over);
  for (QLayoutItem* item : row) {
    int width = std::min(item->minimumSize().width(), room.width());
    if (can_grow(item)) {
      const int share = left_over / int(growing--);
      left_over -= share;
      width += share;
    }
    item->setGeometry({room.topLeft(), QSize(width, room.height())});
    room.setLeft(room.left() + width + spacing());
  }
}
