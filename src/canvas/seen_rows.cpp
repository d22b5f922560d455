#include "canvas/seen_rows.h"

#include "canvas/canvas_scene.h"
#include "canvas/marks/scene_marks.h"
#include "canvas/marks/suggested_text.h"

namespace {

// What has only become longer or shorter is the same down to there.
QRectF different_part(const QRectF& old_place, const QRectF& place) {
  constexpr double round_corner = 8;
  const bool is_same_above =
      old_place.topLeft() == place.topLeft() && old_place.width() == place.width();
  QRectF part = old_place | place;
  if (is_same_above) part.setTop(std::min(old_place.bottom(), place.bottom()) - round_corner);
  return part;
}

// The places of those that the others don't have.
QList<QRectF> missing_parts(const QList<SuggestedPart>& parts, const QList<SuggestedPart>& others) {
  QList<QRectF> places;
  for (const SuggestedPart& part : parts)
    if (!others.contains(part)) places += part.place;
  return places;
}

}  // namespace

QList<QRectF> SeenRows::renew(CanvasScene& scene, const QRectF& visible) {
  const CanvasGrid& grid = *scene.document().canvas_whole_grid();
  QHash<const Box*, Row> seen;
  for (const House* house : houses_in(grid, visible)) seen[house] = {sheet_of(*house), house, 0};
  for (const CodeLine* line : lines_in(grid, visible))
    seen[line] = {row_of(*line), line->upitem().get(), scene.marks().look_of(*line)};

  if (std::exchange(visible_, visible) != visible) {  // nothing tells where the new ones have been
    seen_ = std::move(seen);
    return {visible};
  }

  QHash<const Box*, QRectF> different;  // in one piece for each column
  for (const auto& [box, row] : std::as_const(seen).asKeyValueRange()) {
    const Row old = seen_.take(box);
    if (old == row) continue;
    const bool is_same_inside = old.around == row.around && old.look == row.look;
    different[row.around] |= is_same_inside ? different_part(old.place, row.place) : row.place;
    if (!is_same_inside) different[old.around] |= old.place;
  }
  for (const Row& gone : std::as_const(seen_)) different[gone.around] |= gone.place;
  seen_ = std::move(seen);
  return different.values();
}

QList<QRectF> SeenRows::renew_suggestion(const CanvasScene& scene) {
  const QList<SuggestedPart> now = parts_of_suggestion(scene);
  const QList<SuggestedPart> old = std::exchange(suggestion_, now);
  return missing_parts(now, old) + missing_parts(old, now);
}
