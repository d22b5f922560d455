#include "analysis/runs/graph_geometry.h"

#include <algorithm>
#include <cmath>

namespace {

bool push_apart(QPointF& a, QPointF& b, double distance) {
  const QPointF way = b - a;
  const double length = std::sqrt(QPointF::dotProduct(way, way));
  if (length >= distance || length == 0) return false;
  const QPointF push = way / length * ((distance - length) / 2);
  a -= push;
  b += push;
  return true;
}

}  // namespace

QList<QPointF> separate_overlapping_nodes(QList<QPointF> pos, double distance_times,
                                          double node_radius, int iterations) {
  bool moved = true;
  for (int round = 0; moved && round < iterations; ++round) {
    moved = false;
    for (auto a = pos.begin(); a != pos.end(); ++a) {
      for (auto b = a + 1; b != pos.end(); ++b)
        moved |= push_apart(*a, *b, distance_times * node_radius);
    }
  }
  return pos;
}

QList<QPointF> separate_nodes_and_shift(const QList<QPointF>& pos, double distance_times,
                                        double node_radius, int iterations) {
  QList<QPointF> separated =
      separate_overlapping_nodes(pos, distance_times, node_radius, iterations);
  QPointF lowest;
  for (const QPointF& node : std::as_const(separated))
    lowest = {std::min(lowest.x(), node.x()), std::min(lowest.y(), node.y())};
  if (lowest.isNull()) return separated;
  for (QPointF& node : separated) node = node - lowest + QPointF(100, 100);
  return separated;
}

QLineF edge_endpoints_at_radius(const QLineF& centres, double node_radius) {
  if (centres.length() == 0) return centres;
  const QPointF radius = (centres.p2() - centres.p1()) / centres.length() * node_radius;
  return {centres.p1() + radius, centres.p2() - radius};
}

bool point_in_square(const QPointF& point, const QPointF& centre, double r) {
  const QPointF way = point - centre;
  return std::abs(way.x()) <= r && std::abs(way.y()) <= r;
}

QList<Peak> thin_peaks(const QList<Peak>& peaks, double disx) {
  QList<Peak> kept;
  for (auto peak = peaks.begin(); peak != peaks.end();) {
    kept += *peak;
    const auto end_of_reach = std::find_if(peak, peaks.end(), [&](const Peak& other) {
      return other.position - peak->position > disx;
    });
    const auto highest = std::max_element(
        peak, end_of_reach, [](const Peak& a, const Peak& b) { return a.height < b.height; });
    peak = std::max(highest, peak + 1);
  }
  return kept;
}
