#include "canvas/search/scene_compare.h"

#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_indentation.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/text_change.h"
#include "canvas/scene_view.h"
#include "canvas/search/compared_places.h"

namespace {

using Difference = SceneCompare::Difference;

// The line below which code with this indentation belongs, if the file has it from `place` on.
LinePtr line_above(const CanvasDocument& document, int place, int indent) {
  LinePtr line = document.get_item_line_by_lineno_in_pyfile(place);
  const LinePtr below = document.get_item_line_by_lineno_in_pyfile(place + 1);
  if (below && below->lexer_state().is_open()) return line;  // such as in a text of several lines
  if (const HousePtr opened = line->house(); opened && place > 0 && indent > opened->indent())
    return opened->name_line();
  HousePtr house = get_uphouse(*line);
  while (house && house->indent() >= indent) {
    line = house->name_line()->line_mapping();
    house = get_uphouse(*line);
  }
  return line;
}

bool is_same(const Difference& difference, const Difference& other) {
  return difference.line == other.line && difference.old_lines == other.old_lines &&
         difference.old_texts == other.old_texts && difference.new_lines == other.new_lines;
}

void select_old_lines(CanvasScene& scene, const Difference& difference) {
  scene.selection() = {difference.old_lines, false, true};
}

bool contains(const QList<Difference>& differences, const Difference& wanted) {
  return std::ranges::any_of(differences,
                             [&wanted](const Difference& other) { return is_same(wanted, other); });
}

}  // namespace

SceneCompare::SceneCompare(CanvasScene& scene, const SceneSaving& saving) : scene_(scene) {
  constexpr std::chrono::milliseconds pause(400);
  typing_pause_.setSingleShot(true);
  typing_pause_.setInterval(pause);
  connect(&typing_pause_, &QTimer::timeout, this, &SceneCompare::compare_again);
  connect(&saving, &SceneSaving::text_changed, this, [this] {
    if (in_compare_content()) typing_pause_.start();
  });
}

bool SceneCompare::compare_clipboard_contents(const QString& text) {
  scene_.edit().leave();
  end();
  last_compare_content_ = text;
  compare();
  if (!in_compare_content()) end();
  emit changed();
  return in_compare_content();
}

void SceneCompare::end() {
  typing_pause_.stop();
  if (!last_compare_content_) return;
  last_compare_content_.reset();
  diff_lines_.clear();
  old_lines_.clear();
  accepted_.clear();
  compare_result_index_ = -1;
  compared_text_.clear();
  scene_.selection().clear();
  scene_.update();
  emit changed();
}

void SceneCompare::compare() {
  const CanvasDocument& document = scene_.document();
  const QList<LinePtr>& lines = document.item_line_list_as_codelineno();
  compared_text_ = document.text();
  QStringList sources;
  for (const LinePtr& line : lines) sources += line->source();
  diff_lines_.clear();
  old_lines_.clear();
  for (const CodeDifference& found : compare_code(sources, *last_compare_content_)) {
    const auto& [first, end, new_lines] = found.shown;
    const LinePtr line =
        first < end ? lines[first] : line_above(document, first, indent_width(new_lines.first()));
    diff_lines_ += {line,
                    lines.sliced(first, end - first),
                    sources.sliced(first, end - first),
                    new_lines,
                    found.exchange,
                    false};
    old_lines_ += diff_lines_.last().old_lines;
  }
  scene_.update();
}

const Difference* SceneCompare::shown_difference() const {
  return compare_result_index_ < 0 ? nullptr : &diff_lines_[compare_result_index_];
}

bool SceneCompare::covers(const QPointF& point) const {
  const Difference* shown = shown_difference();
  return shown && place_of_new_lines(*shown).contains(point);
}

void SceneCompare::uncover(const CodeLine& line) {
  const Difference* shown = shown_difference();
  if (!shown || !shown->stands_below) return;
  const QRectF row = row_of(line);
  const QRectF middle(row.left(), row.center().y(), row.width(), 1);
  if (!place_of_new_lines(*shown).intersects(middle)) return;
  diff_lines_[compare_result_index_].stands_below = false;
  scene_.update_view_blank_when_move();
  scene_.update();
}

