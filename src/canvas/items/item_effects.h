#pragma once

#include <QPointF>
#include <QTimer>
#include <optional>

class CanvasItem;

// The short effect with which an item can appear: `timer` runs its steps until the last of them
// stops it. Whoever starts the timer sets `playing`.
struct ItemEffect {
  enum Flag { FadeIn = 1, FadeOut, SlideOpen, MoveIn, Rotate, Fold, Unfold };
  int move_effect_flag = SlideOpen;
  QTimer timer;
  bool playing = false;

  bool paint_method = false;  // only the lowest `current_height` of the item is painted
  double current_height = 0;
  double slide_step = 1;
  double opacity_value = 1;
  double opacity_step = 0.11;
  double x_move_step = 10;  // on both axes
  double targetx = 0;
  double targety = 0;
  double fromx = 0;
  double fromy = 0;
  bool movestart = false;

  // Pictures only
  double current_slip_scale = 1;
  double slip_scale_step = 0.05;
  double rotate_angle = 0;
  std::optional<QPointF> unfolded_place;  // of the picture's transform, while it folds or unfolds
};

// One step of the effect that `move_effect_flag` names. Code does not turn, fold or unfold.
void move_effect(CanvasItem& item);

// One step each.
void step_fade_in(CanvasItem& item);
void step_fade_out(CanvasItem& item);
void step_slide_open(CanvasItem& item);
void step_move_to_target(CanvasItem& item);
void step_rotate(CanvasItem& item);
void step_scale_x_shrink(CanvasItem& item);
void step_scale_x_grow(CanvasItem& item);
