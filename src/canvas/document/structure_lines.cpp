#include "canvas/document/structure_lines.h"

#include <cmath>

#include "base/files.h"
#include "canvas/document/canvas_document.h"
#include "canvas/document/canvas_tree.h"

namespace {

// "Outer.method" for each house, with "#2" behind the second of the same name; the structure house
// has none.
QList<std::pair<QString, HousePtr>> named_houses(const CanvasDocument& document) {
  QList<std::pair<QString, HousePtr>> houses = {{QString(), document.structure_house()}};
  QHash<const House*, QString> names;
  QHash<QString, int> counts;
  for (const HousePtr& house : document.get_all_flow_house_from_canvas_scene()) {
    const QString outer = names.value(get_uphouse(*house->name_line()).get());
    QString name = (outer.isEmpty() ? "" : outer + '.') + header_name(*house->name_line());
    if (const int count = ++counts[name]; count > 1) name += '#' + QString::number(count);
    names[house.get()] = name;
    houses += {name, house};
  }
  return houses;
}

QString join_numbers(const QList<int>& numbers) {
  QStringList texts;
  for (const int number : numbers) texts += QString::number(number);
  return texts.join('\t');
}

// Where further columns begin, counted in the house's own lines.
QList<int> column_starts(const House& house) {
  QList<int> starts;
  int start = 0;
  for (const ColumnPtr& column : house.list0()) {
    if (start > 0) starts += start;
    start += int(column->list0().size());
  }
  return starts;
}

void divide_into_columns(CanvasDocument& document, const House& house, const QStringList& starts) {
  while (house.list0().size() > 1) document.join_column(house.list0()[1]);
  const QList<LinePtr> lines = house.list0().first()->list0();
  for (const QString& start : starts) {
    if (const LinePtr line = lines.value(start.toInt())) document.begin_column(line);
  }
}

}  // namespace

QStringList structure_output(const CanvasDocument& document, const QString& python_path) {
  if (!document.is_arranged()) return {};  // mostly, and names take long
  QStringList lines = {python_path};
  for (const auto& [name, house] : named_houses(document)) {
    if (house->list0().size() > 1)
      lines += name + "\tcolumns\t" + join_numbers(column_starts(*house));
    if (house->placed_by_hand()) {
      const HouseGrid::Place place = HouseGrid::place_of(house);
      lines += name + "\tplace\t" +
               join_numbers({place.row, place.cell, place.strip, place.position, place.new_boxes});
    }
    for (int i = 0; i < house->list0().size(); ++i) {
      if (const double shift = house->list0()[i]->shift(); shift != 0)
        lines += name + QString("\tshift\t%1\t%2").arg(i).arg(shift);
    }
  }
  return lines.size() > 1 ? lines : QStringList();
}

QStringList structure_list_readin(const QString& path, const QString& python_path) {
  const Result<QString> text = read_text(path);
  QStringList lines = text ? text->split('\n', Qt::SkipEmptyParts) : QStringList();
  return lines.value(0) == python_path ? lines : QStringList();
}

void apply_structure(CanvasDocument& document, const QStringList& structure_list) {
  if (structure_list.isEmpty()) return;
  QHash<QString, HousePtr> houses;
  for (const auto& [name, house] : named_houses(document)) houses[name] = house;
  HouseGrid::PlacedHouses placed;
  for (const QString& line : structure_list) {
    const QStringList fields = line.split('\t');
    const HousePtr house = houses.value(fields[0]);
    const QString what = fields.value(1);
    if (!house) continue;
    if (what == "columns") {
      divide_into_columns(document, *house, fields.mid(2));
    } else if (what == "shift" && fields.size() == 4) {
      const ColumnPtr column = house->list0().value(fields[2].toInt());
      const double shift = fields[3].toDouble();
      if (column && std::isfinite(shift)) document.shift_column(column, shift);
    } else if (what == "place" && fields.size() == 7 && house != document.structure_house()) {
      placed += {{fields[2].toInt(), fields[3].toInt(), fields[4].toInt(), fields[5].toInt(),
                  fields[6].toInt()},
                 house};
    }
  }
  document.place_by_hand(placed);
}
