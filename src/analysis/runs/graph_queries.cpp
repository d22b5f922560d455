#include "analysis/runs/graph_queries.h"

#include <algorithm>
#include <climits>

#include "base/list_tools.h"

namespace {

using Neighbours = QList<int> (ControlFlowGraph::*)(int) const;

QSet<int> node_set(const QList<int>& nodes) { return {nodes.begin(), nodes.end()}; }

// How many jumps each node is away from `start`.
QHash<int, int> distances(const ControlFlowGraph& cfg, int start, int limit) {
  QHash<int, int> distances{{start, 0}};
  QList<int> open{start};
  for (qsizetype i = 0; i < open.size(); ++i) {
    const int distance = distances[open[i]];
    if (distance >= limit) break;
    for (const int next : cfg.successors(open[i])) {
      if (distances.contains(next)) continue;
      distances.insert(next, distance + 1);
      open += next;
    }
  }
  return distances;
}

// Around the banned nodes; empty when there is no such path.
QList<int> shortest_path(const ControlFlowGraph& cfg, int from, int to, const QSet<int>& banned) {
  if (banned.contains(to)) return {};
  QHash<int, int> next{{to, to}};
  QList<int> open{to};
  for (qsizetype i = 0; i < open.size() && !next.contains(from); ++i) {
    for (const int node : cfg.predecessors(open[i])) {
      if (next.contains(node) || banned.contains(node)) continue;
      next.insert(node, open[i]);
      open += node;
    }
  }
  if (!next.contains(from)) return {};
  QList<int> path{from};
  while (path.last() != to) path += next[path.last()];
  return path;
}

// A path from `a` over the edge from `u` to `v` to `b`, or over the node `u` when both are the
// same, that passes no node twice. Empty when there is none.
//
// It consists of a way to `u` and one from `v`. A node on both is banned for one of them, then for
// the other.
QList<int> simple_path_over(const ControlFlowGraph& cfg, int a, int u, int v, int b,
                            qsizetype max_edges = INT_MAX, const QSet<int>& banned_before = {},
                            const QSet<int>& banned_after = {}) {
  QList<int> before = shortest_path(cfg, a, u, banned_before);
  const QList<int> after = shortest_path(cfg, v, b, banned_after);
  if (before.isEmpty() || after.isEmpty()) return {};
  if (u == v) before.removeLast();
  const QList<int> path = before + after;
  if (path.size() - 1 > max_edges) return {};
  QList<int> shared = before;
  shared.removeIf([&after](int node) { return !after.contains(node); });
  if (shared.isEmpty()) return path;

  // Nodes that one of the ways can't do without come first: otherwise layers of functions that all
  // call each other would be tried in every combination.
  const auto needed = std::ranges::find_if(shared, [&](int node) {
    return shortest_path(cfg, a, u, banned_before + QSet<int>{node}).isEmpty() ||
           shortest_path(cfg, v, b, banned_after + QSet<int>{node}).isEmpty();
  });
  const QSet<int> node{needed == shared.end() ? shared.last() : *needed};
  const QList<int> found =
      simple_path_over(cfg, a, u, v, b, max_edges, banned_before, banned_after + node);
  if (!found.isEmpty()) return found;
  return simple_path_over(cfg, a, u, v, b, max_edges, banned_before + node, banned_after);
}

// The nodes on cycles and all that come behind them in the direction of `next`.
QSet<int> nodes_from_cycles(const ControlFlowGraph& cfg, Neighbours previous, Neighbours next) {
  QSet<int> nodes = node_set(cfg.nodes());
  QHash<int, qsizetype> waiting;
  QList<int> free;
  for (const int node : cfg.nodes()) {
    waiting[node] = (cfg.*previous)(node).size();
    if (waiting[node] == 0) free += node;
  }
  while (!free.isEmpty()) {
    const int node = free.takeLast();
    nodes.remove(node);
    for (const int follower : (cfg.*next)(node))
      if (--waiting[follower] == 0) free += follower;
  }
  return nodes;
}

// Adds the edges of all simple paths from `a` to `b`.
void add_simple_path_edges(const ControlFlowGraph& cfg, int a, int b, QSet<GraphEdge>& found) {
  ControlFlowGraph ways = related_subgraph(cfg, a, b).value_or(ControlFlowGraph());
  for (const int node : cfg.nodes()) ways.remove_edge(node, node);
  // A path over an edge can only meet itself where there are cycles on both sides.
  const QSet<int> unclear =
      nodes_from_cycles(ways, &ControlFlowGraph::predecessors, &ControlFlowGraph::successors) &
      nodes_from_cycles(ways, &ControlFlowGraph::successors, &ControlFlowGraph::predecessors);
  for (const GraphEdge& edge : ways.edges()) {
    const auto& [from, to] = edge;
    if (found.contains(edge)) continue;
    if (!unclear.contains(from) || !unclear.contains(to)) {
      found.insert(edge);
      continue;
    }
    const QList<int> path = simple_path_over(ways, a, from, to, b);
    for (const GraphEdge& step : path_edges({path})) found.insert(step);
    if (path.isEmpty()) ways.remove_edge(from, to);
  }
}

}  // namespace

