#include "canvas/marks/match_marks.h"

#include <functional>

#include "canvas/canvas_scene.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/drawing/long_text.h"
#include "canvas/items/line_places.h"

namespace {

using Match = SceneSearch::Match;

// Calls `draw` with each match in sight and its box. In a long line, which can have thousands, all
// are found in one walk: to ask for a place takes as long as the text is.
void for_each_box(const CodeLine& line, std::span<const Match> matches, const QRectF& reach,
                  double margin, const std::function<void(const Match&, const QRectF&)>& draw) {
  if (matches.empty()) return;
  constexpr int long_line = 1000;
  const QStringView text = line.text_find();
  if (text.size() < long_line || LineItems::size_with_pictures(line)) {
    for (const Match& match : matches) draw(match, box_of(line, match.start, match.end, margin));
    return;
  }
  QRectF box = row_of(line).adjusted(0, margin, 0, -margin);
  double right = line.left();
  int end = 0;
  if (text.size() >= LongText::least_size) {  // the walk begins in sight
    const LongText places(text);
    const qsizetype first = places.index_at(reach.left() - line.left());
    const auto match = std::ranges::lower_bound(matches, first, {}, &Match::end);
    matches = {match, matches.end()};
    if (matches.empty()) return;
    end = matches.front().start;
    right += places.x_of(end);
  }
  const auto go_to = [&](int index) {
    right += CodeMetrics::of().width(text.sliced(end, index - end), right - line.left());
    end = index;
    return right;
  };
  for (const Match& match : matches) {
    if (match.end > text.size()) return;  // the text has changed since
    const double left = go_to(match.start);
    if (left > reach.right()) return;
    if (go_to(match.end) < reach.left()) continue;
    box.setLeft(left - 2);
    box.setRight(right + 2);
    draw(match, box);
  }
}

// Behind all that is in sight, if a line is so long that a search to its end takes long.
qsizetype end_of_sight(const CodeLine& line, double right) {
  const QStringView text = line.text_find();
  if (text.size() < LongText::least_size || LineItems::size_with_pictures(line)) return text.size();
  const LongText places(text);
  const double x = std::max(0.0, right - line.left());
  const LongText::Piece last = places.pieces_between(x, x).last();
  return last.start + places.text_of(last).size();
}

void draw_match(QPainter& painter, const QRectF& box, bool is_current, bool shows_bars) {
  const QColor edge(is_current ? accent_color : match_edge_color);
  if (shows_bars) return painter.fillRect(box, edge);
  const double width = is_current ? 2 : 1;
  painter.setPen(QPen(edge, width));
  painter.setBrush(QColor(match_color));
  painter.setRenderHint(QPainter::Antialiasing);
  painter.drawRoundedRect(box.adjusted(width / 2, width / 2, -width / 2, -width / 2), 3, 3);
  painter.setRenderHint(QPainter::Antialiasing, false);
}

}  // namespace

std::span<const Match> MatchMarks::same_words_in(const CodeLine& line) {
  return same_words_.find(scene_.search().searched_item_lines_info_at_press, line);
}

void MatchMarks::draw(QPainter& painter, CodeLine& line, const CodePainter& code) {
  for_each_box(line, same_words_in(line), code.reach(), 2,
               [&painter](const Match&, const QRectF& box) {
                 painter.fillRect(box, QColor(same_word_color));
               });
  const bool is_in_file = line.codelineno_with_comment() > 0;
  if (!is_in_file || !scene_.search().draw_searched_lines_flag) return;
  const Match current =
      scene_.search().searched_item_lines_info.value(scene_.search().current_match.value_or(-1));
  const qsizetype end = end_of_sight(line, code.reach().right());
  for_each_box(line, scene_.search().matches_in(shared(line), end), code.reach(), 1,
               [&](const Match& match, const QRectF& box) {
                 draw_match(painter, box, match == current, code.shows_bars());
               });
}