// The difference on show stays there, or that which has taken its place. But when the user takes
// back what he accepted, he has that before him.
void SceneCompare::compare_again() {
  typing_pause_.stop();
  if (!in_compare_content() || compared_text_ == scene_.document().text()) return;
  const std::optional<Difference> shown =
      shown_difference() ? std::optional(*shown_difference()) : std::nullopt;
  const QList<Difference> old_differences = diff_lines_;
  compare();
  if (!in_compare_content()) return end();
  if (shown) {
    const auto is_taken_back = [&](const Difference& other) {
      return contains(accepted_, other) && !contains(old_differences, other);
    };
    const auto is_shown = [&shown](const Difference& other) { return is_same(*shown, other); };
    auto place = std::ranges::find_if(diff_lines_, is_taken_back);
    const bool comes_back = place != diff_lines_.end();
    if (!comes_back) place = std::ranges::find_if(diff_lines_, is_shown);
    if (place == diff_lines_.end())
      place = std::ranges::find(diff_lines_, shown->line, &Difference::line);
    const int last = int(diff_lines_.size()) - 1;
    compare_result_index_ = place == diff_lines_.end() ? std::min(compare_result_index_, last)
                                                       : int(place - diff_lines_.begin());
    Difference& difference = diff_lines_[compare_result_index_];
    difference.stands_below = shown->stands_below;
    if (comes_back) bring_into_sight(difference);
    if (scene_.selection().is_difference) select_old_lines(scene_, *shown_difference());
  }
  emit changed();
}

void SceneCompare::go_to_next_item(int direction) {
  compare_again();
  const int count = int(diff_lines_.size());
  if (count == 0) return;
  const int old_index = std::max(compare_result_index_, direction < 0 ? 0 : -1);
  show_compare_info((old_index + direction + count) % count);
}

void SceneCompare::show_difference_at(const QPointF& point) {
  if (covers(point)) return;
  LinePtr line = scene_.line_at(point);
  if (line && line->line_mapping()) line = line->line_mapping();
  const auto is_there = [&](const Difference& difference) {
    return difference.old_lines.contains(line) || rule_of_new_lines(difference).contains(point);
  };
  const auto place = std::ranges::find_if(diff_lines_, is_there);
  if (place == diff_lines_.end()) return;
  compare_result_index_ = int(place - diff_lines_.begin());
  scene_.update_view_blank_when_move();
  scene_.update();
  emit changed();
}

void SceneCompare::show_compare_info(int index) {
  compare_result_index_ = index;
  Difference& difference = diff_lines_[index];
  scene_.edit().leave();
  select_old_lines(scene_, difference);
  scene_.view_in_use().jump_to_item_line(difference.line);
  bring_into_sight(difference);
  emit changed();
}

void SceneCompare::bring_into_sight(Difference& difference) {
  SceneView& view = scene_.view_in_use();
  difference.stands_below = fits_only_below(view, difference);
  scene_.update_view_blank_when_move();  // the new lines need room
  scroll_to_difference(view, difference);
  scene_.update();
}

void SceneCompare::accept_diff_info_all() {
  compare_again();
  QList<LineExchange> exchanges;
  qsizetype come = 0;
  for (const Difference& difference : std::as_const(diff_lines_)) {
    exchanges += difference.exchange;
    come += difference.new_lines.size();
  }
  const qsizetype go = old_lines_.size();
  if (exchanges.isEmpty()) return;
  end();
  exchange_lines(scene_, exchanges);
  CanvasHost& host = scene_.main_window();
  host.show_message(host.window(),
                    ui_text("Lines added: %1, removed: %2. Ctrl+Z takes it back.",
                            "新增 %1 行，删除 %2 行。按 Ctrl+Z 可撤销。")
                        .arg(QString::number(come), QString::number(go)),
                    5000);
}

void SceneCompare::accept_diff_info() {
  if (!shown_difference()) return;
  const Difference shown = *shown_difference();
  compare_again();
  if (!in_compare_content()) return;
  const int index = compare_result_index_;
  if (!is_same(shown, diff_lines_[index])) return show_compare_info(index);
  accepted_ += diff_lines_[index];
  exchange_lines(scene_, {diff_lines_[index].exchange});
  compare();
  if (!in_compare_content()) return end();
  show_compare_info(index % int(diff_lines_.size()));
}