std::optional<QSet<int>> nodes_within_distance(const ControlFlowGraph& cfg, int a, int limit,
                                               bool removea) {
  if (!cfg.has_node(a)) return std::nullopt;
  QSet<int> nodes = node_set(distances(cfg, a, limit).keys());
  if (removea) nodes.remove(a);
  return nodes;
}

std::optional<NearLines> lines_near_range(const QList<int>& start_linenos,
                                          const QList<int>& end_linenos,
                                          const ControlFlowGraph& cfg_reversed, int limit) {
  NearLines lines;
  for (const int end : end_linenos) {
    const std::optional<QSet<int>> near = nodes_within_distance(cfg_reversed, end, limit);
    if (!near) return std::nullopt;
    for (const int start : start_linenos) {
      if (!near->contains(start)) continue;
      append_unique_value(start, lines.start_linenos);
      append_unique_value(end, lines.end_linenos);
    }
  }
  return lines;
}

std::optional<SimplePaths> simple_paths_subgraph(const ControlFlowGraph& cfg,
                                                 const QList<int>& listA,
                                                 const QSet<std::pair<int, int>>& past_ab_list) {
  SimplePaths paths;
  QSet<GraphEdge> found;
  for (const int a : listA) {
    for (const int b : listA) {
      const std::pair pair(a, b);
      if (a == b || past_ab_list.contains(pair) || paths.searched.contains(pair)) continue;
      if (!cfg.has_node(a) || !cfg.has_node(b)) return std::nullopt;
      paths.searched.insert(pair);
      add_simple_path_edges(cfg, a, b, found);
    }
  }
  if (found.isEmpty()) return paths;
  QList<GraphEdge> edges = cfg.edges();
  edges.removeIf([&found](const GraphEdge& edge) { return !found.contains(edge); });
  paths.subgraph = build_digraph({}, edges);
  return paths;
}

QList<int> find_jump_lines_on_paths(int a, int b, const ControlFlowGraph& cfg,
                                    const QSet<int>& jump_lines_set) {
  if (!cfg.has_node(a) || !cfg.has_node(b)) return {};
  QSet<int> found;
  for (const int line : jump_lines_set)
    if (!found.contains(line)) found += node_set(simple_path_over(cfg, a, line, line, b, 100));
  QList<int> lines = (found & jump_lines_set).values();
  std::sort(lines.begin(), lines.end());
  return lines;
}

bool describe_cycles(const ControlFlowGraph& cfg) {
  return nodes_from_cycles(cfg, &ControlFlowGraph::predecessors, &ControlFlowGraph::successors)
      .isEmpty();
}

