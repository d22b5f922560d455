#include "analysis/graph_queries.h"

#include <algorithm>
#include <climits>
#include <utility>

#include "base/list_tools.h"

namespace {

using Neighbours = QList<int> (ControlFlowGraph::*)(int) const;

QSet<int> node_set(const QList<int>& nodes) { return {nodes.begin(), nodes.end()}; }

// How many jumps each node is away from `start`. Ways through banned nodes do not count.
QHash<int, int> distances(const ControlFlowGraph& cfg, int start, int limit = INT_MAX,
                          const QSet<int>& banned = {}) {
  if (banned.contains(start)) return {};
  QHash<int, int> distances{{start, 0}};
  QList<int> open{start};
  for (qsizetype i = 0; i < open.size(); ++i) {
    const int distance = distances[open[i]];
    if (distance >= limit) break;
    for (const int next : cfg.successors(open[i])) {
      if (distances.contains(next) || banned.contains(next)) continue;
      distances.insert(next, distance + 1);
      open += next;
    }
  }
  return distances;
}

QList<int> shortest_path(const ControlFlowGraph& cfg, int from, int to, const QSet<int>& banned) {
  const QHash<int, int> distance = distances(cfg, from, INT_MAX, banned);
  if (!distance.contains(to)) return {};
  QList<int> path{to};
  for (int left = distance[to]; left > 0; --left) {
    const QList<int> previous = cfg.predecessors(path.last());
    path += *std::find_if(previous.begin(), previous.end(),
                          [&](int node) { return distance.value(node, -1) == left - 1; });
  }
  std::reverse(path.begin(), path.end());
  return path;
}

// The nodes of a shortest path that every other path between its ends passes, too.
QSet<int> forced_nodes(const ControlFlowGraph& cfg, const QList<int>& path,
                       const QSet<int>& banned) {
  QHash<int, qsizetype> places;
  for (qsizetype i = 0; i < path.size(); ++i) places.insert(path[i], i);
  QSet<int> forced, seen;
  qsizetype farthest = 0;  // place on the path that can be reached around the present one
  for (qsizetype i = 0; i < path.size(); ++i) {
    if (farthest == i) forced.insert(path[i]);
    QList<int> open{path[i]};
    while (!open.isEmpty()) {
      for (const int next : cfg.successors(open.takeLast())) {
        if (const auto place = places.constFind(next); place != places.cend()) {
          farthest = std::max(farthest, *place);
        } else if (!seen.contains(next) && !banned.contains(next)) {
          seen.insert(next);
          open += next;
        }
      }
    }
  }
  return forced;
}

// A path from `a` over the edge from `u` to `v` to `b`, or over the node `u` when both are the
// same, that passes no node twice. Empty when there is none.
//
// It consists of a way to `u` and one from `v` without a common node. What one of them can't do
// without is banned for the other. Only where both could make room, both are tried.
QList<int> simple_path_over(const ControlFlowGraph& cfg, int a, int u, int v, int b,
                            qsizetype max_edges = INT_MAX, QSet<int> banned_before = {},
                            QSet<int> banned_after = {}) {
  for (;;) {
    const QList<int> before = shortest_path(cfg, a, u, banned_before);
    const QList<int> after = shortest_path(cfg, v, b, banned_after);
    const QList<int> path = before + after.mid(u == v ? 1 : 0);
    if (before.isEmpty() || after.isEmpty() || path.size() - 1 > max_edges) return {};
    QSet<int> shared = node_set(before) & node_set(after);
    if (u == v) shared.remove(u);
    if (shared.isEmpty()) return path;

    const QSet<int> forced_before = forced_nodes(cfg, before, banned_before);
    const QSet<int> forced_after = forced_nodes(cfg, after, banned_after);
    banned_before += forced_after;
    banned_after += forced_before;
    if (u == v) {
      banned_before.remove(u);
      banned_after.remove(u);
    }
    if (shared.intersects(forced_before) || shared.intersects(forced_after)) continue;
    const int node = *std::find_if(after.begin(), after.end(),
                                   [&shared](int candidate) { return shared.contains(candidate); });
    const QList<int> found =
        simple_path_over(cfg, a, u, v, b, max_edges, banned_before + QSet<int>{node}, banned_after);
    if (!found.isEmpty()) return found;
    banned_after += node;
  }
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

// Takes out an edge that is on no simple path from `a` to `b`. If that is because some node has to
// be passed both before and after it, all edges go for which that node is in the way.
void remove_dead_edges(ControlFlowGraph& cfg, int a, int b, const GraphEdge& dead) {
  const auto forced = [&cfg](int from, int to) {
    return forced_nodes(cfg, shortest_path(cfg, from, to, {}), {});
  };
  const QSet<int> in_the_way = forced(a, dead.first) & forced(dead.second, b);
  cfg.remove_edge(dead.first, dead.second);
  if (in_the_way.isEmpty()) return;
  ControlFlowGraph rest = cfg;
  rest.remove_node(*in_the_way.begin());
  const QSet<int> before = rest.descendants(a) + QSet<int>{a};
  const QSet<int> after = rest.ancestors(b) + QSet<int>{b};
  for (const auto& [from, to] : cfg.edges())
    if (!before.contains(from) && !after.contains(to)) cfg.remove_edge(from, to);
}

// Adds the edges of all simple paths from `a` to `b`. An edge between `a` and `b` that is on no
// cycle is always on such a path; only the others have to be looked at.
void add_simple_path_edges(ControlFlowGraph cfg, int a, int b, QSet<GraphEdge>& found) {
  for (const int node : cfg.predecessors(a)) cfg.remove_edge(node, a);
  for (const int node : cfg.successors(b)) cfg.remove_edge(b, node);
  for (const int node : cfg.nodes()) cfg.remove_edge(node, node);
  for (bool changed = true; std::exchange(changed, false);) {
    cfg = related_subgraph(cfg, a, b).value_or(ControlFlowGraph());
    const QSet<int> unclear =
        nodes_from_cycles(cfg, &ControlFlowGraph::predecessors, &ControlFlowGraph::successors) &
        nodes_from_cycles(cfg, &ControlFlowGraph::successors, &ControlFlowGraph::predecessors);
    for (const GraphEdge& edge : cfg.edges()) {
      const auto& [from, to] = edge;
      if (found.contains(edge) || !unclear.contains(from) || !unclear.contains(to)) continue;
      const QList<int> path = simple_path_over(cfg, a, from, to, b);
      for (const GraphEdge& step : path_edges({path})) found.insert(step);
      if (!path.isEmpty()) continue;
      remove_dead_edges(cfg, a, b, edge);
      changed = true;
      break;
    }
  }
  for (const GraphEdge& edge : cfg.edges()) found.insert(edge);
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
  QSet<GraphEdge> edges;
  add_simple_path_edges(cfg, a, b, edges);
  const ControlFlowGraph ways = build_digraph({}, edges.values());  // here only lengths matter
  QSet<int> found;
  for (const int line : jump_lines_set)
    if (!found.contains(line)) found += node_set(simple_path_over(ways, a, line, line, b, 100));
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
