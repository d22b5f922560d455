#include "canvas/marks/syntax_tips.h"

#include "canvas/canvas_scene.h"

void SyntaxTips::set_tips(Check, const QList<SyntaxTip>&) {}
QList<SyntaxTips::Found> SyntaxTips::found() const { return {}; }
bool SyntaxTips::show_tip(QGraphicsSceneHelpEvent&) const { return false; }

void SyntaxTips::show_tips_of_syntax() const { scene_.main_window().show_tips_of_syntax(scene_); }

void SyntaxTips::forget_lines() {
  tip_info_lines.clear();
  err_info_lines.clear();
}