std::optional<ChosenNodes> choose_nodes_by_strategy(const ControlFlowGraph& cfg,
                                                    const QList<int>& Anodes, int limit,
                                                    NodeStrategy strategy, int max_allowed_misses) {
  QList<QHash<int, int>> tables;
  for (const int node : Anodes) {
    if (!cfg.has_node(node)) return std::nullopt;
    tables += distances(cfg, node, limit);
  }
  ChosenNodes best;
  for (const int node : cfg.nodes()) {
    const auto misses = std::count_if(tables.begin(), tables.end(),
                                      [node](const auto& table) { return !table.contains(node); });
    if (misses > max_allowed_misses || misses == tables.size()) continue;
    int score = 0;
    for (const QHash<int, int>& table : tables) {
      const int distance = table.value(node, limit + 1);
      score = strategy == NodeStrategy::min_sum ? score + distance : std::max(score, distance);
    }
    if (!best.score || score < *best.score) best = {{}, score};
    if (score == *best.score) best.nodes += node;
  }
  return best;
}

std::optional<ControlFlowGraph> related_subgraph(const ControlFlowGraph& cfg, int a, int b) {
  if (!cfg.has_node(a) || !cfg.has_node(b)) return std::nullopt;
  return cfg.subgraph((cfg.descendants(a) + QSet<int>{a}) & (cfg.ancestors(b) + QSet<int>{b}));
}

std::optional<ControlFlowGraph> related_subgraph_among(const ControlFlowGraph& cfg,
                                                       const QList<int>& listA) {
  return related_subgraph_between(cfg, listA, listA);
}

std::optional<ControlFlowGraph> related_subgraph_between(const ControlFlowGraph& cfg,
                                                         const QList<int>& start_linenos,
                                                         const QList<int>& end_linenos) {
  QSet<int> nodes;
  for (const int start : start_linenos) {
    for (const int end : end_linenos) {
      if (start == end) continue;
      const std::optional<ControlFlowGraph> related = related_subgraph(cfg, start, end);
      if (!related) return std::nullopt;
      nodes += node_set(related->nodes());
    }
  }
  return cfg.subgraph(nodes);
}

ControlFlowGraph contract_graph_node(const ControlFlowGraph& cfg, const QSet<int>& nodes_to_keep) {
  ControlFlowGraph contracted = cfg;
  for (const int node : cfg.nodes()) {
    if (nodes_to_keep.contains(node)) continue;
    for (const int previous : contracted.predecessors(node))
      for (const int next : contracted.successors(node)) contracted.add_edge(previous, next);
    contracted.remove_node(node);
  }
  return contracted;
}

namespace {

// From an open node over first neighbours to the first node that is not open. Empty when the way
// ends before.
QList<int> walk_run(const ControlFlowGraph& cfg, int node, const QSet<int>& open,
                    Neighbours neighbours) {
  QList<int> walked{node};
  QSet<int> passed;
  do {
    passed += walked.last();
    const QList<int> next = (cfg.*neighbours)(walked.last());
    if (next.isEmpty()) return {};
    walked += next.first();
  } while (open.contains(walked.last()) && !passed.contains(walked.last()));
  return walked;
}

}  // namespace

std::optional<MergedChains> merge_node_chains(const ControlFlowGraph& cfg,
                                              const QList<int>& hebing_nodes) {
  MergedChains merged{cfg, {}};
  QSet<int> open = node_set(hebing_nodes);
  for (const int node : hebing_nodes) {
    if (!open.contains(node)) continue;
    const QList<int> back = walk_run(merged.cfg, node, open, &ControlFlowGraph::predecessors);
    if (back.isEmpty()) return std::nullopt;
    open.remove(back.last());  // in a cycle of open nodes, the run ends where it began
    QList<int> run =
        walk_run(merged.cfg, back[back.size() - 2], open, &ControlFlowGraph::successors);
    if (run.isEmpty()) return std::nullopt;
    run.prepend(back.last());
    for (const auto& [from, to] : path_edges({run})) merged.cfg.remove_edge(from, to);
    merged.cfg.add_edge(run.first(), run.last());
    for (qsizetype i = 1; i + 1 < run.size(); ++i) open.remove(run[i]);
    merged.merged_runs += run;
  }
  return merged;
}

QList<GraphEdge> path_edges(const QList<QList<int>>& paths) {
  QList<GraphEdge> edges;
  for (const QList<int>& path : paths)
    for (qsizetype i = 0; i + 1 < path.size(); ++i) edges += {path[i], path[i + 1]};
  return unique_in_order(edges);
}
