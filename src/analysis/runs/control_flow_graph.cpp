#include "analysis/runs/control_flow_graph.h"

#include <QFile>
#include <algorithm>

#include "base/files.h"
#include "base/ordered_json.h"
#include "base/python_text.h"

void ControlFlowGraph::add_node(int node) {
  if (has_node(node)) return;
  links_.insert(node, {});
  nodes_ += node;
}

void ControlFlowGraph::add_edge(int from, int to) {
  if (has_edge(from, to)) return;
  add_node(from);
  add_node(to);
  links_[from].successors += to;
  links_[to].predecessors += from;
  edges_ += {from, to};
}

bool ControlFlowGraph::remove_node(int node) {
  if (!has_node(node)) return false;
  for (const int next : successors(node)) remove_edge(node, next);
  for (const int previous : predecessors(node)) remove_edge(previous, node);
  links_.remove(node);
  return nodes_.removeOne(node);
}

bool ControlFlowGraph::remove_edge(int from, int to) {
  if (!has_edge(from, to)) return false;
  links_[from].successors.removeOne(to);
  links_[to].predecessors.removeOne(from);
  edges_.removeOne({from, to});
  return true;
}

ControlFlowGraph ControlFlowGraph::subgraph(const QSet<int>& nodes) const {
  ControlFlowGraph part;
  for (const int node : nodes_)
    if (nodes.contains(node)) part.add_node(node);
  for (const auto& [from, to] : edges())
    if (nodes.contains(from) && nodes.contains(to)) part.add_edge(from, to);
  return part;
}

bool ControlFlowGraph::operator==(const ControlFlowGraph& other) const {
  // Qt's == gives memcmp() a null pointer for empty lists of numbers.
  return std::ranges::equal(nodes_, other.nodes_) && edges_ == other.edges_;
}

QSet<int> ControlFlowGraph::reach(int node, QList<int> Links::*neighbours) const {
  QSet<int> reached{node};
  QList<int> open{node};
  while (!open.isEmpty()) {
    const Links links = links_.value(open.takeLast());
    for (const int next : links.*neighbours) {
      if (reached.contains(next)) continue;
      reached.insert(next);
      open += next;
    }
  }
  reached.remove(node);
  return reached;
}

ControlFlowGraph build_digraph(const QList<int>& node_lines, const QList<GraphEdge>& edges,
                               const QList<GraphEdge>& edges2) {
  ControlFlowGraph cfg;
  for (const int node : node_lines) cfg.add_node(node);
  for (const auto& [from, to] : edges + edges2) cfg.add_edge(from, to);
  return cfg;
}

ControlFlowGraph build_sample_run_path_graph() {
  constexpr int path[] = {18411, 18521, 30657, 30753, 21794, 21798,
                          5066,  5113,  30516, 30531, 44290};
  ControlFlowGraph cfg;
  for (size_t i = 0; i + 1 < std::size(path); ++i) cfg.add_edge(path[i], path[i + 1]);
  return cfg;
}

QList<int> pass_through_nodes(const ControlFlowGraph& cfg, const QSet<int>& pick_out_list) {
  QList<int> nodes;
  for (const int node : cfg.nodes()) {
    if (cfg.predecessors(node).size() == 1 && cfg.successors(node).size() == 1 &&
        !pick_out_list.contains(node))
      nodes += node;
  }
  return nodes;
}

QList<NodeDegree> node_degree_table(const ControlFlowGraph& cfg) {
  QList<NodeDegree> table;
  for (const int node : cfg.nodes())
    table += {node, cfg.predecessors(node).size() + cfg.successors(node).size()};
  std::stable_sort(table.begin(), table.end(), [](const NodeDegree& a, const NodeDegree& b) {
    return a.total_degree > b.total_degree;
  });
  return table.first(std::min<qsizetype>(10, table.size()));
}

std::optional<QList<int>> parse_int_list(const QString& start_linenos) {
  QList<int> numbers;
  for (const QString& word : split_words(QString(start_linenos).replace(',', ' '))) {
    const std::optional<qint64> number = read_integer(word);
    if (!number || *number != int(*number)) return std::nullopt;
    numbers += int(*number);
  }
  return numbers;
}

Result<> rewire_graph_edge(ControlFlowGraph& cfg, int a, int b, int c, std::optional<int> d) {
  if (!cfg.remove_edge(a, b) || !d) return {};
  cfg.add_edge(c, *d);
  const QString line = QString("c, d: %1, %2, %3, %4\n").arg(a).arg(b).arg(c).arg(*d);
  QFile log("output.txt");
  if (log.open(QIODevice::Append) && log.write(line.toUtf8()) >= 0 && log.flush()) return {};
  return Error{ui_text("Could not write to %1: %2", "无法写入 %1：%2")
                   .arg(log.fileName(), log.errorString())};
}

namespace {

Json graph_json(const ControlFlowGraph& cfg) {
  JsonArray edges;
  for (const auto& [from, to] : cfg.edges()) edges += Json(JsonArray{from, to});
  return JsonObject{{"nodes", json_array(cfg.nodes())}, {"edges", edges}};
}

}  // namespace

Result<> save_graph_file(const ControlFlowGraph& cfg, const QString& filename) {
  return write_file(filename, json_text(graph_json(cfg)).toUtf8());
}

Result<ControlFlowGraph> load_graph_file(const QString& filename) {
  const Result<QByteArray> content = read_file(filename);
  if (!content) return Error{content.error()};
  const Json json = parse_json(*content).value_or({});
  ControlFlowGraph cfg;
  for (const Json& node : json["nodes"]) cfg.add_node(int(node.to_integer()));
  for (const Json& edge : json["edges"])
    cfg.add_edge(int(edge[0].to_integer()), int(edge[1].to_integer()));
  // So nothing passes that save_graph_file() would not have written.
  if (graph_json(cfg) == json) return cfg;
  return Error{ui_text("%1 holds no graph.", "%1 不是控制流图文件。").arg(filename)};
}
