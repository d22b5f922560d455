#pragma once

#include <QHash>
#include <QList>
#include <QSet>
#include <optional>
#include <utility>

#include "base/result.h"

using GraphEdge = std::pair<int, int>;  // execution goes from the first line to the second

// The lines of a Python file, by their numbers, and how execution goes from one to another. Nodes,
// edges and the neighbours of each node keep the order in which they were added, and two graphs are
// equal when they have that in common, too. A node that is not there has no neighbours.
class ControlFlowGraph {
 public:
  void add_node(int node);
  // Adds missing nodes as well.
  void add_edge(int from, int to);
  // These tell whether there was anything to remove.
  bool remove_node(int node);
  bool remove_edge(int from, int to);

  bool has_node(int node) const { return links_.contains(node); }
  bool has_edge(int from, int to) const { return successors(from).contains(to); }
  const QList<int>& nodes() const { return nodes_; }
  QList<GraphEdge> edges() const { return edges_; }
  QList<int> successors(int node) const { return links_.value(node).successors; }
  QList<int> predecessors(int node) const { return links_.value(node).predecessors; }

  // All nodes that can be reached from this one, or from which it can be; never the node itself.
  QSet<int> descendants(int node) const { return reach(node, &Links::successors); }
  QSet<int> ancestors(int node) const { return reach(node, &Links::predecessors); }
  // These nodes and the edges among them.
  ControlFlowGraph subgraph(const QSet<int>& nodes) const;

  bool operator==(const ControlFlowGraph& other) const;

 private:
  struct Links {
    QList<int> successors;
    QList<int> predecessors;
  };
  QSet<int> reach(int node, QList<int> Links::*neighbours) const;

  QList<int> nodes_;
  QList<GraphEdge> edges_;
  QHash<int, Links> links_;
};

inline void add_node_if_absent(ControlFlowGraph& cfg, int node) { cfg.add_node(node); }
inline void add_edge_if_absent(ControlFlowGraph& cfg, const GraphEdge& edge) {
  cfg.add_edge(edge.first, edge.second);
}

ControlFlowGraph build_digraph(const QList<int>& node_lines = {},
                               const QList<GraphEdge>& edges = {},
                               const QList<GraphEdge>& edges2 = {});
// How one key press once went through the functions of a large program.
ControlFlowGraph build_sample_run_path_graph();

// The nodes with one predecessor and one successor, without those in `pick_out_list`.
QList<int> pass_through_nodes(const ControlFlowGraph& cfg, const QSet<int>& pick_out_list);

struct NodeDegree {
  int node = 0;
  qsizetype total_degree = 0;

  bool operator==(const NodeDegree&) const = default;
};
// The ten nodes with the most edges, those with more first.
QList<NodeDegree> node_degree_table(const ControlFlowGraph& cfg);

// Line numbers as the user types them, between blanks and commas; none when anything else is there.
std::optional<QList<int>> parse_int_list(const QString& start_linenos);

// Puts the edge from `c` to `d` in the place of the one from `a` to `b`, if that exists, and notes
// it in the file output.txt of the working folder. Without `d` the edge only goes.
Result<> rewire_graph_edge(ControlFlowGraph& cfg, int a, int b, int c, std::optional<int> d);

Result<> save_graph_file(const ControlFlowGraph& cfg, const QString& filename = "cfg.pkl");
Result<ControlFlowGraph> load_graph_file(const QString& filename = "cfg.pkl");
