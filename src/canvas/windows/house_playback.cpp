#include "canvas/windows/house_playback.h"

#include <QTextDocument>

#include "canvas/canvas_scene.h"
#include "canvas/drawing/canvas_colors.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/windows/zoomable_canvas_view.h"

namespace {

constexpr double row_width = 250;
constexpr int time_before_first = 1000;
constexpr int time_between = 400;

// Without blank ones, during which nothing would be seen.
QList<LinePtr> lines_to_play(const House& house) {
  QList<LinePtr> lines = {house.name_line()};
  for (const ColumnPtr& column : house.list0()) lines += column->list0();
  lines.removeIf([](const LinePtr& line) { return line->text_find().trimmed().isEmpty(); });
  return lines;
}

// A long line would be too small to read in one row.
void break_into_rows(QGraphicsTextItem& code) {
  code.setTextWidth(row_width);
  code.setTextWidth(code.document()->idealWidth());
}

}  // namespace

HousePlaybackWidget::HousePlaybackWidget(CanvasScene& scene, const HousePtr& house)
    : CanvasWindow(scene.canvas_widget(), new ZoomableCanvasView),
      canvas_scene_(&scene),
      flow_house_(house),
      play_canvas_view_(static_cast<ZoomableCanvasView*>(centralWidget())) {
  resize(800, 700);
  setWindowTitle(house->name_line()->text_find().toString());
  play_canvas_view_->setFrameShape(QFrame::NoFrame);
  play_canvas_view_->setBackgroundBrush(QColor(sheet_color));
  play_canvas_view_->setScene(&stage_);
  timer_.setSingleShot(true);
  timer_.callOnTimeout(this, &HousePlaybackWidget::update_view);
}

void HousePlaybackWidget::play_house() {
  if (lines_to_play(*flow_house_).isEmpty() || std::exchange(play_flag_, true)) return;
  timer_.start(time_before_first);
}

void HousePlaybackWidget::stop_play_house() {
  play_flag_ = false;
  timer_.stop();
}

// The block may have been edited since the last step.
void HousePlaybackWidget::update_view() {
  const QList<LinePtr> lines = lines_to_play(*flow_house_);
  if (!canvas_scene_ || !flow_house_->upitem() || lines.isEmpty()) {
    close();
    return;
  }
  if (play_line_ >= lines.size()) play_line_ = 0;
  QList<CanvasItem*> items = canvas_scene_->items_of(lines[play_line_]);
  if (items.size() > 1)  // with pictures, and blanks between them
    items.removeIf([](const CanvasItem* item) { return item->toPlainText().trimmed().isEmpty(); });
  if (play_item_index_in_line_ >= items.size()) play_item_index_in_line_ = 0;
  show_copy(*items[play_item_index_in_line_]);
  if (++play_item_index_in_line_ >= items.size()) changeto_next_line();
}

void HousePlaybackWidget::changeto_next_line() {
  ++play_line_;
  play_item_index_in_line_ = 0;
}

void HousePlaybackWidget::show_copy(const CanvasItem& item) {
  playing_item_now_ = ScenePictures::deepcopy_item(item);
  QGraphicsItem& copy = playing_item_now_->graphics();
  ItemEffect& effect = playing_item_now_->effect;
  copy.setEnabled(false);  // it is only watched
  if (item.item_type == CanvasItem::Code) {
    break_into_rows(static_cast<QGraphicsTextItem&>(copy));
    effect.move_effect_flag = ItemEffect::FadeIn;  // others begin with the lowest row
  }
  stage_.addItem(&copy);
  fit();

  effect.playing = true;
  effect.timer.callOnTimeout(this, [this, &effect] {
    if (!effect.playing && play_flag_) timer_.start(time_between);
  });
  move_effect(*playing_item_now_);  // or it would be seen whole for a moment
}

// All code has the same size, unless there is no room for it. The user's own zoom stays.
void HousePlaybackWidget::fit() {
  if (!playing_item_now_) return;
  const QRectF place = playing_item_now_->graphics().sceneBoundingRect();
  const QSizeF room = play_canvas_view_->viewport()->size() * 0.9;
  const double zoom = play_canvas_view_->transform().m11() / fitting_scale_;
  fitting_scale_ =
      std::min(room.width() / std::max(place.width(), row_width), room.height() / place.height());
  play_canvas_view_->setTransform(
      QTransform::fromScale(fitting_scale_ * zoom, fitting_scale_ * zoom));
  stage_.setSceneRect(place);
  play_canvas_view_->center_on_item(*playing_item_now_);
}

void HousePlaybackWidget::resizeEvent(QResizeEvent* event) {
  QWidget::resizeEvent(event);
  fit();
}

void HousePlaybackWidget::closeEvent(QCloseEvent* event) {
  stop_play_house();
  QWidget::closeEvent(event);
}
