#pragma once

#include <QLineF>
#include <QList>

// How a graph is drawn whose nodes are circles of one size, given by their centres, and whose edges
// are straight lines.

// Pushes nodes apart that are closer than `distance_times` radii. Each push can bring nodes too
// close to others, so it takes several rounds. Nodes at the very same place stay together.
QList<QPointF> separate_overlapping_nodes(QList<QPointF> pos, double distance_times,
                                          double node_radius = 15, int iterations = 1000);
inline QList<QPointF> separate_overlapping_nodes_unit(const QList<QPointF>& pos,
                                                      double distance_times) {
  return separate_overlapping_nodes(pos, distance_times, 0.1);
}
// When a coordinate ends up negative, all nodes move until none is below 100.
QList<QPointF> separate_nodes_and_shift(const QList<QPointF>& pos, double distance_times,
                                        double node_radius = 15, int iterations = 1000);

// The part of the line between two centres that lies outside their circles.
QLineF edge_endpoints_at_radius(const QLineF& centres, double node_radius = 0.1);
inline QLineF edge_endpoints_at_radius_large(const QLineF& centres) {
  return edge_endpoints_at_radius(centres, 15);
}

// Whether a point is at most `r` away from the centre in each direction.
bool point_in_square(const QPointF& point, const QPointF& centre, double r);

struct Peak {
  double position = 0;
  double height = 0;

  bool operator==(const Peak&) const = default;
};
// Walks over peaks in ascending order and drops those that a higher one within reach outshines.
QList<Peak> thin_peaks(const QList<Peak>& peaks, double disx);
