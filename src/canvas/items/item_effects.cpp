#include "canvas/items/item_effects.h"

#include "canvas/items/canvas_item.h"

namespace {

void end(ItemEffect& effect) {
  effect.timer.stop();
  effect.playing = false;
}

void go_on(CanvasItem& item, int interval) {
  item.graphics().update();
  item.effect.timer.start(interval);
}

void fade(CanvasItem& item, double opacity, bool is_last) {
  item.effect.opacity_value = is_last ? 1 : opacity;
  item.graphics().setOpacity(item.effect.opacity_value);
  if (is_last)
    end(item.effect);
  else
    item.effect.timer.start(100);
}

// Scaling shifts a picture from where it stands, so without this it would wander off.
void put_back(CanvasItem& item) {
  const QTransform now = item.graphics().transform();
  std::optional<QPointF>& place = item.effect.unfolded_place;
  if (!place) place = QPointF(now.dx(), now.dy());
  item.graphics().setTransform({now.m11(), now.m12(), now.m13(), now.m21(), now.m22(), now.m23(),
                                place->x(), place->y(), now.m33()});
}

void end_scaling(CanvasItem& item) {
  put_back(item);
  item.effect.unfolded_place.reset();
  end(item.effect);
}

}  // namespace

void step_fade_in(CanvasItem& item) {
  const ItemEffect& effect = item.effect;
  const double opacity = effect.opacity_value == 1 ? 0 : effect.opacity_value + effect.opacity_step;
  fade(item, opacity, opacity > 1);
}

void step_fade_out(CanvasItem& item) {
  const double opacity = item.effect.opacity_value - item.effect.opacity_step;
  fade(item, opacity, opacity <= 0);
}

void step_slide_open(CanvasItem& item) {
  ItemEffect& effect = item.effect;
  if (effect.current_height < item.h()) {
    effect.current_height += effect.slide_step;
    go_on(item, 15);
  } else {
    effect.paint_method = false;
    end(effect);
  }
}

void step_move_to_target(CanvasItem& item) {
  ItemEffect& effect = item.effect;
  const bool across = effect.fromx > effect.targetx;
  const bool down = effect.fromy < effect.targety;
  if (across) effect.fromx -= effect.x_move_step;
  if (down) effect.fromy += effect.x_move_step;
  item.setPos(effect.fromx, effect.fromy);
  if (across || down) return go_on(item, 10);
  item.setPos(effect.targetx, effect.targety);  // the line may have moved in the meantime
  effect.movestart = false;
  end(effect);
}

void step_rotate(CanvasItem& item) {
  ItemEffect& effect = item.effect;
  const bool is_last = effect.rotate_angle >= 180;
  effect.rotate_angle = is_last ? 0 : effect.rotate_angle + 10;
  item.rotateAroundcenter();
  if (is_last)
    end(effect);
  else
    go_on(item, 100);
}

void step_scale_x_shrink(CanvasItem& item) {
  ItemEffect& effect = item.effect;
  if (effect.current_slip_scale <= 0) return end_scaling(item);
  effect.current_slip_scale -= effect.slip_scale_step;
  put_back(item);
  item.setScaleX(effect.current_slip_scale);
  go_on(item, 15);
}

void step_scale_x_grow(CanvasItem& item) {
  ItemEffect& effect = item.effect;
  put_back(item);
  if (effect.current_slip_scale <= 0) {
    item.setScaleX(1);
    return end_scaling(item);
  }
  effect.current_slip_scale -= effect.slip_scale_step;
  item.setScaleX(1 - effect.current_slip_scale);
  go_on(item, 15);
}

void move_effect(CanvasItem& item) {
  static constexpr std::array steps{step_fade_in,        step_fade_out, step_slide_open,
                                    step_move_to_target, step_rotate,   step_scale_x_shrink,
                                    step_scale_x_grow};
  ItemEffect& effect = item.effect;
  const int flag = effect.move_effect_flag;
  const bool is_picture = item.item_type == CanvasItem::Picture;
  if (flag < ItemEffect::FadeIn || flag > (is_picture ? ItemEffect::Unfold : ItemEffect::MoveIn))
    return;
  if (is_picture) effect.paint_method = flag == ItemEffect::SlideOpen;
  if (flag == ItemEffect::MoveIn && !std::exchange(effect.movestart, true)) {
    effect.targetx = item.graphics().x();
    effect.targety = item.graphics().y();
    effect.fromx = effect.targetx + 300;
    effect.fromy = effect.targety - 150;
  }
  steps[flag - 1](item);
}
