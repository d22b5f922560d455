#include "canvas/marks/syntax_tips.h"

#include <QGraphicsSceneHelpEvent>
#include <QPainter>
#include <QToolTip>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/drawing/canvas_colors.h"
#include "canvas/search/scene_words.h"

namespace {

QString sentence_of(const SyntaxTip& tip) {
  return tip.code.isEmpty() ? tip.text : tip.text + " (" + tip.code + ')';
}

QStringList sentences_about(const CodeLine& line) {
  const LineRecord* record = find_record(line);
  return record ? record->err_info + record->tip_info : QStringList();
}

bool has_tips(const LinePtr& line) { return !sentences_about(*line).isEmpty(); }

}  // namespace

void SyntaxTips::set_tips(Check check, const QList<SyntaxTip>& tips) {
  const QList<LinePtr>& lines = scene_.document().item_line_list_as_codelineno();
  if (lines.isEmpty()) return;
  QList<Found> found;
  found.reserve(tips.size());
  for (SyntaxTip tip : tips) {
    const LinePtr& line = lines[std::clamp<qsizetype>(tip.line_number, 1, lines.size()) - 1];
    tip.line_number = 0;  // the line knows it
    found.emplaceBack(line, tip);
  }
  QList<Found>& own = found_[size_t(check)];
  if (found == own) return;

  for (const Found& old : found_[0] + found_[1]) {
    LineRecord& record = record_of(*old.line);
    record.tip_info.clear();
    record.err_info.clear();
  }
  own = found;
  for (const auto& [line, tip] : found_[0] + found_[1]) {
    LineRecord& record = record_of(*line);
    (tip.is_error ? record.err_info : record.tip_info) += sentence_of(tip);
  }
  tell_change();
}

QList<SyntaxTips::Found> SyntaxTips::found() const {
  const auto place = [](const Found& each) { return each.line->place(); };
  QList<Found> found = found_[0] + found_[1];
  found.removeIf([&place](const Found& each) { return place(each) < 0; });
  std::ranges::stable_sort(found, {}, place);
  for (Found& each : found) each.tip.line_number = place(each) + 1;
  return found;
}

void SyntaxTips::tell_change() {
  tip_info_lines.clear();
  err_info_lines.clear();
  for (const auto& [line, tip] : found()) (tip.is_error ? err_info_lines : tip_info_lines) += line;
  scene_.update();
  for (QGraphicsView* view : scene_.views())
    if (auto* canvas_view = qobject_cast<CanvasView*>(view)) canvas_view->update_tips_label();
  scene_.main_window().tips_changed(scene_);
}

void SyntaxTips::follow(const DocumentChange& change) {
  if (std::ranges::any_of(change.added, has_tips) || std::ranges::any_of(change.removed, has_tips))
    tell_change();
}

void SyntaxTips::forget_lines() {
  if (found_[0].isEmpty() && found_[1].isEmpty()) return;
  found_ = {};
  tell_change();
}

void SyntaxTips::show_tips_of_syntax() const { scene_.main_window().show_tips_of_syntax(scene_); }

bool SyntaxTips::show_tip(QGraphicsSceneHelpEvent& event) const {
  const LinePtr line = scene_.line_at(event.scenePos());
  if (!line) return false;
  QStringList sentences = sentences_about(*line_in_file(line));
  if (const QString uses = scene_.words().uses_of(*line); !uses.isEmpty()) sentences += uses;
  if (sentences.isEmpty()) return false;
  const auto* view = qobject_cast<QGraphicsView*>(event.widget()->parentWidget());
  QToolTip::showText(event.screenPos(), tool_tip_text(sentences), event.widget(),
                     view->mapFromScene(row_of(*line)).boundingRect());
  return true;
}

QString tool_tip_text(QStringList sentences) {
  constexpr int most = 20;
  if (sentences.size() > most) sentences = sentences.first(most) + QStringList("…");
  constexpr int longest = 400;  // some name all that a module has
  constexpr int end = 100;
  constexpr int one_line = 80;  // the toolkit would break it to get a narrow tip
  QString text;
  for (QString& sentence : sentences) {
    if (sentence.size() > longest)
      sentence = sentence.first(longest - end) + " … " + sentence.last(end);
    const QString white_space = sentence.size() > one_line ? "pre-wrap" : "pre";
    text += "<div style='white-space:" + white_space + "'>" + sentence.toHtmlEscaped() + "</div>";
  }
  return text;
}

void draw_tip_mark(QPainter& painter, const QLineF& place, double width, bool is_error) {
  QPen pen(QColor(is_error ? danger_color : note_color), width, Qt::SolidLine, Qt::FlatCap);
  if (!is_error) pen.setDashPattern({2, 1});
  painter.setPen(pen);
  painter.drawLine(place);
}
