#include "canvas/document/house_grid.h"

#include "canvas/document/canvas_tree.h"

namespace {

template <typename Container>
std::shared_ptr<Container> around(const BoxPtr& box) {
  return std::static_pointer_cast<Container>(box->upitem());
}

}  // namespace

HouseGrid::HouseGrid(const HousePtr& structure_house) : grid_(std::make_shared<CanvasGrid>()) {
  add_row(0, structure_house);
}

void HouseGrid::add(const HousePtr& house, const QList<LinePtr>& lines) {
  if (const QList<int>& last = house->last_place_.address;
      house->placed_by_hand_ && !last.isEmpty())
    return put(house, {last[0], last[1], last[2], last[3], house->lost_boxes_});
  const HousePtr before = house_before(*house, lines);
  const HousePtr neighbour = before ? before : get_uphouse(*house->name_line());
  const auto strip = around<HouseStrip>(neighbour);
  const auto cell = around<GridCell>(strip);
  const auto row = around<GridRow>(cell);
  if (house->depth_ == 0) {
    add_row(grid_->index_of(*row) + 1, house);
  } else if (before) {
    add_strip(cell, cell->index_of(*strip) + 1, house);
  } else {
    const int next = row->index_of(*cell) + 1;
    if (next == row->list0().size()) row->insert(next, std::make_shared<GridCell>());
    add_strip(row->list0()[next], 0, house);
  }
  // Loading the file would not find it beside a house that was moved.
  house->placed_by_hand_ = neighbour->placed_by_hand_;
}

void HouseGrid::remove(const HousePtr& house) {
  const auto strip = around<HouseStrip>(house);
  if (!strip) return;
  const auto cell = around<GridCell>(strip);
  const auto row = around<GridRow>(cell);
  house->last_place_ = {strip, rectcategory(*house)};
  strip->remove(strip->index_of(*house));
  house->lost_boxes_ = 0;
  const auto remove_empty = [&house](const auto& box, const auto& around_it) {
    if (!box->list0().isEmpty()) return;
    around_it->remove(around_it->index_of(*box));
    ++house->lost_boxes_;
  };
  remove_empty(strip, cell);
  remove_empty(cell, row);
  remove_empty(row, grid_);
}

void HouseGrid::add_strip(const std::shared_ptr<GridCell>& cell, int index, const HousePtr& house) {
  const auto strip = std::make_shared<HouseStrip>();
  cell->insert(index, strip);
  strip->insert(0, house);
}

void HouseGrid::add_row(int index, const HousePtr& house) {
  const auto row = std::make_shared<GridRow>();
  const auto cell = std::make_shared<GridCell>();
  grid_->insert(index, row);
  row->insert(0, cell);
  add_strip(cell, 0, house);
}

// The last house of the same depth above in the file, within the same outermost one.
HousePtr HouseGrid::house_before(const House& house, const QList<LinePtr>& lines) {
  const LinePtr header = house.header_.lock();
  for (int i = header->place() - 1; i >= 0; --i) {
    const CodeLine& line = *lines[i];
    if (!line.opens_house_ || line.house_->up_.expired()) continue;
    if (line.house_->depth_ == house.depth_) return line.house_;
    if (line.house_->depth_ == 0) break;
  }
  return nullptr;
}

void HouseGrid::place_by_hand(PlacedHouses houses) {
  std::stable_sort(houses.begin(), houses.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  for (const auto& [place, house] : std::as_const(houses)) remove(house);
  for (const auto& [place, house] : std::as_const(houses)) {
    house->placed_by_hand_ = place.by_hand;
    put(house, place);
  }
}

void HouseGrid::put(const HousePtr& house, const Place& place) {
  const int row = std::clamp(place.row, 1, int(grid_->list0().size()));
  if (place.new_boxes == 3 || row == grid_->list0().size()) return add_row(row, house);
  const auto& cells = grid_->list0()[row];
  const int cell = std::clamp(place.cell, 0, int(cells->list0().size()));
  if (place.new_boxes == 2 || cell == cells->list0().size())
    cells->insert(cell, std::make_shared<GridCell>());
  const auto& strips = cells->list0()[cell];
  const int strip = std::clamp(place.strip, 0, int(strips->list0().size()));
  if (place.new_boxes > 0 || strip == strips->list0().size())
    return add_strip(strips, strip, house);
  const auto& houses = strips->list0()[strip];
  houses->insert(std::clamp(place.position, 0, int(houses->list0().size())), house);
}

HouseGrid::Place HouseGrid::place_of(const HousePtr& house) {
  const QList<int> address = rectcategory(*house);
  Place place{address[0], address[1], address[2], address[3]};
  // A box that only holds houses moved by hand came with the first of them.
  const auto all_by_hand = [](const auto& self, const BoxPtr& box) -> bool {
    if (const auto inner = std::dynamic_pointer_cast<House>(box)) return inner->placed_by_hand_;
    for (int i = 0; const BoxPtr member = box->member_at(i); ++i) {
      if (!self(self, member)) return false;
    }
    return true;
  };
  BoxPtr box = house;
  for (int level = 3; level > 0 && address[level] == 0; --level) {
    box = box->upitem();
    if (!all_by_hand(all_by_hand, box)) break;
    ++place.new_boxes;
  }
  return place;
}
