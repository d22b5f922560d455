#pragma once

#include <QList>
#include <QSet>
#include <optional>
#include <utility>

#include "analysis/runs/control_flow_graph.h"

// Questions to a control-flow graph, and smaller graphs made from it. Where a line that was asked
// about is not in the graph, there is no answer.

// The nodes that `a` reaches in at most `limit` jumps, without `a` itself if `removea`.
std::optional<QSet<int>> nodes_within_distance(const ControlFlowGraph& cfg, int a, int limit = 20,
                                               bool removea = true);

struct NearLines {
  QList<int> start_linenos;
  QList<int> end_linenos;

  bool operator==(const NearLines&) const = default;
};
// The start lines that reach an end line in 1 to `limit` jumps, and those end lines. `cfg_reversed`
// is the graph with every edge turned around.
std::optional<NearLines> lines_near_range(const QList<int>& start_linenos,
                                          const QList<int>& end_linenos,
                                          const ControlFlowGraph& cfg_reversed, int limit);

struct SimplePaths {
  std::optional<ControlFlowGraph> subgraph;  // none when there is no path
  QSet<std::pair<int, int>> searched;
};
// The edges on all paths that lead from one line of `listA` to another without passing any line
// twice. Pairs of lines in `past_ab_list` are left out.
std::optional<SimplePaths> simple_paths_subgraph(
    const ControlFlowGraph& cfg, const QList<int>& listA,
    const QSet<std::pair<int, int>>& past_ab_list = {});

// The lines of `jump_lines_set` on such paths from `a` to `b` with at most 100 edges, ascending.
QList<int> find_jump_lines_on_paths(int a, int b, const ControlFlowGraph& cfg,
                                    const QSet<int>& jump_lines_set);

// True when the graph has no cycle.
bool describe_cycles(const ControlFlowGraph& cfg);

enum class NodeStrategy { min_max, min_sum };
struct ChosenNodes {
  QList<int> nodes;
  std::optional<int> score;  // none without nodes

  bool operator==(const ChosenNodes&) const = default;
};
// The nodes with the smallest distance from all `Anodes`, the largest or the sum of them. Up to
// `max_allowed_misses` may be farther away than `limit`; they count as `limit` + 1.
std::optional<ChosenNodes> choose_nodes_by_strategy(const ControlFlowGraph& cfg,
                                                    const QList<int>& Anodes, int limit = 20,
                                                    NodeStrategy strategy = NodeStrategy::min_max,
                                                    int max_allowed_misses = 0);

// All that lies on any way from `a` to `b`, both included.
std::optional<ControlFlowGraph> related_subgraph(const ControlFlowGraph& cfg, int a, int b);
// The same for the ways from each line to each other one.
std::optional<ControlFlowGraph> related_subgraph_among(const ControlFlowGraph& cfg,
                                                       const QList<int>& listA);
std::optional<ControlFlowGraph> related_subgraph_between(const ControlFlowGraph& cfg,
                                                         const QList<int>& start_linenos,
                                                         const QList<int>& end_linenos);

// Only the nodes to keep, with an edge wherever a way led from one to another through the rest.
ControlFlowGraph contract_graph_node(const ControlFlowGraph& cfg, const QSet<int>& nodes_to_keep);

struct MergedChains {
  ControlFlowGraph cfg;
  QList<QList<int>> merged_runs;  // each with the node before and the node after it
};
// Puts one edge in the place of each run of nodes from `hebing_nodes` ("to merge"). The nodes stay,
// without these edges. There is no answer when nothing comes before or after a run.
std::optional<MergedChains> merge_node_chains(const ControlFlowGraph& cfg,
                                              const QList<int>& hebing_nodes);

// Each edge once.
QList<GraphEdge> path_edges(const QList<QList<int>>& paths);
