#include "canvas/marks/place_labels.h"

#include <QFontMetricsF>
#include <QPainter>

#include "analysis/python/code_line_words.h"
#include "canvas/canvas_scene.h"
#include "canvas/drawing/canvas_colors.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/drawing/painting.h"
#include "canvas/editing/edit_state.h"
#include "canvas/items/line_places.h"

namespace {

constexpr int last_place_label = 89;

// Of a line with millions of characters.
QStringView beginning_of(const CodeLine& line) {
  constexpr qsizetype most = 1000;
  const QStringView text = line.text_find();
  if (text.size() <= most) return text;
  return text.first(text[most - 1].isHighSurrogate() ? most - 1 : most);
}

double x_of_place(const CodeLine& line, int index) {
  if (LineItems::size_with_pictures(line)) return x_in_line(line, index);
  return line.left() + CodeMetrics::of().x_of(beginning_of(line), index);
}

// The left edges of numbers that stand as near to these places as their width allows: those that
// would overlap are centred on them together.
QList<double> beside_each_other(const QList<double>& places, double width) {
  struct Group {
    double middle;
    int count;
  };
  QList<Group> groups;
  for (const double place : places) {
    Group group{place, 1};
    while (!groups.isEmpty() &&
           group.middle - groups.last().middle < width * (group.count + groups.last().count) / 2) {
      const Group last = groups.takeLast();
      const int count = last.count + group.count;
      group = {(last.middle * last.count + group.middle * group.count) / count, count};
    }
    groups += group;
  }
  QList<double> edges;
  for (const auto& [middle, count] : std::as_const(groups))
    for (int index = 0; index < count; ++index) edges += middle + width * (index - count / 2.0);
  return edges;
}

// Where numbers may reach out of the row: a zoomed out canvas has larger ones.
QRectF room_above(const CodeLine& line) {
  const QRectF row = row_of(line);
  return {row.left() - line.h, row.top() - line.h, row.width() + 2 * line.h, 1.5 * line.h};
}

}  // namespace

QList<int> cursors_split_line_poses(const CodeLine& line) {
  QList<int> places;
  for (const LinePiece& piece : identifier_spans(beginning_of(line).toString()))
    places += int(piece.end);
  places.resize(std::clamp(int(places.size()) - 1, 0, last_place_label - first_place_label + 1));
  return places;
}

LinePtr line_with_places(CanvasScene& scene) {
  if (scene.main_window().voice_input().numbered() != VoiceInput::Numbered::LinesAndPlaces)
    return nullptr;
  auto cursor = scene.edit().text_cursor();
  if (!cursor) cursor = scene.edit().now_cursor_info;
  return cursor && is_on_canvas(cursor->line) ? cursor->line : nullptr;
}

void PlaceLabels::follow() {
  const LinePtr line = line_with_places(scene_);
  if (!drawn_.isEmpty()) scene_.update(drawn_);
  if (line) scene_.update(room_above(*line));
}

void PlaceLabels::draw(QPainter& painter, const QRectF& exposed) {
  const LinePtr line = line_with_places(scene_);
  drawn_ = line ? room_above(*line) : QRectF();
  if (!drawn_.intersects(exposed)) return;
  constexpr int height = 9;  // on the screen
  constexpr double gap = 3;
  constexpr double ground_line = 4;  // below the upper edge of the row
  const double growth = at_least(1, painter);
  QFont font = code_font(CodeFont::Small);
  font.setPixelSize(height);
  const double width = QFontMetricsF(font).horizontalAdvance("00") + gap;

  QList<double> places;
  for (const int index : cursors_split_line_poses(*line))
    places += x_of_place(*line, index) / growth;
  painter.save();
  painter.scale(growth, growth);
  painter.setFont(font);
  painter.setPen(QColor(text_color));
  const double y = (row_of(*line).top() + ground_line) / growth;
  int number = first_place_label;
  for (const double x : beside_each_other(places, width))
    painter.drawText(QPointF(x + gap / 2, y), QString::number(number++));
  painter.restore();
}
