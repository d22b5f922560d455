#pragma once

#include "canvas/document/canvas_boxes.h"

// Where the houses stand. Row 0 has the structure house alone. Each outermost function or class has
// a row of its own, in the order of the file; a cell of it holds the houses of one depth, each in a
// strip of its own. Houses that the user has put elsewhere stay there.
class HouseGrid {
 public:
  struct Place {
    int row = 0;
    int cell = 0;
    int strip = 0;
    int position = 0;
    int new_boxes = 0;  // made for the house: 1 its strip, 2 the cell as well, 3 also the row
    bool by_hand = true;

    auto operator<=>(const Place&) const = default;
  };

  explicit HouseGrid(const HousePtr& structure_house);

  const std::shared_ptr<CanvasGrid>& grid() const { return grid_; }

  // Puts a house at its usual place, behind the one before it in the file, or back to where it was
  // by hand.
  void add(const HousePtr& house, const QList<LinePtr>& lines);
  // Takes a house off, and the boxes around it that are empty then.
  void remove(const HousePtr& house);

  // Puts houses where the user wants them, by the addresses that they then have.
  using PlacedHouses = QList<std::pair<Place, HousePtr>>;
  void place_by_hand(PlacedHouses houses);
  static Place place_of(const HousePtr& house);

 private:
  static HousePtr house_before(const House& house, const QList<LinePtr>& lines);
  static void add_strip(const std::shared_ptr<GridCell>& cell, int index, const HousePtr& house);
  void add_row(int index, const HousePtr& house);
  void put(const HousePtr& house, const Place& place);

  std::shared_ptr<CanvasGrid> grid_;
};
